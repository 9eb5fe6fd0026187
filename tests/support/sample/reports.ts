import { share } from '../../../src/rules/values/money.ts';
import { num } from '../../../src/rules/values/values.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

/** `ahead` is how far a scope is ahead of its project's progress, in points. */
const scopes = textTable<{ division_id: number; scope: string; weight: number; ahead: number }>(`
division_id  scope                 weight  ahead
1            General Requirements  10      0
3            Concrete              20      18
5            Structural Steel      18      12
7            Roofing               12      -4
8            Glazing               14      -12
9            Drywall               26      -15
`);

/** Gives the projects that have no budget yet one at a margin of their own, so that the portfolio has something to show. */
export default async function fillReports({ api, projects }: Sample) {
  const { clinic, condos, depot, arena, library, plant, townhomes, lobby, warehouse, pharmacy } = projects;
  const margins = [
    [clinic, 9],
    [condos, 3],
    [depot, 18],
    [arena, 12],
    [library, 16],
    [plant, -2],
    [townhomes, 11],
    [lobby, 14],
    [warehouse, 10],
    [pharmacy, 19],
  ] as const;
  for (const [project_id, margin] of margins) {
    if ((await data(api.getBudget(project_id))).length > 0) continue;
    const project = await data(api.getProject(project_id));
    const progress = num(project?.progress);
    const budgets = share(
      Math.round(num(project?.contract_value) * (1 - margin / 100)),
      scopes.map(line => line.weight),
    );
    const lines = scopes.map(({ division_id, scope, ahead }, index) => ({
      project_id,
      scope,
      division_id: String(division_id).padStart(2, '0'),
      division_name: scope,
      original_budget: budgets[index],
      percent_complete: progress % 100 === 0 ? progress : Math.min(100, progress + ahead),
    }));
    await data(api.saveBudgetBatch(lines));

    // Each bill goes to the scope with the most work done that has no cost yet.
    const uncosted = lines.map(line => num(line.original_budget) * line.percent_complete);
    for (const { id, amount } of (await data(api.getCostEntries(project_id))).reverse()) {
      const next = uncosted.indexOf(Math.max(...uncosted));
      uncosted[next]! -= num(amount) * 100;
      const { scope, division_id } = lines[next]!;
      await data(api.updateCostEntry(id, { scope, division_id }));
    }
  }
}
