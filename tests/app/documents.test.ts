/*
 * Exercises the code that builds printable documents inside a real browser, because layout,
 * parsing and live form values exist only there. One browser page is opened before the tests and
 * shared by them; callbacks given to `page.evaluate` reach the code through `window.paper` and
 * hand back plain values. Tests about pagination load the resulting HTML into a second page of the
 * same browser, print it to PDF and check the text of each sheet. The others compare strings or
 * parsed markup directly.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { comparisonDocument } from '../../src/ui/modules/bid-management/comparison/print.ts';
import { openPaperPage } from '../support/paper.ts';
import { pdfPages } from '../support/pdf.ts';

let page: Page;
let close: () => Promise<void>;
beforeAll(async () => {
  ({ page, close } = await openPaperPage());
});
// The arrow function matters: `close` has no value until `beforeAll` has run, so passing it
// directly would register undefined.
afterAll(() => close());

/**
 * Mixes tags, quotes, an ampersand and closing tags for a cell, table, title and style, so
 * unescaped output would break out of whichever of these it was placed in.
 */
const EVIL = `<img src=x onerror="alert(1)"><script>alert(2)</script> "R&D" </td></table></title></style>`;

test.each([
  ['letter', false],
  ['letter', true],
  ['a4', false],
  ['legal', true],
  ['tabloid', false],
] as const)(
  'a long list on %s (landscape: %s) has its head and number on every page, whole rows, and the pages of the preview',
  async (paper, landscape) => {
    const { text, count } = await page.evaluate(
      async sheet => {
        // This callback runs in the browser and cannot see the test's variables, so the sheet
        // arrives as an argument. `page` here is the document builder, hiding the Playwright page
        // outside.
        const { block, injectStyle, layOut, page } = window.paper;
        // Each name starts with "first N" and ends with "last N". Every third row repeats the
        // start 14 times to make a tall cell; row 40 has a very long note and row 70 an unbroken
        // 10,000-character word.
        const rows = Array.from({ length: 150 }, (_, at) => ({
          name: `${`first ${at} `.repeat(at % 3 ? 1 : 14)}last ${at}`,
          note: at === 40 ? 'word '.repeat(2000) : at === 70 ? 'x'.repeat(10_000) : 'short',
          amount: at,
        }));
        const text = page({ title: 'Long list', settings: { contact_name: 'Dana' } }, [
          block.table(
            [
              { key: 'name', label: 'Name' },
              { key: 'note', label: 'Note' },
              { key: 'amount', label: 'Amount', align: 'right' },
            ],
            rows,
          ),
        ]);
        const pages = await layOut(text, sheet);
        return { text: injectStyle(text, pages.css), count: pages.count };
      },
      { paper, landscape },
    );
    // Printing in a separate page leaves the shared page's document untouched for later tests.
    const printer = await page.context().browser()!.newPage();
    await printer.setContent(text);
    // `preferCSSPageSize` lets the injected CSS set the paper size; otherwise Playwright would
    // fall back to its default format.
    const pages = await pdfPages(await printer.pdf({ preferCSSPageSize: true }));
    await printer.close();
    expect(pages).toHaveLength(count);
    for (const [at, whole] of pages.entries()) {
      expect(whole).toContain(`Page ${at + 1}/${count}`);
      expect(whole).toMatch(/NAME\s+NOTE\s+AMOUNT/);
      // Sets collapse the repeated starts, so row 3 counts once. A row split between sheets would
      // leave its start on one and its end on the other, making the two sets differ.
      const [begun, ended] = ['first', 'last'].map(
        mark => new Set([...whole.matchAll(new RegExp(`${mark} (\\d+)`, 'g'))].map(found => found[1])),
      );
      expect(ended).toEqual(begun);
    }
    expect(pages.at(-1)).toMatch(/last 149.*Dana/);
  },
);

test('a last page never holds only the footer', async () => {
  const printer = await page.context().browser()!.newPage();
  // One of these lengths just fills the first page, whatever the font.
  for (let count = 30; count <= 40; count++) {
    const text = await page.evaluate(async length => {
      const { block, injectStyle, layOut, page } = window.paper;
      const rows = Array.from({ length }, (_, index) => ({ name: `row ${index + 1}` }));
      const text = page({ title: 'List', settings: {}, topic: 'generic' }, [block.table([{ key: 'name' }], rows)]);
      return injectStyle(text, (await layOut(text, { paper: 'letter', landscape: false })).css);
    }, count);
    await printer.setContent(text);
    // Rows are numbered from 1, so with 30 rows the last sheet must contain "row 30"; a sheet with
    // nothing but the footer fails.
    expect((await pdfPages(await printer.pdf({ preferCSSPageSize: true }))).at(-1)).toContain(`row ${count}`);
  }
  await printer.close();
});

test('a comparison of many bidders has all of them on paper', async () => {
  // Gives 30 distinct amounts, $10,000,000 to $10,000,029, all fitting the pattern below. Exactly
  // 30 matches means none was cut off and none printed twice.
  const amounts = Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`Constructors ${index}`, 10_000_000 + index]));
  const printer = await page.context().browser()!.newPage();
  await printer.setContent(comparisonDocument({ bidders: Object.keys(amounts), amounts }, 'School', {}));
  const pages = await pdfPages(await printer.pdf({ preferCSSPageSize: true }));
  await printer.close();
  expect(pages.join(' ').match(/\$10,000,0\d\d/g)).toHaveLength(30);
});

test('markup in names and notes prints as typed', async () => {
  const found = await page.evaluate(evil => {
    const { block, page } = window.paper;
    const settings = { company_name: evil, contact_name: evil, logo_path: 'null' };
    const made = page({ title: evil, settings, project: { name: evil } }, [
      block.heading(evil),
      block.table([{ key: 'note', label: evil }], [{ note: evil }], { note: evil }),
      block.pairs({ [evil]: evil }),
      block.list([evil]),
    ]);
    const { title, body } = new DOMParser().parseFromString(made, 'text/html');
    // Splitting on the text yields one more piece than there are occurrences. It is passed in at
    // eleven places: title, company, contact, project, heading, column label, cell, totals row,
    // pair key, pair value and list item.
    return { title, foreign: body.querySelectorAll('img, script, style').length, times: body.textContent.split(evil).length - 1 };
  }, EVIL);
  expect(found).toEqual({ title: EVIL, foreign: 0, times: 11 });
});

// A refused link loses its `href` but keeps its element and text, even when a tab splits the
// scheme name. Frames, `base` and `meta` go entirely, while `style`, `mailto:` links and embedded
// PNG data stay.
test.each([
  ['<p onclick="x()" class="a">Hi <b>there</b></p>', '<p class="a">Hi <b>there</b></p>'],
  ['<script>x()', ''],
  [
    '<a href="java\tscript:x()">a</a><a href="mailto:a@b.ca">b</a><a href="file:///etc">c</a>',
    '<a>a</a><a href="mailto:a@b.ca">b</a><a>c</a>',
  ],
  [
    '<img src="data:image/png;base64,AA" onerror=x()><svg/onload=x()><iframe src=//a.b></iframe>',
    '<img src="data:image/png;base64,AA"><svg></svg>',
  ],
  [
    '<head><base href="//a.b"><meta http-equiv=refresh content=0><style>p{color:red}</style></head><p>x</p>',
    '<style>p{color:red}</style><p>x</p>',
  ],
])('foreign markup %s is stripped of scripts and unsafe links', async (given, left) => {
  expect(await page.evaluate(text => String(window.paper.sanitizeHtml(text)), given)).toBe(left);
});

test('printing the current view keeps its text and drops its controls', async () => {
  const shown = await page.evaluate(async () => {
    document.querySelector('main')!.innerHTML = `<section data-print-title="Costs"><h1>Cost control</h1>
      <p>Click a row to edit</p><p>Clicking a row edits it</p><div style="display:none">hidden</div>
      <input value="drawn"><input type="checkbox" checked><input type="password" value="secret">
      <select><option value="on">Ontario</option><option value="qc" selected>Québec</option></select>
      <p class="switch"><label><input type="radio" checked>All</label><label><input type="radio">Overdue</label></p>
      <button>$12,500 Budget</button><button class="button">Save</button><div><button>Requisition 7</button><button>Requisition 8</button></div>
      <table><thead style="display:contents"><tr><th><button>Vendor</button></th></tr></thead><tbody><tr><td>Acme</td></tr></tbody></table></section>`;
    // Sets the live value only; the `value` attribute still says "drawn", so copying the markup
    // alone would print the wrong text.
    document.querySelector('input')!.value = 'typed';
    await window.paper.printCurrentView({ settings: { company_name: 'Birch <Ltd>' }, projectName: 'School' });
    // The frame may not exist yet when the call resolves, so look again on each animation frame.
    while (!document.querySelector('iframe')) await new Promise(requestAnimationFrame);
    const { title, body } = new DOMParser().parseFromString(document.querySelector('iframe')!.srcdoc, 'text/html');
    const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
    const found = [title];
    while (texts.nextNode()) if (texts.currentNode.nodeValue!.trim()) found.push(texts.currentNode.nodeValue!.trim());
    return found.join(' | ');
  });
  // The print title replaces the heading, fields become their current values, and only the chosen
  // radio label remains. The password, hidden text, click hint and `button`-class button are
  // absent, while plain buttons keep their text. The date changes daily, so it is cut out first.
  expect(shown.replace(/Printed \w+ \d+, \d+/, 'Printed')).toBe(
    'Costs | Birch <Ltd> | ON | Costs | School  ·  Printed | Clicking a row edits it | typed | ☑ | Québec | All | $12,500 Budget | Requisition 7 | Requisition 8 | Vendor | Acme',
  );
});

test("a Word document's own styles override the default letter styles", async () => {
  const word = await page.evaluate(() => {
    const { html, page, wordDocument } = window.paper;
    return wordDocument(page({ title: 'Terms <1>', settings: {}, head: false, footer: false, css: 'p{margin:2pt}' }, [html`<p>Hi</p>`]));
  });
  expect(word).toContain('<title>Terms &lt;1&gt;</title>');
  expect(word).toMatch(/<body>\s*<div class="Section1">\s*<p>Hi<\/p>\s*<\/div>\s*<\/body>/);
  // Order is the point: at equal specificity the later CSS rule wins, so the document's own `p`
  // margin has to come after the defaults.
  expect(word).toMatch(/'Segoe UI'[\s\S]*'Times New Roman'[\s\S]*p\{margin:2pt\}/);
});
