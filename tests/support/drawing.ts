import { execFileSync } from 'node:child_process';
import { deflateSync } from 'node:zlib';

export interface PdfPage {
  /** Entries of the page's dictionary: its boxes and rotation. */
  entries: string;
  /** Drawing operators; `/F` is Helvetica, `/P` the picture. */
  content: string;
  picture?: { entries: string; bytes: Buffer };
}

/** Writes a PDF by hand, so that a test decides every box and stroke. `trailer` adds entries to the file's trailer. */
export function pdfOf(pages: PdfPage[], trailer = ''): Buffer {
  const font = '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>';
  const objects: (string | Buffer)[] = ['<< /Type /Catalog /Pages 2 0 R >>', '', font];
  const add = (body: string | Buffer) => `${objects.push(body)} 0 R`;
  const stream = (entries: string, bytes: Buffer) =>
    add(Buffer.concat([Buffer.from(`<< ${entries} /Length ${bytes.length} >>\nstream\n`), bytes, Buffer.from('\nendstream')]));
  const kids = pages.map(({ entries, content, picture }) => {
    const pictures = picture ? `/XObject << /P ${stream(picture.entries, picture.bytes)} >>` : '';
    const contents = stream('/Filter /FlateDecode', deflateSync(content));
    return add(`<< /Type /Page /Parent 2 0 R ${entries} /Resources << /Font << /F 3 0 R >> ${pictures} >> /Contents ${contents} >>`);
  });
  objects[1] = `<< /Type /Pages /Count ${kids.length} /Kids [${kids.join(' ')}] >>`;

  const pieces = [Buffer.from('%PDF-1.7\n')];
  let offset = pieces[0]!.length;
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  for (const [index, body] of objects.entries()) {
    const piece = Buffer.concat([Buffer.from(`${index + 1} 0 obj\n`), Buffer.from(body), Buffer.from('\nendobj\n')]);
    table += `${String(offset).padStart(10, '0')} 00000 n \n`;
    pieces.push(piece);
    offset += piece.length;
  }
  const end = `${table}trailer\n<< /Size ${objects.length + 1} /Root 1 0 R ${trailer} >>\nstartxref\n${offset}\n%%EOF\n`;
  return Buffer.concat([...pieces, Buffer.from(end)]);
}

export interface PageBox {
  rotate?: 0 | 90 | 180 | 270;
  origin?: [x: number, y: number];
  cropped?: boolean;
  userUnit?: number;
}

/**
 * However it is stored, the page shows as 600 × 400 points with squares of 100 points in three corners: red top left,
 * green top right, blue bottom left. What lies outside of it is magenta.
 */
export function cornersPage({ rotate = 0, origin: [x, y] = [0, 0], cropped, userUnit = 1 }: PageBox = {}): PdfPage {
  const [w, h] = rotate % 180 ? [400, 600] : [600, 400];
  const upright = {
    0: `1 0 0 1 ${x} ${y}`,
    90: `0 1 -1 0 ${x + w} ${y}`,
    180: `-1 0 0 -1 ${x + w} ${y + h}`,
    270: `0 -1 1 0 ${x} ${y + h}`,
  };
  const shown = `[${[x, y, x + w, y + h].map(points => points / userUnit).join(' ')}]`;
  return {
    entries: `${cropped ? `/MediaBox [0 0 1000 1000] /CropBox ${shown}` : `/MediaBox ${shown}`} /Rotate ${rotate} /UserUnit ${userUnit}`,
    content: `${1 / userUnit} 0 0 ${1 / userUnit} 0 0 cm 1 0 1 rg -2000 -2000 4000 4000 re f ${upright[rotate]} cm 1 g 0 0 600 400 re f
      1 0 0 rg 0 300 100 100 re f 0 1 0 rg 500 300 100 100 re f 0 0 1 rg 0 0 100 100 re f`,
  };
}

/** The name of a pure colour, which lossy tiles and screens still come close to. */
export function colourName([red = 0, green = 0, blue = 0]: Iterable<number>): string {
  const bits = [red, green, blue].map(value => (value > 215 ? 1 : value < 40 ? 0 : '?')).join('');
  const names: Record<string, string> = { '100': 'red', '010': 'green', '001': 'blue', '111': 'white', '101': 'magenta' };
  return names[bits] ?? `rgb(${red}, ${green}, ${blue})`;
}

/** PDFs are read by a child process, which runs from the build. */
export const buildPdfReader = () => void execFileSync(process.execPath, ['scripts/build.mjs']);
