/** Sizes in millimetres, portrait. */
const PAPERS = {
  letter: { label: 'Letter (8.5×11″)', width: 215.9, height: 279.4 },
  legal: { label: 'Legal (8.5×14″)', width: 215.9, height: 355.6 },
  tabloid: { label: 'Tabloid / Ledger (11×17″)', width: 279.4, height: 431.8 },
  a3: { label: 'A3 (297×420 mm)', width: 297, height: 420 },
  a4: { label: 'A4 (210×297 mm)', width: 210, height: 297 },
  a5: { label: 'A5 (148×210 mm)', width: 148, height: 210 },
  '594mm 841mm': { label: 'A1 (594×841 mm)', width: 594, height: 841 },
  '420mm 594mm': { label: 'A2 (420×594 mm)', width: 420, height: 594 },
  '841mm 1189mm': { label: 'A0 (841×1189 mm)', width: 841, height: 1189 },
};

export type PaperSize = keyof typeof PAPERS;

export const PAPER_SIZES = Object.entries(PAPERS).map(([value, { label }]) => ({ value: value as PaperSize, label }));

/** What the preview always offers. */
const USUAL: Partial<Record<PaperSize, string>> = {
  letter: 'Letter (8.5 × 11")',
  a4: 'A4 (210 × 297 mm)',
  legal: 'Legal (8.5 × 14")',
  tabloid: 'Tabloid (11 × 17")',
};

/** The usual sizes, and the document's own where it is another. */
export const papersToChoose = (own: PaperSize): { value: PaperSize; label: string }[] => [
  ...Object.entries(USUAL).map(([value, label]) => ({ value: value as PaperSize, label })),
  ...PAPER_SIZES.filter(({ value }) => value === own && !USUAL[own]),
];

export interface PageSetup {
  paper: PaperSize;
  landscape: boolean;
}

/** Width and height in CSS pixels, 96 to the inch. */
export function sheetSize({ paper, landscape }: PageSetup): [width: number, height: number] {
  const { width, height } = PAPERS[paper];
  const size = [width, height].map(length => Math.round((length / 25.4) * 96)) as [number, number];
  return landscape ? (size.reverse() as [number, number]) : size;
}

/** The `size` of an @page rule. Always lengths, because CSS has no keyword for some of the sizes. */
export function pageSizeCss({ paper, landscape }: PageSetup): string {
  const { width, height } = PAPERS[paper];
  return landscape ? `${height}mm ${width}mm` : `${width}mm ${height}mm`;
}

const SHEET = /<meta name="hbk-paper" content="([^"]*)">/;
const LANDSCAPE = '<meta name="hbk-orientation" content="landscape">';

/** Markup that tells the preview the document's paper size and orientation. */
export const sheetMarks = ({ paper, landscape }: PageSetup): string =>
  `<meta name="hbk-paper" content="${paper}">${landscape ? LANDSCAPE : ''}`;

export function sheetOf(document: string): PageSetup {
  const paper = SHEET.exec(document)?.[1] ?? '';
  return { paper: paper in PAPERS ? (paper as PaperSize) : 'letter', landscape: document.includes(LANDSCAPE) };
}
