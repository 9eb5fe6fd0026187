import { expect, it } from 'vitest';
import { riskFigures, riskLevelForScore } from './rules.ts';

it('levels begin at 5, 10 and 15', () => {
  expect([4, 5, 9, 10, 14, 15].map(riskLevelForScore)).toEqual(['Low', 'Medium', 'Medium', 'High', 'High', 'Critical']);
});

it('a mitigated risk is still open, and counts in the local month of its last save', () => {
  const risks = [
    { status: 'Closed', risk_score: 25 },
    { status: 'Mitigated', risk_score: 12, updated_at: new Date(2026, 3, 30, 23, 30).toISOString() },
    { status: 'Mitigated', probability: 2, impact: 3, updated_at: new Date(2026, 2, 31, 23, 30).toISOString() },
    { status: 'Mitigated', risk_score: 1 },
  ];
  expect(riskFigures(risks, new Date(2026, 3, 30)).map(({ value }) => value)).toEqual([4, 1, 1, 19]);
});
