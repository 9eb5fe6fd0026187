import sharp from 'sharp';
import type { PdfPage } from './drawing.ts';

/** Sheets of 48 × 36 inches for measuring speed, the same at every run. */
const [WIDTH, HEIGHT] = [48 * 72, 36 * 72];
const STROKES = 100_000;
const LABELS = 4000;
const WORDS = ['OFFICE', 'CORRIDOR', 'W12x26', 'TYP.', '12\'-6"', 'SEE A-501', 'GWB ON 92 STUD', 'FD', 'EL. 104.250', 'D-114'];
const PENS = ['0.25 w 0 G', '0.25 w 0 G', '0.25 w 0 G', '0.35 w 0.8 0 0 RG', '0.35 w 0 0.2 0.8 RG'];
const BOX = `/MediaBox [0 0 ${WIDTH} ${HEIGHT}]`;

function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}

type Stroke = [pen: string, x1: number, y1: number, x2: number, y2: number];

/** Rooms on a grid, each with walls, a hatched patch and small fixtures: dense in places and white between, as plans are. */
function planStrokes(random: () => number): Stroke[] {
  const strokes: Stroke[] = [];
  const box = (pen: string, x: number, y: number, w: number, h: number) =>
    strokes.push([pen, x, y, x + w, y], [pen, x + w, y, x + w, y + h], [pen, x + w, y + h, x, y + h], [pen, x, y + h, x, y]);
  box('2 w 0 G', 36, 36, WIDTH - 72, HEIGHT - 72);
  const [columns, rooms, side] = [26, 546, 108];
  for (let room = 0; room < rooms; room++) {
    const [x, y] = [144 + (room % columns) * side, 144 + Math.floor(room / columns) * side];
    box('0.7 w 0 G', x, y, side, side);
    box('0.7 w 0 G', x + 4, y + 4, side - 8, side - 8);
    const [left, bottom] = [x + 8 + random() * 20, y + 8 + random() * 60];
    for (let step = 0; step < 60; step += 2) strokes.push(['0.12 w 0.3 G', left + step, bottom, left + step + 14, bottom + 14]);
    const pen = PENS[Math.floor(random() * PENS.length)]!;
    while (strokes.length < ((room + 1) * STROKES) / rooms) {
      const [a, b, size] = [x + 8 + random() * 80, y + 8 + random() * 80, 2 + random() * 10];
      if (random() < 0.6) strokes.push([pen, a, b, a + size, b + size]);
      else box(pen, a, b, size, size * 0.6);
    }
  }
  return strokes;
}

export function vectorSheet(seed: number): PdfPage {
  const random = randomFrom(seed);
  const point = (x: number, y: number) => `${x.toFixed(2)} ${y.toFixed(2)}`;
  const content = planStrokes(random).map(([pen, x1, y1, x2, y2]) => `${pen} ${point(x1, y1)} m ${point(x2, y2)} l S`);
  for (let label = 0; label < LABELS; label++) {
    content.push(`BT /F 5 Tf ${point(150 + random() * 2760, 150 + random() * 2230)} Td (${WORDS[label % WORDS.length]}) Tj ET`);
  }
  return { entries: BOX, content: content.join('\n') };
}

/** Such a plan as one grey JPEG of 200 dpi with the noise of paper, lying slightly askew on the glass. */
export async function scannedSheet(seed: number): Promise<PdfPage> {
  const random = randomFrom(seed);
  const scale = 200 / 72;
  const [width, height] = [WIDTH * scale, HEIGHT * scale].map(Math.round) as [number, number];
  const pixels = new Uint8Array(width * height).map(() => 232 + random() * 16);
  for (const [pen, x1, y1, x2, y2] of planStrokes(random)) {
    const thickness = Math.max(1, Math.round(Number.parseFloat(pen) * scale));
    const steps = Math.ceil(Math.hypot(x2 - x1, y2 - y1) * scale);
    for (let step = 0; step <= steps; step++) {
      const [x, y] = [(x1 + ((x2 - x1) * step) / steps) * scale, (HEIGHT - y1 - ((y2 - y1) * step) / steps) * scale];
      const start = Math.round(y + x * 0.003) * width + Math.round(x - y * 0.003);
      for (let row = 0; row < thickness; row++) pixels.fill(30, start + row * width, start + row * width + thickness);
    }
  }
  const bytes = await sharp(pixels, { raw: { width, height, channels: 1 } })
    .blur(0.6)
    .toColourspace('b-w')
    .jpeg({ quality: 70 })
    .toBuffer();
  const entries = `/Subtype /Image /Width ${width} /Height ${height} /ColorSpace /DeviceGray /BitsPerComponent 8 /Filter /DCTDecode`;
  return { entries: BOX, content: `${WIDTH} 0 0 ${HEIGHT} 0 0 cm /P Do`, picture: { entries, bytes } };
}
