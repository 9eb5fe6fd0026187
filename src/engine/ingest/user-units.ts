// The child process that reads each page's /UserUnit, which PDFium does not expose: see `readUserUnits`.
import { pathToFileURL } from 'node:url';
import type { Reply } from '../../service/drawings/pdf-process.ts';

// pdf.js needs this class in order to load, but uses it only for drawing.
globalThis.DOMMatrix ??= class {} as unknown as typeof DOMMatrix;
const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs');

async function userUnits(file: string): Promise<number[]> {
  // Only the ranges of the file that hold the page dictionaries are read.
  const pdf = await getDocument({ url: pathToFileURL(file), disableStream: true, disableAutoFetch: true, verbosity: 0 }).promise;
  const units: number[] = [];
  for (let number = 1; number <= pdf.numPages; number++) {
    const page = await pdf.getPage(number).catch(() => undefined);
    units.push(page?.userUnit ?? 1);
  }
  return units;
}

process.on('disconnect', () => process.exit());
// Whether a file is too damaged to import is for PDFium to say.
const reply: Reply<number[]> = { value: await userUnits(process.argv[2]!).catch(() => []) };
process.send!(reply, () => {});
