import { TriangleAlert } from 'lucide-react';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useLayoutEffect, useRef, useState } from 'react';
import type { Row } from '../../../../schema/tables.ts';
import { useNear } from '../use-near.ts';
import { NoPdfData, usePdfPage, useSheetDocument } from './documents.ts';
import { MarkedPage } from './marked-page.tsx';
import { usePageMarks } from './use-marks.ts';
import { displaySize, type Size } from './zoom.ts';

type Sheet = Row<'drawing_sheets'>;

const AREA = '.sheet-area';
const UNKNOWN_SIZE: Size = { width: 800, height: 1100 };

interface PageProps {
  scale: number;
  sheet: Sheet;
  index: number;
  pdf?: PDFDocumentProxy;
  number: number;
  error?: string;
}

/** A page is rendered only while it is near the view, so memory use does not grow with the number of pages. */
function ContinuousPage({ sheet, index, pdf, number, error: documentError, scale }: PageProps) {
  const box = useRef<HTMLDivElement>(null);
  const isNear = useNear(box, { margin: 300, within: AREA });
  const { page, error: pageError } = usePdfPage(isNear ? pdf : undefined, number);
  const { markups, pins } = usePageMarks(pdf && sheet.id, number);
  const [renderError, setRenderError] = useState<Error>();
  // Until it is loaded, a page is assumed to be as large as the first.
  const [points, setPoints] = useState(sheet.width_pt && sheet.height_pt ? { width: sheet.width_pt, height: sheet.height_pt } : undefined);
  useLayoutEffect(() => page && setPoints(page.getViewport({ scale: 1 })), [page]);

  const failure = pageError ?? renderError;
  const error = documentError ?? (failure && (failure.message || 'Render failed'));
  return (
    <div ref={box} className="sheet-page" style={points ? displaySize(points, scale) : UNKNOWN_SIZE}>
      {page && !error ? (
        <MarkedPage page={page} zoom={scale} markups={markups} pins={pins} onSettled={setRenderError} />
      ) : (
        <div className="sheet-cover quiet">
          {error ? <TriangleAlert /> : !pdf && <span className="spinner" />}
          {error ?? (pdf ? `Sheet ${index}` : 'Loading sheet…')}
        </div>
      )}
    </div>
  );
}

/** Unlike `scrollIntoView`, does not scroll the elements around the area. */
function scrollToTop(element: Element): void {
  const area = element.closest(AREA)!;
  area.scrollTop += element.getBoundingClientRect().top - area.getBoundingClientRect().top;
}

interface ItemProps {
  scale: number;
  sheet: Sheet;
  /** Counted from 1. */
  index: number;
  total: number;
  isActive: boolean;
  /** The page to begin at, when it is not the first. */
  firstPage?: number;
  onClick(): void;
}

/** Every page of the sheet, since an upload is one sheet however many pages it has. */
function ContinuousSheetItem({ total, isActive, firstPage, onClick, ...rest }: ItemProps) {
  const { sheet, index } = rest;
  const box = useRef<HTMLElement>(null);
  const isWanted = useNear(box, { margin: 1500, within: AREA, once: true });
  const { pdf, error } = useSheetDocument(isWanted ? sheet.id : undefined);
  // The page elements exist only after the document has loaded.
  useLayoutEffect(() => {
    const start = pdf && firstPage && box.current!.querySelectorAll('.sheet-page')[firstPage - 1];
    if (start) scrollToTop(start);
  }, [pdf, firstPage]);
  const errorText = error && (error instanceof NoPdfData ? 'No PDF data' : error.message || 'Failed to load sheet');
  return (
    <section ref={box} className="continuous-sheet" data-sheet-id={sheet.id} aria-current={isActive}>
      <button type="button" title="Click to edit markups on this sheet" onClick={onClick}>
        <b className="cut">{[sheet.sheet_number || `Sheet ${index}`, sheet.sheet_title].filter(Boolean).join(' — ')}</b>
        {index} / {total}
      </button>
      {Array.from({ length: pdf?.numPages ?? 1 }, (_, pageIndex) => (
        <ContinuousPage key={pageIndex} {...rest} pdf={pdf} number={pageIndex + 1} error={errorText} />
      ))}
    </section>
  );
}

/** The position of the box at the middle of the area, or nearest to it; of two equally near, the first. */
function boxAtMiddle(column: HTMLElement, area: Element): number {
  const { top, height } = area.getBoundingClientRect();
  const middle = top + height / 2;
  const distances = [...column.querySelectorAll('[data-sheet-id]')].map(box => {
    const rect = box.getBoundingClientRect();
    return Math.max(0, rect.top - middle, middle - rect.bottom);
  });
  return distances.indexOf(Math.min(...distances));
}

/** The page of the active sheet that is being read, counted from 1: of several small ones in view, the topmost. */
export function pageInView(area: Element): number {
  const pages = [...area.querySelectorAll('[aria-current=true] .sheet-page')].map(page => page.getBoundingClientRect());
  const { top, height } = area.getBoundingClientRect();
  const line = top + Math.min(height, ...pages.map(page => page.height)) / 2;
  return pages.findLastIndex(page => page.top <= line) + 1;
}

interface ViewProps {
  sheets: Sheet[];
  scale: number;
  activeSheetId: string;
  activePage: number;
  onSelectSheet(sheet: Sheet): void;
}

/** All sheets one below the other, for reading only. */
export function ContinuousSheetView({ sheets, scale, activeSheetId, activePage, onSelectSheet }: ViewProps) {
  const column = useRef<HTMLDivElement>(null);
  const [current, setCurrent] = useState(0);
  const [start] = useState({ sheetId: activeSheetId, page: activePage });

  useLayoutEffect(() => {
    const element = column.current!;
    const area = element.closest(AREA)!;
    const active = element.querySelector('[aria-current=true]');
    if (active) scrollToTop(active);
    // Needs no throttling: the browser sends at most one scroll event per frame.
    const follow = () => setCurrent(boxAtMiddle(element, area));
    follow();
    area.addEventListener('scroll', follow, { passive: true });
    return () => area.removeEventListener('scroll', follow);
  }, []);

  const number = sheets[current]?.sheet_number;
  return (
    <div ref={column} className="continuous-view">
      {sheets.length === 0 && <p>No sheets in this set.</p>}
      {sheets.map((sheet, index) => (
        <ContinuousSheetItem
          key={sheet.id}
          sheet={sheet}
          index={index + 1}
          total={sheets.length}
          scale={scale}
          isActive={sheet.id === activeSheetId}
          firstPage={sheet.id === start.sheetId && start.page > 1 ? start.page : undefined}
          onClick={() => onSelectSheet(sheet)}
        />
      ))}
      {sheets.length > 1 && (
        <output className="sheet-pager">
          {current + 1} / {sheets.length}
          {number && ` · ${number}`}
        </output>
      )}
    </div>
  );
}
