import { fstatSync, openSync, readFileSync, readSync } from 'node:fs';
import { createRequire } from 'node:module';
import { init } from '@embedpdf/pdfium';

const LOAD_ERRORS: Record<number, string> = { 3: 'the file is damaged or is no PDF', 4: 'it is protected with a password' };
/** FPDF_ANNOT | FPDF_REVERSE_BYTE_ORDER: annotations are drawn, pixels come as RGBA. */
const RENDER_FLAGS = 0x11;
const WHITE = 0xffffffff;

export interface PdfPage {
  /** In the page's own units (`/UserUnit` is not applied), as it is shown: rotated and cropped. */
  width: number;
  height: number;
  rotation: number;
  /** Draws a strip of the page onto white. The RGBA pixels are valid until the next call. */
  renderStrip(scale: number, top: number, width: number, height: number): Uint32Array;
  close(): void;
}

export interface PdfDocument {
  pageCount: number;
  /** Without parsing the page's content. */
  pageSize(index: number): { width: number; height: number };
  loadPage(index: number): PdfPage;
}

/** The file is read in pieces as PDFium asks for them, so it is never in memory. It stays open until the process ends. */
export async function openDocument(path: string): Promise<PdfDocument> {
  const wasmBinary = readFileSync(createRequire(import.meta.url).resolve('@embedpdf/pdfium/pdfium.wasm'));
  const library = await init({ wasmBinary });
  library.PDFiumExt_Init();
  const runtime = library.pdfium;
  // Taken anew for every use: the heap is replaced when it grows.
  const heap = () => (runtime as unknown as { HEAPU8: Uint8Array }).HEAPU8;
  const scratch = runtime.wasmExports.malloc(64);
  const floats = (count: number) => new Float32Array(heap().buffer, scratch, count);

  const file = openSync(path, 'r');
  const readBlock = (_context: number, position: number, target: number, length: number) =>
    Number(readSync(file, heap(), target >>> 0, length, position >>> 0) === length);
  const access = runtime.wasmExports.malloc(12);
  new Uint32Array(heap().buffer, access, 3).set([fstatSync(file).size, runtime.addFunction(readBlock, 'iiiii'), 0]);
  const document = library.FPDF_LoadCustomDocument(access, '');
  if (!document) throw new Error(LOAD_ERRORS[library.FPDF_GetLastError()] ?? 'the file cannot be read');

  function loadPage(index: number): PdfPage {
    const page = library.FPDF_LoadPage(document, index);
    if (!page) throw new Error('the page is damaged');
    let bitmap = 0;
    return {
      width: library.FPDF_GetPageWidthF(page),
      height: library.FPDF_GetPageHeightF(page),
      rotation: library.FPDFPage_GetRotation(page) * 90,
      renderStrip(scale, top, width, height) {
        if (bitmap) library.FPDFBitmap_Destroy(bitmap);
        bitmap = library.FPDFBitmap_Create(width, height, 0);
        if (!bitmap) throw new Error('there is not enough memory');
        library.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, WHITE);
        // Six numbers of the matrix, then four of the clip rectangle.
        floats(10).set([scale, 0, 0, scale, 0, -top, 0, 0, width, height]);
        library.FPDF_RenderPageBitmapWithMatrix(bitmap, page, scratch, scratch + 24, RENDER_FLAGS);
        return new Uint32Array(heap().buffer, library.FPDFBitmap_GetBuffer(bitmap) >>> 0, width * height);
      },
      close() {
        if (bitmap) library.FPDFBitmap_Destroy(bitmap);
        library.FPDF_ClosePage(page);
      },
    };
  }

  return {
    pageCount: library.FPDF_GetPageCount(document),
    pageSize(index) {
      const [width = 0, height = 0] = library.FPDF_GetPageSizeByIndexF(document, index, scratch) ? floats(2) : [];
      return { width, height };
    },
    loadPage,
  };
}
