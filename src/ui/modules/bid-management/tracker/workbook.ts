import type { Bid } from '../../../../contract/bids.ts';
import { type BidBucket, bidGapPercent, bidWinLossReport } from '../../../../rules/bids/bids.ts';
import { num } from '../../../../rules/values/values.ts';
import {
  listSheet,
  MONEY_FORMAT,
  type WorkbookColumn,
  type WorkbookRow,
  type Worksheet,
  workbookBytes,
} from '../../../kit/import-export/workbook.ts';

type Column = WorkbookColumn<Partial<Bid>>;

const textColumn = (key: keyof Bid, label: string, width: number): Column => ({ label, width, value: bid => String(bid[key] ?? '') });
const numberColumn = (key: keyof Bid, label: string, width: number): Column => ({ label, width, value: bid => num(bid[key], null) });
const moneyColumn = (key: keyof Bid, label: string): Column => ({ ...numberColumn(key, label, 15), format: MONEY_FORMAT });

const BID_COLUMNS: Column[] = [
  textColumn('project_name', 'Project', 40),
  textColumn('client', 'Client / GC', 24),
  textColumn('location', 'Location', 22),
  textColumn('project_type', 'Trade', 20),
  textColumn('tender_type', 'Tender Type', 24),
  textColumn('bid_due_date', 'Due Date', 12),
  textColumn('status', 'Status', 11),
  moneyColumn('estimated_value', 'Est. Value'),
  moneyColumn('bid_amount', 'Submitted Bid'),
  textColumn('bid_security', 'Bid Security', 18),
  numberColumn('addenda_count', 'Addenda', 9),
  textColumn('winning_bidder', 'Winning Bidder', 22),
  moneyColumn('winning_amount', 'Winning Price'),
  { label: 'Gap vs Winner %', width: 14, value: bidGapPercent },
  textColumn('loss_reason', 'Loss Reason', 20),
  textColumn('notes', 'Notes', 40),
];

const HEAD_STYLE = { bold: true, colour: 'FFFFFF', fill: '1E3A5F' };

/** Makes the filled rows, which are the heads, higher and centres their text. */
const raiseHeads: Worksheet['finish'] = sheet =>
  sheet.eachRow(row => {
    if (!row.getCell(1).fill) return;
    row.height = 20;
    row.eachCell(cell => {
      cell.alignment = { vertical: 'middle' };
    });
  });

const percent = (value: number | null) => ({ value: value === null ? null : value / 100, format: '0%' });
const money = (value: number) => ({ value, format: MONEY_FORMAT });

/** A title, the heads, the rows and an empty line; nothing without rows. */
const section = (title: string, heads: string[], rows: WorkbookRow[]): WorkbookRow[] =>
  rows.length === 0 ? [] : [[{ value: title, bold: true, size: 12 }], heads.map(value => ({ value, ...HEAD_STYLE })), ...rows, []];

const groupSection = (title: string, groups: BidBucket[]) =>
  section(
    title,
    [title.replace(/^By /, ''), 'Bids', 'Won', 'Lost', 'Win rate', 'Value bid', 'Value won', 'Gap vs winner %'],
    groups.map(group => [
      group.key,
      group.bids,
      group.won,
      group.lost,
      percent(group.winRate),
      money(group.bidValue),
      money(group.wonValue),
      group.avgGap,
    ]),
  );

function summarySheet(bids: readonly Partial<Bid>[]): Worksheet {
  const report = bidWinLossReport(bids);
  return {
    name: 'Summary',
    widths: [30, 10, 10, 10, 11, 16, 16, 16],
    finish: raiseHeads,
    rows: [
      ...groupSection('Totals', [report.totals]),
      ...groupSection('By Trade', report.byTrade),
      ...groupSection('By Client', report.byClient),
      ...groupSection('By Month', report.byMonth),
      ...section(
        'Loss Reasons',
        ['Reason', 'Lost', 'Share'],
        report.lossReasons.map(({ reason, count, pct }) => [reason, count, percent(pct)]),
      ),
    ],
  };
}

export const generateBidTrackerExcel = (bids: readonly Partial<Bid>[]) =>
  workbookBytes([
    {
      ...listSheet('Bids', BID_COLUMNS, bids, { headStyle: HEAD_STYLE }),
      finish(sheet) {
        raiseHeads(sheet);
        sheet.autoFilter = { from: { row: 1, column: 1 }, to: { row: 1, column: BID_COLUMNS.length } };
      },
    },
    summarySheet(bids),
  ]);
