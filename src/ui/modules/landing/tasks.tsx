import { Flag, Plus, X } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { Task } from './my-day.ts';

/** The task actions that the planner's tabs share. */
export interface TaskList {
  tasks: Task[];
  today: string;
  add: (text: string, dueDate: string, priority?: 'high') => void;
  toggle: (task: Task) => void;
  remove: (task: Task) => void;
}

interface TaskLineProps extends Pick<TaskList, 'toggle' | 'remove'> {
  task: Task;
  children?: ReactNode;
}

export const TaskLine = ({ task, toggle, remove, children }: TaskLineProps) => (
  <li className={task.done ? 'done' : undefined}>
    <label>
      <input type="checkbox" checked={task.done} onChange={() => toggle(task)} />
      {task.priority === 'high' && <Flag role="img" aria-label="High priority" />}
      <span className="cut" title={task.text}>
        {task.text}
      </span>
    </label>
    {children}
    <button type="button" className="icon-button" title="Remove" aria-label={`Remove ${task.text}`} onClick={() => remove(task)}>
      <X />
    </button>
  </li>
);

interface QuickAddProps {
  placeholder: string;
  onAdd: (text: string) => void;
  /** Changes when the field should take the focus. */
  focusOn?: unknown;
  children?: ReactNode;
}

export function QuickAdd({ placeholder, onAdd, focusOn, children }: QuickAddProps) {
  const [typed, setTyped] = useState('');
  const field = useRef<HTMLInputElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of `focusOn` moves the focus here.
  useEffect(() => field.current?.focus(), [focusOn]);
  const text = typed.trim();
  return (
    <form
      className="quick-add"
      onSubmit={event => {
        event.preventDefault();
        if (text) onAdd(text);
        setTyped('');
      }}
    >
      <input
        ref={field}
        className="input"
        placeholder={placeholder}
        aria-label={placeholder}
        value={typed}
        onChange={event => setTyped(event.target.value)}
      />
      {children}
      <button type="submit" className="button main" aria-label="Add" disabled={!text}>
        <Plus />
      </button>
    </form>
  );
}
