import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { Bid } from '../../../../contract/bids.ts';
import { bidsByDueDate } from '../../../../rules/bids/bids.ts';
import { monthAndYear, monthGrid, toIsoDate } from '../../../../rules/values/dates.ts';
import { plural } from '../../../../rules/values/text.ts';
import { sumOf } from '../../../../rules/values/values.ts';
import { ActionButton, choices, useDrawsEveryRow } from '../../../kit/index.ts';

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
const COLOURS = choices({ Active: 'blue', Submitted: 'purple', Won: 'green', Awarded: 'green', Lost: 'red' });
const BIDS_A_DAY = 3;

export function BidCalendar({ bids, onOpen }: { bids: readonly Bid[]; onOpen: (bid: Bid) => void }) {
  const [{ monthsAhead, expandedDay }, setView] = useState<{ monthsAhead: number; expandedDay?: string }>({ monthsAhead: 0 });
  const isPrinting = useDrawsEveryRow();
  const today = new Date();
  const month = new Date(today.getFullYear(), today.getMonth() + monthsAhead, 1);
  const byDay = useMemo(() => bidsByDueDate(bids), [bids]);
  const days = monthGrid(month.getFullYear(), month.getMonth()).map(day => ({ ...day, due: byDay.get(day.key) ?? [] }));
  return (
    <div className="bid-management calendar">
      <header className="line">
        <ActionButton iconOnly label="Previous month" icon={<ChevronLeft />} run={() => setView({ monthsAhead: monthsAhead - 1 })} />
        <ActionButton iconOnly label="Next month" icon={<ChevronRight />} run={() => setView({ monthsAhead: monthsAhead + 1 })} />
        <h2>{monthAndYear(month)}</h2>
        <span className="quiet grow">
          {plural(
            sumOf(days, day => (day.inMonth ? day.due.length : 0)),
            'bid',
          )}{' '}
          due
        </span>
        <ActionButton label="Today" run={() => setView({ monthsAhead: 0 })} />
      </header>
      {WEEKDAYS.map(name => (
        <strong key={name}>{name}</strong>
      ))}
      {days.map(({ key, date, inMonth, due }) => {
        const expanded = isPrinting || key === expandedDay;
        return (
          <div key={key} className={inMonth ? 'day' : 'day outside'}>
            <time dateTime={key} aria-current={key === toIsoDate(today) ? 'date' : undefined}>
              {date}
            </time>
            {(expanded ? due : due.slice(0, BIDS_A_DAY)).map(bid => (
              <button
                key={bid.id}
                type="button"
                className={`cut tone-${COLOURS.tone(bid.status)}`}
                title={`${bid.project_name}${bid.client ? ` — ${bid.client}` : ''} · ${bid.status}`}
                onClick={() => onOpen(bid)}
              >
                {bid.project_name}
              </button>
            ))}
            {due.length > BIDS_A_DAY && (
              <button type="button" className="link" onClick={() => setView({ monthsAhead, expandedDay: expanded ? undefined : key })}>
                {expanded ? 'Show less' : `+${due.length - BIDS_A_DAY} more`}
              </button>
            )}
          </div>
        );
      })}
    </div>
  );
}
