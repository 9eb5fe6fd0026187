import { CalendarClock } from 'lucide-react';
import { mediumDate } from '../../../rules/values/dates.ts';
import { groupBy, num } from '../../../rules/values/values.ts';
import { Badge, useGrowingList } from '../../kit/index.ts';
import { LEAD_STAGES } from './choices.ts';
import { type Lead, leadMoney, totalValue } from './rules.ts';

/** An unknown stage is shown as the first one. */
export function StageBadge({ stage }: { stage: Lead['stage'] | undefined }) {
  const { label, tone } = LEAD_STAGES.options.find(({ value }) => value === stage) ?? LEAD_STAGES.options[0]!;
  return <Badge tone={tone}>{label}</Badge>;
}

interface BoardProps {
  leads: readonly Lead[];
  onOpen: (lead: Lead) => void;
}

function LeadStageColumn({ stage, leads, onOpen }: BoardProps & { stage: string }) {
  const total = totalValue(leads);
  const { drawn, refAt } = useGrowingList(leads);
  return (
    <section aria-label={LEAD_STAGES.label(stage)}>
      <header>
        <StageBadge stage={stage} />
        <span className="quiet">{leads.length}</span>
        <strong>{total > 0 && leadMoney(total)}</strong>
      </header>
      {drawn.map((lead, index) => (
        <button key={lead.id} ref={refAt(index)} type="button" className="card tile" onClick={() => onOpen(lead)}>
          <strong>{lead.company_name || '—'}</strong>
          {lead.contact_name && <span className="quiet cut">{lead.contact_name}</span>}
          <span className="worth">
            {leadMoney(lead.estimated_value)}
            <span className="quiet">{num(lead.probability)}%</span>
          </span>
          {lead.next_follow_up && (
            <span className="named quiet small">
              <CalendarClock aria-label="Next Follow-up" />
              {mediumDate(lead.next_follow_up)}
            </span>
          )}
          <span className={`bar text-${LEAD_STAGES.tone(stage)}`}>
            <i style={{ width: `${Math.max(0, num(lead.probability))}%` }} />
          </span>
        </button>
      ))}
    </section>
  );
}

export function LeadBoard({ leads, onOpen }: BoardProps) {
  const byStage = groupBy(leads, lead => lead.stage);
  return (
    // Without a card to focus, the board is a tab stop itself, so that the keyboard can scroll it.
    <div className="leads board" tabIndex={leads.length === 0 ? 0 : undefined}>
      {LEAD_STAGES.options.map(({ value }) => (
        <LeadStageColumn key={value} stage={String(value)} leads={byStage.get(String(value)) ?? []} onOpen={onOpen} />
      ))}
    </div>
  );
}
