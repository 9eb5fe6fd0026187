import { choices } from '../../kit/data/choices.ts';

export const TASK_TYPES = ['task', 'milestone', 'summary'] as const;

export const TASK_STATUSES = choices({
  'not started': 'gray',
  'in progress': 'blue',
  completed: 'green',
  'on hold': 'yellow',
  delayed: 'red',
});
