import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { coValue } from '../../src/rules/changes/change-orders.ts';
import {
  inPortfolio,
  isActualCostEntry,
  isApprovedCo,
  isCountingBill,
  isLiveBill,
  isLiveClaim,
  isOpenPaper,
  isOpenRfi,
  sqlConditions,
} from '../../src/rules/values/statuses.ts';
import { normalized } from '../../src/rules/values/values.ts';

test('queries count exactly the records that the predicates count', () => {
  const statuses = [null, '', 'Draft', 'approved', ' PAID', 'void', 'Voided', 'canceled', 'cancelled', 'rejected', 'disputed', 'archived'];
  statuses.push('answered', 'completed', 'released', 'closed', 'Discharged', 'pending', 'issued', 'Void\r\n', '\u00a0draft\t', '\n');
  const kinds = [null, 'Deduction', ' ADDITION ', 'credit', 'Owner Directed', 'material', 'labor', 'subcontract'];
  const records = statuses.flatMap(status =>
    kinds.map((kind, index) => ({
      status,
      category: kind,
      type: kind,
      co_value: index % 2 ? -300 : 50.5,
      is_demo: index === 3 ? 1 : null,
    })),
  );
  const database = new Database(':memory:');
  database.exec('create table records (status text, category text, type text, co_value real, is_demo integer)');
  const insert = database.prepare('insert into records values (@status, @category, @type, @co_value, @is_demo)');
  for (const record of records) insert.run(record);
  const conditions = sqlConditions('r');
  const answers = (name: keyof typeof conditions) =>
    database.prepare(`select ${conditions[name]} from records r join (select 1 as status) other order by r.rowid`).pluck().all();

  const predicates: Partial<Record<keyof typeof conditions, (record: (typeof records)[number]) => boolean | number>> = {
    SQL_CLAIM_LIVE: isLiveClaim,
    SQL_CLAIM_DRAFT: ({ status }) => ['', 'draft'].includes(normalized(status)),
    SQL_COST_ACTUAL: isActualCostEntry,
    SQL_CO_APPROVED: isApprovedCo,
    SQL_CO_SIGNED: coValue,
    SQL_BILL_COUNTING: isCountingBill,
    SQL_BILL_LIVE: isLiveBill,
    SQL_RFI_OPEN: isOpenRfi,
    SQL_PAPER_OPEN: isOpenPaper,
    SQL_IN_PORTFOLIO: ({ status }) => inPortfolio({ status }),
    SQL_PROJECT_UNFINISHED: ({ status }) => !['completed', 'archived', 'cancelled'].includes(normalized(status)),
  };
  expect(Object.keys(predicates).sort()).toEqual(Object.keys(conditions).sort());
  for (const [name, predicate] of Object.entries(predicates)) {
    expect(answers(name as keyof typeof conditions), name).toEqual(records.map(record => Number(predicate(record))));
  }
});
