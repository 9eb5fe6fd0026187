import { appContext, choices } from '../../kit/index.ts';

export const PROJECT_STATUSES = choices({
  planning: ['Planning', 'blue'],
  active: ['Active', 'green'],
  'on-hold': ['On Hold', 'yellow'],
  completed: ['Completed', 'indigo'],
  cancelled: ['Cancelled', 'red'],
  archived: ['Archived', 'gray'],
});

/** Only roles that may set up projects can archive and unarchive. */
export function offeredStatuses(current?: unknown) {
  if (appContext().canWrite('project-setup')) return PROJECT_STATUSES.options;
  return PROJECT_STATUSES.options.filter(({ value }) => (value === 'archived') === (current === 'archived'));
}

export const PROJECT_HEALTH = choices({
  'on-track': ['On Track', 'green'],
  'at-risk': ['At Risk', 'yellow'],
  critical: ['Critical', 'orange'],
  completed: ['Completed', 'blue'],
});

export const PROJECT_COLOURS = [
  '#3b82f6',
  '#0ea5e9',
  '#06b6d4',
  '#14b8a6',
  '#10b981',
  '#22c55e',
  '#84cc16',
  '#eab308',
  '#f59e0b',
  '#f97316',
  '#ef4444',
  '#ec4899',
  '#a855f7',
  '#8b5cf6',
  '#6366f1',
  '#0f766e',
  '#7c3aed',
  '#be185d',
];
