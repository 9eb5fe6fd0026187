import { ChevronLeft, ChevronRight, Flag } from 'lucide-react';
import { useState } from 'react';
import { monthGrid } from '../../../rules/bids/bids.ts';
import { monthAndYear, parseIsoDate, weekdayAndDate } from '../../../rules/values/dates.ts';
import { plural } from '../../../rules/values/text.ts';
import { dayLabel, openTasks, tasksOf } from './my-day.ts';
import { QuickAdd, TaskLine, type TaskList } from './tasks.tsx';

const monthOf = (day: string) => parseIsoDate(`${day.slice(0, 7)}-01`)!;

/** A month calendar for planning tasks. */
export function PlanAhead({ tasks, today, add, toggle, remove }: TaskList) {
  const [month, setMonth] = useState(() => monthOf(today));
  const [selected, setSelected] = useState(today);
  const [high, setHigh] = useState(false);
  const planned = tasksOf(tasks, selected);
  const turn = (months: number) => setMonth(new Date(month.getFullYear(), month.getMonth() + months, 1));
  const name = monthAndYear(month);
  return (
    <>
      <section className="planner">
        <header>
          <button type="button" className="icon-button" title="Previous month" aria-label="Previous month" onClick={() => turn(-1)}>
            <ChevronLeft />
          </button>
          <button
            type="button"
            className="link"
            title="Jump to today"
            onClick={() => {
              setMonth(monthOf(today));
              setSelected(today);
            }}
          >
            {name}
          </button>
          <button type="button" className="icon-button" title="Next month" aria-label="Next month" onClick={() => turn(1)}>
            <ChevronRight />
          </button>
        </header>
        <div className="month">
          {[...'SMTWTFS'].map((letter, at) => (
            <b key={at}>{letter}</b>
          ))}
          {monthGrid(month.getFullYear(), month.getMonth()).map(({ key, date, inMonth }) => {
            if (!inMonth) return <span key={key} />;
            const due = openTasks(tasksOf(tasks, key));
            const pressing = due.some(task => task.priority === 'high');
            const look =
              key === selected
                ? 'selected'
                : key === today
                  ? 'today'
                  : key < today
                    ? due.length
                      ? 'late'
                      : 'past'
                    : due.length
                      ? 'busy'
                      : '';
            return (
              <button
                key={key}
                type="button"
                className={look}
                aria-pressed={key === selected}
                aria-label={`${weekdayAndDate(key)}${due.length > 0 ? `, ${plural(due.length, 'task')}` : ''}`}
                onClick={() => setSelected(key)}
              >
                {date}
                {due.length > 0 && (
                  <small className={pressing || key < today ? 'pressing' : undefined}>
                    {pressing && '!'}
                    {due.length}
                  </small>
                )}
              </button>
            );
          })}
        </div>
      </section>
      <header className="planned-day">
        <div>
          <h3>{weekdayAndDate(selected)}</h3>
          <span className="quiet">{dayLabel(selected, today)}</span>
        </div>
        <span className="quiet">{plural(planned.length, 'item')}</span>
      </header>
      <QuickAdd
        placeholder={`Add a note for ${dayLabel(selected, today)}…`}
        focusOn={selected}
        onAdd={text => add(text, selected, high ? 'high' : undefined)}
      >
        <button
          type="button"
          className="icon-button"
          title="Mark high priority"
          aria-label="Mark high priority"
          aria-pressed={high}
          onClick={() => setHigh(!high)}
        >
          <Flag />
        </button>
      </QuickAdd>
      {planned.length > 0 ? (
        <ul>
          {planned.map(task => (
            <TaskLine key={task.id} task={task} toggle={toggle} remove={remove} />
          ))}
        </ul>
      ) : (
        <div className="all-clear">
          <strong>Nothing planned for this day</strong>
          <p>Type above to add a note or action</p>
        </div>
      )}
      <p className="quiet">Click any calendar day to add notes · plans appear in Today on their date</p>
    </>
  );
}
