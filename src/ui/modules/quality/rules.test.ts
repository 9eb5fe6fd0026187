import { expect, it } from 'vitest';
import { inspectionFigures, ncrFigures } from './rules.ts';

const values = (figures: { value: unknown }[]) => figures.map(({ value }) => value);

it('an inspection without a score counts as 0, and one that did not pass as an open deficiency', () => {
  const inspections = [{ result: 'Pass', score: 80 }, { result: 'Pass', score: 90 }, { result: 'Conditional' }];
  expect(values(inspectionFigures(inspections))).toEqual([3, '67%', 1, '57%']);
  expect(values(inspectionFigures([]))).toEqual([0, '0%', 0, '0%']);
});

it('a voided report counts as closed', () => {
  const ncrs = ['Voided', 'Closed', 'Corrected'].map(status => ({ status, severity: 'Critical' }));
  expect(values(ncrFigures(ncrs))).toEqual([3, 1, 1, 2]);
});
