/**
 * Documents are set in Arial. Where a computer lacks it, Arimo stands in under that name: it has the same metrics, so lines
 * and pages break alike everywhere. Ligatures are off, so that the text of a PDF can be searched and copied.
 */
export const PAPER_FONT_FOLDER = 'node_modules/@fontsource/arimo/files';

const FACES = [
  { installed: 'Arial', weight: 400, style: 'normal' },
  { installed: 'Arial Bold', weight: 700, style: 'normal' },
  { installed: 'Arial Italic', weight: 400, style: 'italic' },
  { installed: 'Arial Bold Italic', weight: 700, style: 'italic' },
];

/** The style rules that every document gets; `addressOf` says where the browser finds a file of the font. */
export function paperFontCss(addressOf: (file: string) => string): string {
  const faces = FACES.map(({ installed, weight, style }) => {
    const source = `local("${installed}"), url("${addressOf(`arimo-latin-${weight}-${style}.woff2`)}")`;
    return `@font-face { font-family: Arial; font-weight: ${weight}; font-style: ${style}; src: ${source}; }`;
  });
  return [...faces, '* { font-variant-ligatures: none !important; }'].join('\n');
}
