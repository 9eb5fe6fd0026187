import { ChartNoAxesColumn } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ComparableBidsCohort } from '../../../../contract/estimating.ts';
import { dollars } from '../../../../rules/values/money.ts';
import { api } from '../../../api.ts';
import { act, Banner, DropDown } from '../../../kit/index.ts';
import { useEditorState } from '../store.ts';

/** Debounce in milliseconds while the scope's name is typed. */
const TYPING_PAUSE = 300;

/** Not `useRead`, which would ask again after every autosave. */
function useComparableBids(tradeName: string, unit: string): ComparableBidsCohort | undefined {
  const excludeEstimateId = useEditorState(state => state.tree.estimate.id);
  const [found, setFound] = useState<{ tradeName: string; unit: string; cohort: ComparableBidsCohort }>();
  useEffect(() => {
    let isWanted = true;
    const timer = setTimeout(async () => {
      const answer = await act(() => api.getComparableBids({ tradeName, unit, excludeEstimateId, limit: 20 }), { failed: () => '' });
      if (isWanted && answer.ok) setFound({ tradeName, unit, cohort: answer.value });
    }, TYPING_PAUSE);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [tradeName, unit, excludeEstimateId]);
  return found?.tradeName === tradeName && found.unit === unit ? found.cohort : undefined;
}

interface BadgeProps {
  tradeName: string;
  unit: string;
  /** The scope's cost per unit; worked out only when there is something to compare it with. */
  rateOf: () => number;
}

export function ComparableBidsBadge({ tradeName, unit, rateOf }: BadgeProps) {
  const cohort = useComparableBids(tradeName, unit);
  if (!cohort?.median || cohort.count < 2) return null;
  const rate = rateOf();
  // Rounded, so that floating point does not push exactly 20 % over the threshold.
  const deviation = rate > 0 ? Number((rate / cohort.median - 1).toFixed(9)) : 0;
  const percent = Math.round(deviation * 100);
  const signedPercent = `${percent > 0 ? '+' : ''}${percent}%`;
  const distance = Math.abs(deviation);
  const tone = distance > 0.2 ? 'red' : distance > 0.1 ? 'yellow' : 'green';
  const tiles = { 'Low (p25)': cohort.p25, Median: cohort.median, 'High (p75)': cohort.p75, Mean: cohort.mean };
  return (
    <DropDown
      label="Comparable bids"
      title="Comparable bids — past estimates for similar trades. Click to see the sample list."
      className={`pill tone-${rate > 0 ? tone : 'purple'}`}
      menuClass="estimating-overlay comparable-bids"
      face={
        <>
          <ChartNoAxesColumn />
          {dollars(cohort.median)}/{unit} n={cohort.count} {Math.abs(percent) >= 5 && signedPercent}
        </>
      }
    >
      {() => (
        <>
          <header>
            <h3>Comparable {tradeName} bids</h3>
            <span className="quiet">/ {unit}</span>
          </header>
          <dl>
            {Object.entries(tiles).map(([label, value]) => (
              <div key={label} className={label === 'Median' ? 'tone-purple' : 'tone-gray'}>
                <dt>{label}</dt>
                <dd>{dollars(value)}</dd>
              </div>
            ))}
          </dl>
          {distance > 0.2 && (
            <Banner tone={deviation > 0 ? 'red' : 'yellow'}>
              Current rate {dollars(rate)}/{unit} is {signedPercent}{' '}
              {deviation > 0
                ? 'higher than cohort median. Likely over-priced — check rates or scope.'
                : 'lower than cohort median. Likely under-priced — confirm scope is complete.'}
            </Banner>
          )}
          <h4>Recent samples</h4>
          <ul>
            {cohort.samples.map((sample, index) => (
              <li key={index}>
                <span className="cut">{sample.projectName}</span>
                <span className="quiet">{sample.status || '—'}</span>
                <strong>{dollars(sample.rate)}</strong>
              </li>
            ))}
          </ul>
          <small className="quiet">Drafts and zero-qty rows excluded. Self-estimate excluded.</small>
        </>
      )}
    </DropDown>
  );
}
