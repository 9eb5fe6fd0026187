import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual';
import { type FocusEvent, type KeyboardEvent, memo, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { rateHistoryKey } from '../../../../rules/estimating/benchmarks.ts';
import type { TradeTotals } from '../../../../rules/estimating/calculation.ts';
import { isDrywallTrade } from '../../../../rules/estimating/drywall.ts';
import { familyKey } from '../../../../rules/estimating/tree.ts';
import { useDrawnRows, useDrawsEveryRow } from '../../../kit/index.ts';
import { useEditor, useEditorState } from '../store.ts';
import { scrollToScopeTop } from './actions.ts';
import { AssemblyHead } from './assembly-head.tsx';
import { useColumnWidths } from './column-widths.ts';
import { handleLineKey } from './keys.ts';
import { Line } from './line.tsx';
import { useRateHistory } from './rate-history.tsx';
import { primarySource, type WorksheetRow, worksheetRows } from './rows.ts';
import { AssemblyFoot, SubgroupHead, SubgroupSubtotal } from './sum-rows.tsx';

const USUAL_HEIGHTS: Record<WorksheetRow['kind'], number> = { head: 84, empty: 36, subgroup: 26, line: 32, subtotal: 24, foot: 38 };

const ColumnHeads = memo(({ pstLabel }: { pstLabel?: string }) => (
  <div className="column-heads line-grid">
    <span />
    <span className="left">Component</span>
    <span className="left">Unit</span>
    <span>Qty</span>
    {Object.entries({ 'Wastage %': ['Lab', 'Mat'], 'Rate $/u': ['Lab', 'Mat'], 'Direct Cost': ['Labour', 'Material'] }).map(
      ([over, [labour, material]]) => (
        <span key={over} className="pair">
          <span>{over}</span>
          <span>{labour}</span>
          <span>{material}</span>
        </span>
      ),
    )}
    {pstLabel !== undefined && <span>Vendor {pstLabel || 'PST'}</span>}
    <span>Total</span>
    <span title="E=Equipment · Duplicate · Delete" data-no-print>
      Actions
    </span>
  </div>
));

/** Returns the same array while the rows and their order are unchanged: a new one makes the virtualizer lay all rows out again. */
function useStableLayout(rows: WorksheetRow[]): WorksheetRow[] {
  const stable = useRef(rows);
  const isSame = stable.current.length === rows.length && rows.every((row, index) => row.key === stable.current[index].key);
  if (!isSame) stable.current = rows;
  return stable.current;
}

const scrollerOf = (element: HTMLElement | null) => element?.closest<HTMLElement>('.estimate-scroller') ?? null;

/** The rows in view, and those that must not leave the page: a field that is unmounted gets no blur, and what was typed is lost. */
function useRowsInView(rows: WorksheetRow[]) {
  const list = useRef<HTMLDivElement>(null);
  const layout = useStableLayout(rows);
  const focusedRow = useEditorState(state => state.focusedRow);
  const draggedLine = useEditorState(state => state.draggedLine);

  // The list starts below the cover sheet and the heads, which fold and wrap.
  const [scrollMargin, setScrollMargin] = useState(0);
  useLayoutEffect(() => {
    const element = list.current!;
    const scroller = scrollerOf(element)!;
    const observer = new ResizeObserver(() => {
      if (element.offsetParent)
        setScrollMargin(element.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop);
    });
    observer.observe(scroller.firstElementChild!);
    return () => observer.disconnect();
  }, []);

  const rangeExtractor = useMemo(() => {
    const kept = [focusedRow, draggedLine].map(key => (key ? layout.findIndex(row => row.key === key) : -1)).filter(index => index >= 0);
    return (range: Range) => [...new Set([...defaultRangeExtractor(range), ...kept])].sort((a, b) => a - b);
  }, [layout, focusedRow, draggedLine]);
  const estimateSize = useCallback((index: number) => USUAL_HEIGHTS[layout[index].kind], [layout]);
  const virtualizer = useVirtualizer<HTMLElement, HTMLElement>({
    count: layout.length,
    getScrollElement: () => scrollerOf(list.current),
    getItemKey: useCallback((index: number) => layout[index].key, [layout]),
    // The virtualizer scrolls to this offset when it is mounted; by default to the cover sheet.
    initialOffset: scrollToScopeTop,
    estimateSize,
    // In a hidden module every row measures 0, and all of them would fit the view.
    measureElement: (element: HTMLElement) => element.offsetHeight || USUAL_HEIGHTS.line,
    rangeExtractor,
    scrollMargin,
    overscan: 3,
  });
  // Rows that are drawn only to be printed are not measured: that would move the view.
  const measure = useDrawsEveryRow() ? undefined : virtualizer.measureElement;
  return { list, height: virtualizer.getTotalSize(), drawn: useDrawnRows(virtualizer), measure, scrollMargin };
}

/** The assemblies of the open scope with their lines. */
export function RowList({ scope }: { scope: TradeTotals }) {
  const editor = useEditor();
  const folded = useEditorState(state => state.folded);
  const pstLabel = useEditorState(({ totals }) => (totals.showPstColumn ? totals.summary.pstLabel : undefined));
  const pstRate = useEditorState(state => state.totals.summary.pstRate);
  const stats = useRateHistory(state => state.stats);
  const rows = useMemo(() => worksheetRows(scope, folded), [scope, folded]);
  const widths = useColumnWidths(scope, pstRate);
  const { list, height, drawn, measure, scrollMargin } = useRowsInView(rows);

  const isDrywall = isDrywallTrade(scope.trade);
  const first = scope.assemblies.find(({ assembly }) => !assembly.is_addon)?.assembly;

  function drawRow(row: WorksheetRow) {
    const { assembly } = row;
    switch (row.kind) {
      case 'head': {
        const { total, pstApplicable, lines } = row.totals;
        return (
          <AssemblyHead
            assembly={assembly}
            amount={total + pstApplicable * pstRate}
            isDrywall={isDrywall}
            hasQuantityBar={!assembly.is_addon && (isDrywall || familyKey(assembly) === familyKey(first!))}
            inherits={lines.length > 0 ? lines.some(line => line.component.qty_inherits) : undefined}
          />
        );
      }
      case 'empty':
        return <p className="worksheet-note in-view">No components — click "Add Component" to start.</p>;
      case 'subgroup':
        return <SubgroupHead assembly={assembly} label={row.label} />;
      case 'line':
        return (
          <Line
            component={row.component}
            assembly={assembly}
            isDrywall={isDrywall}
            pstRate={pstRate}
            hasPrimary={primarySource(assembly, first) > 0}
            earlierQuantities={row.earlierQuantities}
            history={stats?.[rateHistoryKey(scope.name, row.component.name, row.component.unit)]}
          />
        );
      case 'subtotal':
        return <SubgroupSubtotal label={row.label} lines={row.lines} pstRate={pstRate} />;
      case 'foot': {
        const { labour, material, pstApplicable } = row.totals;
        return (
          <AssemblyFoot assembly={assembly} labour={labour} material={material} pst={pstRate > 0 ? pstApplicable * pstRate : undefined} />
        );
      }
    }
  }

  // React events of a pop-over bubble here too, although it is outside any row.
  const rowKeyOf = ({ target }: FocusEvent | KeyboardEvent) => (target as HTMLElement).closest<HTMLElement>('[data-row]')?.dataset.row;

  function onKeyDown(event: KeyboardEvent) {
    const key = rowKeyOf(event);
    const row = rows.find(candidate => candidate.key === key);
    if (row?.kind === 'line' && !event.defaultPrevented && handleLineKey(editor, rows, row, event)) event.preventDefault();
  }

  function onFocus(event: FocusEvent) {
    const key = rowKeyOf(event);
    if (key && key !== editor.getState().focusedRow) editor.setState({ focusedRow: key });
  }

  return (
    <div className={`row-list ${pstLabel === undefined ? '' : 'with-pst'} ${isDrywall ? 'drywall' : ''}`} style={widths}>
      <ColumnHeads pstLabel={pstLabel} />
      <div ref={list} role="list" className="rows" style={{ height }} onKeyDown={onKeyDown} onFocus={onFocus}>
        {drawn.map(({ index, start }) => (
          <div
            key={rows[index].key}
            ref={measure}
            role="listitem"
            className={`${rows[index].kind}-row`}
            data-index={index}
            data-row={rows[index].key}
            style={{ top: start - scrollMargin }}
          >
            {drawRow(rows[index])}
          </div>
        ))}
      </div>
    </div>
  );
}
