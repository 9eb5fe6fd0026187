// The way of a new user from the first start to the estimate of a first project, without the time of reading and typing.
import { startApplication } from '../../tests/support/application.ts';
import { createFirstAdministrator } from '../../tests/support/first-use.ts';

const LIMIT = 120;

/**
 * Taken before the application starts, so its start-up counts too. Each printed time runs from
 * here, not from the step before.
 */
const began = performance.now();
const reached = (step: string) => console.log(`${step}: ${((performance.now() - began) / 1000).toFixed(1)} s`);

const application = await startApplication();
try {
  const { page } = application;
  // Works on whichever dialog is open, in the wizard and later for the new project.
  const click = (name: string | RegExp) => page.getByRole('dialog').getByRole('button', { name }).click();
  await page.setViewportSize({ width: 1366, height: 768 });
  reached('First screen');
  await createFirstAdministrator(page, 'marie@north.example');
  reached('Signed in');

  await click('Continue');
  await page.getByRole('dialog').getByRole('textbox', { name: 'Company' }).fill('Northern Cladding Ltd.');
  await click('Continue');
  await page.getByLabel('End User License Agreement').check();
  await page.getByLabel('acknowledge the Privacy Policy').check();
  await click('Create my first project');
  await page.locator('[data-module=project-setup]').getByRole('button', { name: 'New Project' }).click();
  reached('Wizard completed');

  await page.getByRole('dialog').getByLabel('Project Name').fill('King Street Lofts');
  // Tab leads to the field after the name, so what the next text fills depends on the order of the
  // fields.
  await page.keyboard.press('Tab');
  await page.keyboard.type('Groupe Laurier');
  await click(/^(Create|Save)/);
  await click(/^Estimating/);
  await page.getByText('Estimate Cover Sheet').waitFor();
  reached(`Estimate open (at most ${LIMIT} s for a person)`);
  // The limit is in seconds, the clock in milliseconds: 121 s sets the exit code to 1. A step that
  // fails on the way throws instead.
  if (performance.now() - began > LIMIT * 1000) process.exitCode = 1;
} finally {
  await application.close();
}
