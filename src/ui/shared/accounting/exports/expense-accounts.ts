import type { Bill } from './records.ts';

/** By a bill's category, written exactly so. */
const ACCOUNTS = new Map<Bill['category'], { quickBooks: string; xero: string }>([
  ['Labour', { quickBooks: 'Labour Expense', xero: '477' }],
  ['Material', { quickBooks: 'Material Expense', xero: '310' }],
  ['Equipment', { quickBooks: 'Equipment Rental', xero: '447' }],
  ['Subcontract', { quickBooks: 'Subcontract Expense', xero: '320' }],
  ['Overhead', { quickBooks: 'General & Administrative', xero: '500' }],
]);

export const expenseAccountFor = (bill: Bill) => ACCOUNTS.get(bill.category) ?? { quickBooks: 'Cost of Goods Sold', xero: '310' };
