import { expect, it } from 'vitest';
import { cashFlowTrendSvg, compositionBarSvg, groupedBarSvg } from './charts.ts';

const textsOf = (svg: unknown) => [...String(svg).matchAll(/>([^<]+)<\/text>/g)].map(([, text]) => text);

it('scales bars to the largest, and draws a negative one without height', () => {
  const svg = String(
    groupedBarSvg(
      [1_234_567, 0, -5].map(value => ({ label: '<A>', values: [{ value, color: 'red' }] })),
      { width: 300 },
    ),
  );
  expect([...svg.matchAll(/<rect x="(.+?)" .*?height="(.+?)"/g)].map(([, x, height]) => `${x} ${height}`)).toEqual([
    '74 150',
    '154 0',
    '234 0',
  ]);
  expect(textsOf(svg)).toEqual(['$1235k', '$926k', '$617k', '$309k', '$0', '1235k', ...Array(3).fill('&lt;A&gt;')]);
});

it('keeps a negative balance inside the plot, and labels every second month of twelve and the last', () => {
  const svg = String(
    cashFlowTrendSvg(
      Array.from({ length: 12 }, (_, index) => ({ month: `M${index + 1}`, inflow: 0, outflow: 1000, balance: -1000 * index })),
    ),
  );
  expect(svg).toMatch(/d="M69.92,16.01 .* L508.08,162"/);
  expect(
    textsOf(svg)
      .filter(text => /^M\d/.test(text!))
      .join(),
  ).toBe('M1,M3,M5,M7,M9,M11,M12');
  expect(textsOf(svg)).toContain('Running balance (own scale, ends at -$11.0K)');
});

it('writes the share only into a segment that has room for it', () => {
  const segments = Object.entries({ Labour: 95, Profit: 5 }).map(([label, value]) => ({ label, value, color: 'red' }));
  expect(textsOf(compositionBarSvg(segments))).toEqual(['95.0%', 'Labour', 'Profit']);
  expect(String(compositionBarSvg([]))).toBe('');
});
