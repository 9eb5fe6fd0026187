import { ArrowRight, CircleCheckBig, Sunrise, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { weekdayAndShortDate } from '../../../rules/values/dates.ts';
import { plural } from '../../../rules/values/text.ts';
import { Overlay, stored } from '../../kit/index.ts';
import { usePromptPending } from '../../shell/index.ts';
import { type AlertRow, severityTones, type Target } from './alerts.ts';

const SHOWN_ON = 'hbk:briefing-shown-on';
const OPEN_DELAY = 600;
const SEVERITY_LABELS = { critical: 'Urgent', warn: 'Attention', info: 'Info' };

interface BriefingProps {
  /** Missing until all data has loaded. */
  rows: AlertRow[] | undefined;
  today: string;
  /** Incremented each time the user opens the briefing. */
  openTrigger: number;
  onNavigate: (target: Target) => void;
}

/** The daily briefing, which opens automatically once a day. */
export function DailyBriefing({ rows = [], today, openTrigger, onNavigate }: BriefingProps) {
  const [open, setOpen] = useState(false);
  const count = rows.length;
  const waiting = usePromptPending();
  useEffect(() => {
    if (waiting || count === 0 || stored.get(SHOWN_ON, '') === today) return;
    const timer = setTimeout(() => setOpen(true), OPEN_DELAY);
    return () => clearTimeout(timer);
  }, [waiting, count, today]);
  useEffect(() => {
    if (openTrigger > 0) setOpen(true);
  }, [openTrigger]);
  if (!open) return null;

  const finish = () => {
    stored.set(SHOWN_ON, today);
    setOpen(false);
  };
  const [urgent, attention] = (['critical', 'warn'] as const).map(severity => rows.filter(row => row.severity === severity).length);
  return (
    <Overlay className="briefing" label="Daily Briefing" disableBackdropClose={false} onClose={() => setOpen(false)}>
      <header>
        <Sunrise aria-hidden="true" />
        <div>
          <h2>Daily Briefing</h2>
          <p>
            {weekdayAndShortDate(today)}
            {count > 0 && ` · ${plural(count, 'item')} need attention`}
          </p>
        </div>
        <button type="button" className="icon-button" aria-label="Close" onClick={finish}>
          <X />
        </button>
        {Boolean(urgent || attention) && (
          <div className="line">
            {Boolean(urgent) && <span className="badge tone-red pulse">{urgent} urgent</span>}
            {Boolean(attention) && <span className="badge tone-yellow">{attention} attention</span>}
          </div>
        )}
      </header>
      {count > 0 ? (
        <div className="briefing-rows">
          {rows.map(({ icon: Icon, ...row }) => (
            <button
              key={row.id}
              type="button"
              onClick={() => {
                finish();
                onNavigate(row);
              }}
            >
              <i className={`tone-${severityTones[row.severity]}`}>
                <Icon aria-hidden="true" />
              </i>
              <span>
                <b>{row.title}</b>
                <em className={`tone-${severityTones[row.severity]}`}>{SEVERITY_LABELS[row.severity]}</em>
                <small>{row.body}</small>
              </span>
              <ArrowRight aria-hidden="true" />
            </button>
          ))}
        </div>
      ) : (
        <div className="all-clear">
          <CircleCheckBig aria-hidden="true" />
          <strong>All clear</strong>
          <p>Nothing urgent today. No overdue bids, AP, or at-risk projects.</p>
        </div>
      )}
      <footer>
        <span className="quiet">
          <CircleCheckBig aria-hidden="true" /> Pops once per day
        </span>
        <button type="button" className="button main" onClick={finish}>
          Got it
        </button>
      </footer>
    </Overlay>
  );
}
