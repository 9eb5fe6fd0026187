import type { Page } from 'playwright-core';

/** Fills in the form with which a new installation begins. */
export async function createFirstAdministrator(page: Page, email: string): Promise<void> {
  await page.getByLabel('Full Name').fill('Marie Tremblay');
  await page.getByLabel(/^Email/).fill(email);
  await page.getByLabel(/^Password/).fill('granite-42');
  await page.getByLabel('Confirm Password').fill('granite-42');
  await page.keyboard.press('Enter');
  await page.getByRole('navigation', { name: 'Modules' }).waitFor();
}
