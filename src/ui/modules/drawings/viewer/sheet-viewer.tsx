/*
 * Shows one drawing sheet under a toolbar, either as a single page that can be marked up or inside
 * a continuous scroll of the whole list. The sheet id leads to a document from the shared cache,
 * the document and page number to a parsed page, and that page with the zoom to the box that
 * picture, marks and mouse layer fill. Page number and zoom belong to the loaded document, while
 * tool, colour and panels are kept apart and survive a change of sheet. Keys, toolbar and pager
 * share the same step, turn and zoom functions.
 */
import { ArrowLeft, ChevronLeft, ChevronRight, File, Files, Maximize, TriangleAlert, ZoomIn, ZoomOut } from 'lucide-react';
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { Id } from '../../../../contract/operation.ts';
import type { Row } from '../../../../schema/tables.ts';
import { ActionButton, EmptyState, isTyping, useKeys } from '../../../kit/index.ts';
import { ToolButton } from '../tool-button.tsx';
import { unlessTyping } from '../unless-typing.ts';
import { CommentsPanel } from './comments-panel.tsx';
import { ContinuousSheetView, pageInView } from './continuous-view.tsx';
import { usePdfPage, usePrefetchedPages, usePrefetchedSheets, useSheetDocument } from './documents.ts';
import { MarkedPage } from './marked-page.tsx';
import { MarkupLayer } from './markup-layer.tsx';
import { DEFAULT_COLOR } from './markups.ts';
import { MarkControls, MarkupTools, PageControls, type ViewerSettings } from './toolbar.tsx';
import { useMarks } from './use-marks.ts';
import { usePan, useWheelZoom } from './use-pan-and-zoom.ts';
import { clampZoom, displaySize, fitZoom } from './zoom.ts';
import './viewer.css';

type Sheet = Row<'drawing_sheets'>;

interface SheetViewerProps {
  project: Id;
  sheet: Sheet;
  /** The list that the sheet belongs to. */
  sheets: Sheet[];
  onBack(): void;
  /**
   * Only asks for another sheet; the viewer follows once the parent passes it in as `sheet`.
   */
  onNavigate(sheet: Sheet): void;
}

const ZOOM_STEP = 0.1;
/**
 * One array for every render. A fresh `[]` would count as changed pins in the effect of
 * MarksCanvas and redraw the whole canvas on each render.
 */
const NO_PINS: never[] = [];
const FIRST_SETTINGS: ViewerSettings = {
  tool: 'pointer',
  color: DEFAULT_COLOR,
  isContinuous: false,
  showsPins: true,
  showsComments: false,
};

/** Page and zoom, which start anew with each document: on page 1, at the zoom that fits it into the area. */
function useView(pdf: PDFDocumentProxy | undefined, area: RefObject<HTMLElement | null>) {
  // `fitted` is the document for which the other three values were set.
  const [view, setView] = useState({ fitted: undefined as PDFDocumentProxy | undefined, pageNumber: 1, zoom: 1, fit: 1 });
  // Compared during render, so the values of the previous document are void at once. After page 7
  // of one sheet, the next document is asked for page 1, never for page 7.
  const isFitted = view.fitted === pdf;
  const pageNumber = isFitted ? view.pageNumber : 1;
  const { page, error } = usePdfPage(pdf, pageNumber);
  // A layout effect, so that the fitted zoom is in place before the browser paints. Once it is
  // set, `isFitted` ends further runs, and turning pages keeps the zoom the user chose.
  useLayoutEffect(() => {
    if (!page || isFitted) return;
    const fit = fitZoom(page.getViewport({ scale: 1 }), { width: area.current!.offsetWidth, height: area.current!.offsetHeight });
    setView({ fitted: pdf, pageNumber: 1, zoom: fit, fit });
  }, [pdf, page, isFitted, area]);

  // Counts as one page until the document is there, which also holds `turnTo` at page 1.
  const pageCount = pdf?.numPages ?? 1;
  // The derived values must follow the spread, because `view.pageNumber` may still belong to the
  // previous document. The page is held back until it is fitted, or it would be drawn first at the
  // old zoom.
  return {
    ...view,
    page: isFitted ? page : undefined,
    pageError: error,
    pageNumber,
    pageCount,
    setZoom: (zoom: number) => setView(now => ({ ...now, zoom: clampZoom(zoom) })),
    // Callers may overshoot: with 5 pages, 6 becomes 5 and 0 becomes 1.
    turnTo: (number: number) => setView(now => ({ ...now, pageNumber: Math.min(pageCount, Math.max(1, number)) })),
  };
}

/** One sheet of a drawing set, page by page, with its markups and pins. */
export function SheetViewer({ project, sheet, sheets, onBack, onNavigate }: SheetViewerProps) {
  // Fitting, panning, wheel zoom and focus all work on this element and partly rely on it with
  // `!`, so its div must stay rendered while loading and after an error.
  const area = useRef<HTMLDivElement>(null);
  const [settings, setSettings] = useState(FIRST_SETTINGS);
  const change = (changes: Partial<ViewerSettings>) => setSettings(now => ({ ...now, ...changes }));
  const { isContinuous } = settings;

  const { pdf, error: documentError, retry } = useSheetDocument(sheet.id);
  const { page, pageError, pageNumber, pageCount, zoom, fit, setZoom, turnTo } = useView(pdf, area);
  // The page whose picture has settled. It is compared by identity, so turning the page brings the
  // loading cover back without a reset, while a change of zoom does not.
  const [drawnPage, setDrawnPage] = useState<PDFPageProxy>();
  const marks = useMarks(project, sheet.id, pageNumber);
  const error = documentError ?? pageError;
  const isLoading = !error && !isContinuous && (!page || page !== drawnPage);

  const switchView = () => {
    // Leaving the continuous view carries its page over, read while that view still fills the
    // area.
    if (isContinuous) turnTo(pageInView(area.current!));
    change({ isContinuous: !isContinuous });
  };

  // A sheet outside the list gives -1: the pager then shows 0, and the next sheet is the first of
  // the list.
  const index = sheets.findIndex(({ id }) => id === sheet.id);
  // In the continuous view, a key without a next or previous sheet is left to the browser, which scrolls.
  const step = (by: number) => () => (sheets[index + by] ? onNavigate(sheets[index + by]!) : !isContinuous);
  // Gives `false` in the continuous view, so that the up and down arrows scroll there.
  const turn = (by: number) => () => !isContinuous && turnTo(pageNumber + by);
  // `fit` was measured on page 1 and serves all pages of the document, even those of another size.
  const [zoomIn, zoomOut, zoomToFit] = [() => setZoom(zoom + ZOOM_STEP), () => setZoom(zoom - ZOOM_STEP), () => setZoom(fit)];
  const keys: Record<string, () => unknown> = {
    'Ctrl+Z': () => !isContinuous && marks.undo(),
    ...{ ArrowLeft: step(-1), PageUp: step(-1), ArrowRight: step(1), PageDown: step(1) },
    ...{ ArrowUp: turn(-1), ArrowDown: turn(1) },
    ...{ '0': zoomToFit, '+': zoomIn, '=': zoomIn, '-': zoomOut },
  };
  useKeys(unlessTyping(keys));
  useWheelZoom(area, zoom, setZoom);
  const pan = usePan(area, step(1));
  usePrefetchedSheets(sheets, index);
  usePrefetchedPages(pdf, pageNumber);
  // Lets the keyboard scroll the area without a click first. The negative tabIndex makes the div
  // focusable from code but keeps it out of the Tab order.
  useEffect(() => area.current!.focus(), []);

  // Follows the zoom at once, while MarkedPage redraws only after its delay, so the old picture
  // stretches with this box in between.
  const size = page && displaySize(page.getViewport({ scale: 1 }), zoom);
  // A sheet numbered A1 without a title reads "A1 — Untitled".
  const name = `${sheet.sheet_number} — ${sheet.sheet_title || 'Untitled'}`;
  return (
    <div className="sheet-viewer">
      <div
        className="drawing-toolbar"
        role="toolbar"
        aria-label="Sheet viewer"
        // After a click on a button, Space is meant for the sheet again.
        onClickCapture={({ detail, target }) => detail > 0 && !isTyping(target) && area.current!.focus()}
      >
        <ActionButton label="Back" icon={<ArrowLeft />} run={onBack} />
        <MarkupTools settings={settings} change={change} />
        <hr />
        <ToolButton label="Zoom in (+)" icon={ZoomIn} run={zoomIn} />
        <ToolButton label="Zoom out (-)" icon={ZoomOut} run={zoomOut} />
        <ToolButton label="Fit page (0)" icon={Maximize} run={zoomToFit} />
        <output aria-label="Zoom" data-no-print>
          {Math.round(zoom * 100)}%
        </output>
        {!isContinuous && <PageControls page={pageNumber} count={pageCount} onChange={turnTo} />}
        <hr />
        <ActionButton
          label={isContinuous ? 'Continuous' : 'Single'}
          icon={isContinuous ? <Files /> : <File />}
          hint={isContinuous ? 'Switch to single-sheet view (for markup editing)' : 'Switch to continuous scroll (browse all sheets)'}
          run={switchView}
        />
        <MarkControls marks={marks} settings={settings} change={change} />
        <b className="sheet-name cut" title={name} data-print-title>
          {name}
        </b>
      </div>

      <div className="sheet-stage">
        <div ref={area} className="sheet-area" tabIndex={-1} {...pan}>
          {isContinuous && (
            <ContinuousSheetView
              sheets={sheets}
              scale={zoom}
              activeSheetId={sheet.id}
              activePage={pageNumber}
              onSelectSheet={selected => {
                // Picking the sheet that is already active opens it at the page in view; any other
                // sheet brings a new document and starts on page 1.
                switchView();
                onNavigate(selected);
              }}
            />
          )}
          {!isContinuous && size && (
            <div key={`${sheet.id} ${pageNumber}`} className="sheet-page" style={size}>
              <MarkedPage
                fast
                page={page}
                zoom={zoom}
                onSettled={() => setDrawnPage(page)}
                markups={marks.markups}
                pins={settings.showsPins ? marks.pins : NO_PINS}
                selectedId={marks.selectedId}
              />
              <MarkupLayer
                marks={marks}
                tool={settings.tool}
                color={settings.color}
                origin={{ project_id: project, location: pageCount > 1 ? `${sheet.sheet_number}, page ${pageNumber}` : sheet.sheet_number }}
                onComment={() => change({ showsComments: true })}
              />
            </div>
          )}
        </div>
        {isLoading && (
          <div className="sheet-cover" role="status">
            <span className="spinner" />
            <b>Loading sheet…</b>
            <small>Ctrl+scroll or trackpad pinch to zoom</small>
          </div>
        )}
        {error && (
          <div className="sheet-cover" role="alert">
            <EmptyState
              icon={<TriangleAlert />}
              title={error.message || 'Failed to load PDF.'}
              action={<ActionButton label="Retry" run={retry} />}
            />
          </div>
        )}
        {!isContinuous && sheets.length > 1 && (
          <div className="sheet-pager" data-no-print>
            <ToolButton label="Previous sheet" hint="Previous sheet (← / PageUp)" icon={ChevronLeft} disabled={index <= 0} run={step(-1)} />
            {index + 1} / {sheets.length}
            <ToolButton
              label="Next sheet"
              hint="Next sheet (→ / PageDown)"
              icon={ChevronRight}
              disabled={!sheets[index + 1]}
              run={step(1)}
            />
          </div>
        )}
        {!isLoading && !error && (
          <small className="sheet-hint" data-no-print>
            Ctrl+scroll · pinch to zoom · 0 to fit
          </small>
        )}
      </div>
      {settings.showsComments && (
        <CommentsPanel markups={marks.markups} onDelete={marks.removeMarkup} onClose={() => change({ showsComments: false })} />
      )}
    </div>
  );
}
