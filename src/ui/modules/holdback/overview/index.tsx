import { Plus, Printer } from 'lucide-react';
import { useState } from 'react';
import { holdbackPosition } from '../../../../rules/holdback/holdback.ts';
import { formatRatePercent } from '../../../../rules/law/tax.ts';
import { todayIso } from '../../../../rules/values/dates.ts';
import { api } from '../../../api.ts';
import {
  ActionButton,
  Banner,
  companyMoney,
  deliver,
  Figures,
  figure,
  Heading,
  ProgressBar,
  useAppContext,
  useRead,
} from '../../../kit/index.ts';
import { buildHoldbackSchedule } from '../print.ts';
import { type HoldbackPosition, type HoldbackRelease, holdbackTerms } from '../rules.ts';
import { HoldbackByClaimPanel } from './by-claim.tsx';
import { CloseoutStepsPanel } from './closeout-steps.tsx';
import { JurisdictionHoldbackProfile } from './jurisdiction-profile.tsx';
import { ReleaseDialog, ReleaseLog } from './releases.tsx';
import { SubstantialPerformancePanel } from './substantial-performance.tsx';
import { LienReleaseTimeline } from './timeline.tsx';

const newRelease = (): Partial<HoldbackRelease> => ({
  release_date: todayIso(),
  release_type: 'Partial',
  basis: 'Substantial Performance',
  statutory_declaration: 0,
});

function ReleaseProgress({ heldToDate, released, outstanding }: HoldbackPosition) {
  const percent = (released / heldToDate) * 100;
  return (
    <section className="card padded stack">
      <header className="spread">
        <h3>Holdback Release Progress</h3>
        <strong>{percent.toFixed(1)}% released</strong>
      </header>
      <ProgressBar label="Holdback released" percent={percent} tone="green" />
      <p className="spread quiet">
        <span>Released: {companyMoney(released)}</span>
        <span>Outstanding: {companyMoney(outstanding)}</span>
        <span>Held: {companyMoney(heldToDate)}</span>
      </p>
    </section>
  );
}

export function HoldbackOverview() {
  const { project, settings, mayWrite } = useAppContext();
  const claims = useRead(api.getProgressClaims, project?.id);
  const releases = useRead(api.getHoldbackReleases, project?.id);
  const [edited, setEdited] = useState<Partial<HoldbackRelease>>();
  if (!project) return null;

  const terms = holdbackTerms(project, settings);
  const { rule, province, isUS, atCompletion } = terms;
  const position = claims.data && releases.data && holdbackPosition(claims.data, releases.data);
  const money = (amount?: number) => (amount === undefined ? '—' : companyMoney(amount));
  const failure = claims.error ? 'Could not load progress claims' : releases.error;
  return (
    <>
      <Heading>
        <ActionButton
          label="Print Schedule"
          icon={<Printer />}
          disabled={!position}
          run={() => deliver(buildHoldbackSchedule(position!, project, settings), 'preview')}
        />
        {mayWrite && (
          <ActionButton adds tone="main" label="Record Release" icon={<Plus />} disabled={!position} run={() => setEdited(newRelease())} />
        )}
      </Heading>
      {failure && (
        <Banner tone="red" role="alert">
          {failure}
        </Banner>
      )}
      {isUS ? (
        <Banner>
          <span>
            <strong>
              {province} — {rule.legislation}:
            </strong>{' '}
            {formatRatePercent(rule.rate)} retainage withheld on all progress payments
          </span>
        </Banner>
      ) : (
        <JurisdictionHoldbackProfile province={province} />
      )}
      <Figures
        of={[
          figure('Holdback Rate', formatRatePercent(rule.rate)),
          figure('Held to Date', money(position?.heldToDate), { sub: `of ${companyMoney(atCompletion)} at completion` }),
          figure('Released', money(position?.released)),
          figure('Outstanding', money(position?.outstanding), { tone: position?.outstanding ? 'orange' : undefined }),
        ]}
      />
      {position && position.heldToDate > 0 && <ReleaseProgress {...position} />}
      <SubstantialPerformancePanel project={project} province={province} />
      <LienReleaseTimeline
        project={project}
        province={province}
        legislation={rule.legislation}
        isReleased={position?.outstanding === 0 && position.released > 0}
      />
      <CloseoutStepsPanel projectId={project.id} />
      <HoldbackByClaimPanel claims={claims.data ?? []} />
      {releases.data && <ReleaseLog releases={releases.data} project={project} isUS={isUS} onEdit={setEdited} />}
      {edited && position && (
        <ReleaseDialog release={edited} claims={claims.data ?? []} {...{ project, terms, position }} onClose={() => setEdited(undefined)} />
      )}
    </>
  );
}
