import { expect, test } from 'vitest';
import { html } from './html.ts';
import { textToWordParagraphs } from './word.ts';

test('only output of the html tag is treated as markup', () => {
  const inner = html`<b>${'a<b'}</b>`;
  expect(String(html`<p title="${`"'`}">${inner}${[1, inner]}${null}${undefined}${false}${0}</p>`)).toBe(
    '<p title="&quot;&#39;"><b>a&lt;b</b>1<b>a&lt;b</b>0</p>',
  );
  expect(String(html`${{ toString: () => '<i>' }}`)).toBe('&lt;i&gt;');
});

test('plain text becomes paragraphs, with headings in bold and indents kept', () => {
  const text = '1.2 SCOPE OF WORK\r\n\n  a < b\nArticle 5\nABC\nARTICLE 5 — PAYMENT\nNOTE: see below';
  expect(String(textToWordParagraphs(text)).split('\n')).toEqual([
    '<p><b>1.2 SCOPE OF WORK</b></p>',
    '<p>&nbsp;</p>',
    '<p>&nbsp;&nbsp;a &lt; b</p>',
    '<p>Article 5</p>',
    '<p>ABC</p>',
    '<p><b>ARTICLE 5 — PAYMENT</b></p>',
    '<p>NOTE: see below</p>',
  ]);
});
