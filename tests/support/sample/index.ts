import type { Api } from '../../../src/contract/index.ts';
import { addDaysIso, toIsoDate } from '../../../src/rules/values/dates.ts';
import type { Sample } from '../sample.ts';
import { fillProjects } from './projects.ts';

const areas = import.meta.glob<(sample: Sample) => unknown>(['./*.ts', '!./index.ts', '!./projects.ts'], {
  eager: true,
  import: 'default',
});

/** Fills an empty company with the sample contractor: the projects first, then every other file of this folder, by name. */
export async function fillContractor(api: Api, now = new Date()): Promise<Sample['projects']> {
  const day = (days: number) => addDaysIso(toIsoDate(now), days)!;
  const projects = await fillProjects({ api, day });
  for (const fill of Object.values(areas)) await fill({ api, day, projects });
  return projects;
}
