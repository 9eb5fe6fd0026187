import { seedData } from './first-run.ts';
import { seedComponentLibrary } from './rate-library.ts';
import { seedTemplates } from './trade-templates.ts';

/** Seeds missing starter rows, trade templates and library rates. Runs at every start. */
export function seedCompany(): void {
  seedData();
  seedTemplates();
  seedComponentLibrary();
}
