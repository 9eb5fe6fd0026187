import { afterEach, beforeEach } from 'vitest';
import type { Api } from '../../src/contract/index.ts';
import type { Row, TableName } from '../../src/schema/tables.ts';
import { rowById } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { startService, type TestService } from './service.ts';

export const refused = (error: string) => ({ success: false, error });

export const booksClosed = (date: string) =>
  refused(`Books are closed through ${date}. Reopen it in Accounting → Close books to change this.`);

/** For each test of the calling file, a new company with one Ontario project of 100,000. */
export function freshBooks() {
  let service: TestService;
  const books = {
    api: undefined as unknown as Api,
    window: undefined as unknown as TestService['window'],
    userData: '',
    project: 0,
    /** Writes a row of the project past every check, and answers its id. */
    add: <T extends TableName>(table: T, fields: Partial<Row<T>> = {}) => insertRow(table, { project_id: books.project, ...fields }).id,
    contractValue: () => rowById('projects', books.project)!.contract_value,
  };
  beforeEach(async () => {
    service = await startService();
    const project = insertRow('projects', { name: 'Tower', contract_value: 100_000 }).id;
    Object.assign(books, { api: service.api, window: service.window, userData: service.userData, project });
  });
  afterEach(() => service.close());
  return books;
}
