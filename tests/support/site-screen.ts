import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import type { RunningApplication } from './application.ts';

/** The module on show, and the company's database as a second computer would see it. */
export function siteScreen(application: RunningApplication) {
  const { page } = application;
  const database = new Database(join(application.userData, 'harbrook.db'));
  const screen = page.locator('.module-slot:not([hidden])');
  return {
    screen,
    database,
    rows: (sql: string) => database.prepare(sql).all(),
    /** Required fields carry a star. */
    field: (label: string, within = screen) => within.getByLabel(new RegExp(`^${label.replace(/[()$/]/g, '\\$&')}\\*?$`)),
    button: (name: string, within = screen) => within.getByRole('button', { name, exact: true }).first(),
    row: (text: string) => screen.locator('tbody tr[data-index]', { hasText: text }).first(),
    dialog: (name: string) => page.getByRole('dialog', { name }),
    shows: (text: string | RegExp) => page.getByText(text).first().waitFor(),
    tab: (name: string) => screen.getByRole('tab', { name }).click(),
    /** Every read and write of the table fails while `during` runs. */
    async withoutTable(table: string, during: () => Promise<unknown>) {
      database.exec(`alter table ${table} rename to ${table}_away`);
      try {
        await during();
      } finally {
        database.exec(`alter table ${table}_away rename to ${table}`);
      }
    },
  };
}

export async function switchProject(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: /^Project: / }).click();
  await page.getByRole('menuitem', { name }).click();
}

export async function downloadedText(page: Page, start: () => Promise<unknown>): Promise<{ name: string; text: string }> {
  const [download] = await Promise.all([page.waitForEvent('download'), start()]);
  await page.getByText(`In your Downloads folder: ${download.suggestedFilename()}`).first().waitFor();
  let text = '';
  for await (const chunk of await download.createReadStream()) text += chunk;
  return { name: download.suggestedFilename(), text };
}
