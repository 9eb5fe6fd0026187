import type { estimating } from '../../contract/estimating.ts';
import type { Handlers } from '../../contract/operation.ts';
import type { projects } from '../../contract/projects.ts';
import { estimateNumbers, nextInSeries, projectCodes, type Series } from '../../rules/values/numbering.ts';
import { rows } from '../core/database.ts';

function next(table: 'projects' | 'estimates', column: string, series: Series): string {
  const taken = rows<{ number: string }>(`select ${column} as number from ${table} where ${column} like ? || '%'`, series.prefix);
  return nextInSeries(
    taken.map(({ number }) => number),
    series,
  );
}

/** Nothing is reserved before the project is saved. */
export const nextProjectCode = (when = new Date()) => next('projects', 'project_code', projectCodes(when));

export const nextNumbers: Handlers<typeof projects, 'getNextProjectCode'> & Handlers<typeof estimating, 'getNextEstimateNumber'> = {
  getNextProjectCode: () => ({ code: nextProjectCode() }),
  getNextEstimateNumber: () => ({ number: next('estimates', 'estimate_number', estimateNumbers(new Date().getFullYear())) }),
};
