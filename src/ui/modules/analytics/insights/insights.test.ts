import { describe, expect, it } from 'vitest';
import { analyseBudgetVariance } from './budget-variance.ts';
import { scoreScheduleRisk, summarisePortfolioRisk } from './schedule-risk.ts';

const spent = (actual: number) => [{ name: 'All', budget: 100_000, actual }];

describe('budget variance', () => {
  it.each([
    [103_000, 'healthy'],
    [110_000, 'watch'],
    [120_000, 'warning'],
    [120_010, 'critical'],
  ])('with %d spent of 100,000 is %s', (actual, status) => expect(analyseBudgetVariance(spent(actual)).status).toBe(status));

  it('names the overrun, the saving, the untouched and the dominant items', () => {
    const { insights } = analyseBudgetVariance([
      { name: 'Concrete', budget: 400, actual: 1634.56 },
      { name: 'Steel', budget: 401, actual: 101 },
      { name: 'Roof', budget: 199, actual: 0 },
    ]);
    expect(insights).toEqual([
      'Project is over budget by $736 (73.6%). 1 cost item is contributing to the overrun.',
      'Largest overrun: "Concrete" is 308.6% over budget ($1,235 over the $400 estimate).',
      'Best saving: "Steel" is $300 under budget (74.8% below estimate) — partially offsetting overruns.',
      '1 item has no costs recorded yet ($199 of remaining budget). Ensure these are tracked as work progresses.',
      'Concentration risk: "Steel" represents 40.1% of the total budget — monitor this closely.',
    ]);
    expect(analyseBudgetVariance([]).insights).toEqual(['No budget has been set for this project yet.']);
  });
});

describe('schedule risk', () => {
  const TODAY = '2026-03-11';
  const halfway = { status: 'Active', start_date: '2026-03-01', end_date: '2026-03-21' };
  const late = { name: 'Late', status: 'active', health: 'critical', start_date: '2026-01-01', end_date: '2026-03-01', progress: 70 };

  it.each([
    ['14 points behind', { ...halfway, progress: 36 }, 0, 0],
    ['15 points behind', { ...halfway, progress: 35 }, 0, 15],
    ['30 points behind', { ...halfway, progress: 20 }, 0, 25],
    ['due today', { ...halfway, end_date: TODAY, progress: 100 }, 0, 0],
    ['planned without dates', { status: 'planning' }, 0, 10],
    ['dated unreadably', { status: 'active', end_date: 'spring' }, 0, 0],
    ['on hold and at risk', { status: 'on-hold', health: 'At-Risk' }, 0, 35],
    ['10 % over budget', {}, 110_000, 8],
    ['20 % over budget', {}, 120_000, 15],
  ])('of a project %s', (_, project, actual, score) => expect(scoreScheduleRisk(project, spent(actual), TODAY).score).toBe(score));

  it('stops at 100 and names its three largest factors', () => {
    expect(scoreScheduleRisk(late, spent(125_000), TODAY).summary).toBe(
      'Critical schedule risk (score 100/100). Primary risk driver: Project is marked Critical — immediate attention required. Additionally: overdue; severe schedule slippage.',
    );
  });

  it('ranks the portfolio and sums it up', () => {
    const { riskProjects, insights } = summarisePortfolioRisk([{ name: 'Calm', health: 'on-track' }, late, late, late], TODAY);
    expect(riskProjects.map(({ score }) => score)).toEqual([95, 95, 95, 0]);
    expect(insights).toEqual([
      'Portfolio health needs attention — only 25% of projects are on track.',
      '3 projects are at critical risk: "Late", "Late" and 1 more.',
      '3 active projects are past their completion date and still in progress.',
      'Average portfolio risk score: 71/100 — elevated portfolio risk.',
    ]);
  });
});
