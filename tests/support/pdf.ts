import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';

/** The text of each page of a PDF. */
export async function pdfPages(pdf: Uint8Array): Promise<string[]> {
  const file = await getDocument({ data: new Uint8Array(pdf), verbosity: 0 }).promise;
  const pages = Array.from({ length: file.numPages }, async (_, index) => {
    const { items } = await (await file.getPage(index + 1)).getTextContent();
    // A word may come in several items, such as around a ligature: only a gap between two items parts them.
    let end: [x: number, y: number] = [0, 0];
    const texts = items.map(item => {
      if (!('str' in item) || !item.str.trim()) return '';
      const [x, y] = item.transform.slice(4) as [number, number];
      const touches = Math.abs(x - end[0]) < 0.3 && Math.abs(y - end[1]) < 0.3;
      end = [x + item.width, y];
      return touches ? item.str : ` ${item.str}`;
    });
    return texts.join('').trim();
  });
  return Promise.all(pages);
}
