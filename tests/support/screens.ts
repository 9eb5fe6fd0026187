import { createRequire } from 'node:module';
import type Axe from 'axe-core';
import type { Page } from 'playwright-core';
import { settled, showModule } from './sample-application.ts';

const SHOWN = '.module-slot:not([hidden])';

/** Shows a module and then each of its tabs, also tabs within tabs. `visit` gets the labels of the tabs that lead to the screen. */
export async function visitScreens(page: Page, id: string, visit: (tabs: string[]) => Promise<unknown>): Promise<void> {
  await showModule(page, id);
  const visitRow = async (path: string[]): Promise<void> => {
    const tabs = page.locator(`${SHOWN} [role=tablist]:visible`).nth(path.length).getByRole('tab');
    await page.locator(`${SHOWN} :is(.spinner, .skeleton):visible`).first().waitFor({ state: 'hidden' });
    await settled(page);
    const labels = await tabs.allInnerTexts();
    if (labels.length === 0) await visit(path);
    for (const [index, label] of labels.entries()) {
      await tabs.nth(index).dispatchEvent('click');
      await visitRow([...path, label.replace(/\s+/g, ' ').trim()]);
    }
  };
  await visitRow([]);
}

/** These may be wider than the window, and scroll within their own frame. */
const SIDEWAYS = '.table-scroll, .gantt, .board, .scope-strip';

/** What scrolls or is cut off sideways. */
export const layoutFaults = (page: Page): Promise<string[]> =>
  page.evaluate(
    ([shown, sideways]) => {
      const faults: string[] = [];
      const { scrollWidth, scrollHeight } = document.documentElement;
      if (scrollWidth > innerWidth || scrollHeight > innerHeight) faults.push('the window scrolls');
      for (const element of document.querySelectorAll(`${shown}, ${shown} *`)) {
        if (element.scrollWidth <= element.clientWidth + 1 || element.clientWidth <= 1) continue;
        const { overflowX, textOverflow } = getComputedStyle(element);
        if (overflowX === 'visible' || textOverflow === 'ellipsis' || element.matches(`input, textarea, select, ${sideways}`)) continue;
        faults.push(`.${element.className} is ${element.scrollWidth - element.clientWidth} px too wide`);
      }
      return faults;
    },
    [SHOWN, SIDEWAYS],
  );

/** Tables that scroll sideways inside their card. That is allowed, but their columns can often be made to fit. */
export const wideTables = (page: Page): Promise<string[]> =>
  page
    .locator(`${SHOWN} .table-scroll:visible`)
    .evaluateAll(frames =>
      frames
        .filter(frame => frame.scrollWidth > frame.clientWidth)
        .map(frame => `a table scrolls by ${frame.scrollWidth - frame.clientWidth} px`),
    );

/** The serious and critical findings of axe-core within `selector`. */
export async function accessibilityFaults(page: Page, selector = SHOWN): Promise<string[]> {
  // Evaluated by the driver: the page's content security policy allows no script tag.
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(createRequire(import.meta.url)('axe-core').source);
  return page.evaluate(async selector => {
    const { axe } = window as unknown as { axe: typeof Axe };
    const { violations } = await axe.run(selector, { resultTypes: ['violations'], iframes: false, preload: false });
    return violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .flatMap(({ id, nodes }) => nodes.map(node => `${id}: ${node.html.slice(0, 160)} ${node.any[0]?.message ?? ''}`));
  }, selector);
}
