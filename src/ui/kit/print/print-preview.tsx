import { FileDown, Minus, Plus, Printer, X } from 'lucide-react';
import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { Banner } from '../controls/cards.tsx';
import { useBusy } from '../dialogs/act.tsx';
import { showDialog } from '../dialogs/dialog.tsx';
import { useKeys } from '../dialogs/keys.ts';
import { Overlay } from '../dialogs/overlay.tsx';
import { type Finished, printOut, savePdf } from './deliver.ts';
import type { PrintDocument } from './page.ts';
import { canPaginate, isLongList, loadPaperFont, type Pages, paginatePreview } from './pagination.ts';
import { type PaperSize, papersToChoose, sheetOf } from './paper.ts';

interface Previewed {
  document: PrintDocument;
  /** The file name, if it differs from the title. */
  name?: string;
}

const ZOOM_STEPS = [50, 75, 100, 125, 150];

let replace: ((next: Previewed) => void) | undefined;

/** Shows a document as pages. One sent while another is shown takes its place. */
export function showPreview(next: Previewed): void {
  if (replace) replace(next);
  else void showDialog(close => <PrintPreview first={next} onClose={() => close()} />);
}

function PrintPreview({ first, onClose }: { first: Previewed; onClose: () => void }) {
  return (
    <Overlay onClose={onClose} label="Print Preview" className="print-preview">
      <Sheets first={first} onClose={onClose} />
    </Overlay>
  );
}

function Sheets({ first, onClose }: { first: Previewed; onClose: () => void }) {
  const [shown, setShown] = useState(first);
  const [revision, setRevision] = useState(0);
  const [sheet, setSheet] = useState(() => sheetOf(first.document));
  const [zoom, setZoom] = useState(75);
  const [pages, setPages] = useState<Pages>();
  const latest = useRef(sheet);
  const whole = pages?.whole ? pages : undefined;
  const frame = useRef<HTMLIFrameElement>(null);
  const viewport = useRef<HTMLDivElement>(null);
  useEffect(() => {
    viewport.current!.focus();
    replace = next => {
      setPages(undefined);
      setShown(next);
      setRevision(revision => revision + 1);
    };
    return () => {
      replace = undefined;
    };
  }, []);

  const layOut = (on: typeof sheet) => setPages(paginatePreview(frame.current!.contentDocument!, on));
  const begin = async () => {
    const document = frame.current!.contentDocument!;
    await loadPaperFont(document);
    if (frame.current?.contentDocument !== document) return;
    if (!isLongList(document)) return layOut(latest.current);
    setPages(paginatePreview(document, latest.current, true));
    // The rest follows when the first page has been drawn.
    requestAnimationFrame(() => setTimeout(() => frame.current?.contentDocument === document && layOut(latest.current)));
  };
  const choose = (changes: Partial<typeof sheet>) => {
    const next = { ...sheet, ...changes };
    setSheet(next);
    latest.current = next;
    if (whole) layOut(next);
  };

  const finished = (): Finished | undefined => whole && { ...shown, pages: whole, sheet };
  const [print, printing] = useBusy(async () => {
    const ready = finished();
    if (!ready) return;
    await printOut(ready);
    // Stay busy briefly, so that a double click does not open two print windows.
    await new Promise(resolve => setTimeout(resolve, 1500));
  });
  const [save, saving] = useBusy(async () => {
    const ready = finished();
    if (ready) await savePdf(ready);
  });
  useKeys({ 'Ctrl+P': () => void print() });

  const papers = papersToChoose(sheet.paper);
  const nextZoom = (by: number) => setZoom(ZOOM_STEPS[ZOOM_STEPS.indexOf(zoom) + by] ?? zoom);
  return (
    <>
      <header>
        <h2>
          <Printer /> Print Preview
        </h2>
        <span className="quiet">{whole && `${whole.count} ${whole.count === 1 ? 'page' : 'pages'}`}</span>
        <select
          className="input select"
          title="Paper size"
          aria-label="Paper size"
          value={sheet.paper}
          onChange={event => choose({ paper: event.target.value as PaperSize })}
        >
          {papers.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </select>
        <select
          className="input select"
          title="Page orientation"
          aria-label="Page orientation"
          value={sheet.landscape ? 'Landscape' : 'Portrait'}
          onChange={event => choose({ landscape: event.target.value === 'Landscape' })}
        >
          <option>Portrait</option>
          <option>Landscape</option>
        </select>
        <button
          type="button"
          className="icon-button"
          title="Zoom out"
          aria-label="Zoom out"
          disabled={zoom === 50}
          onClick={() => nextZoom(-1)}
        >
          <Minus />
        </button>
        <output>{zoom}%</output>
        <button
          type="button"
          className="icon-button"
          title="Zoom in"
          aria-label="Zoom in"
          disabled={zoom === 150}
          onClick={() => nextZoom(1)}
        >
          <Plus />
        </button>
        <button type="button" className="button main" disabled={!whole || printing} onClick={() => void print()}>
          <Printer /> {printing ? 'Printing…' : 'Print'}
        </button>
        <button type="button" className="button" disabled={!whole || saving} onClick={() => void save()}>
          <FileDown /> Save PDF
        </button>
        <button type="button" className="icon-button" title="Close (Esc)" aria-label="Close" onClick={onClose}>
          <X />
        </button>
      </header>
      {!canPaginate() && (
        <Banner tone="yellow" role="alert">
          This browser cannot show where the pages break: that takes Chromium, Chrome or Edge 145 or newer. Printouts and PDFs are not
          affected.
        </Banner>
      )}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: arrow keys and Page Down scroll through the pages. */}
      <div ref={viewport} className="desk" tabIndex={0} role="region" aria-label="Pages">
        {!pages && (
          <p role="status">
            <span className="spinner" /> Preparing preview…
          </p>
        )}
        <div className="pages" style={pages && sizeOf(pages, zoom / 100)}>
          <div className="scaled">
            {pages &&
              Array.from({ length: pages.count }, (_, index) => (
                <div key={index} className="sheet" style={{ top: index * pages.step, width: pages.width, height: pages.height }}>
                  {pages.whole && (
                    <>
                      <span className="page-label" style={{ right: pages.margins.right, height: pages.margins.bottom }}>
                        {pages.count === 1 ? 'Page 1' : `Page ${index + 1}/${pages.count}`}
                      </span>
                      <span className="caption">
                        Page {index + 1} of {pages.count}
                      </span>
                    </>
                  )}
                </div>
              ))}
            <iframe
              key={revision}
              ref={frame}
              hidden
              title="Document"
              sandbox="allow-same-origin"
              srcDoc={shown.document}
              tabIndex={-1}
              onLoad={begin}
              style={{ width: pages?.width, height: pages && pages.count * pages.step }}
            />
          </div>
        </div>
      </div>
      <footer>
        <span>
          {papers.find(({ value }) => value === sheet.paper)?.label} · {sheet.landscape ? 'Landscape' : 'Portrait'}
        </span>
        <span>
          <kbd>Esc</kbd> Close
        </span>
        <span>
          <kbd>Ctrl+P</kbd> Print
        </span>
      </footer>
    </>
  );
}

/** Zooming only scales the pages; it causes no new layout. */
const sizeOf = ({ width, count, step }: Pages, zoom: number): CSSProperties =>
  ({ width: width * zoom, height: count * step * zoom, '--zoom': zoom }) as CSSProperties;
