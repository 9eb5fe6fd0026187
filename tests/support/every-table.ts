import type Database from 'better-sqlite3';
import type { Column } from '../../src/schema/columns.ts';
import { type TableName, tables } from '../../src/schema/tables.ts';

/** Fills every table with plausible rows, so that each screen has something to show. The company of `sample/` is made by hand instead. */

const FIRMS = ['Northwind Glazing', 'Acme Builders', 'Birchmount Steel', 'Lakeshore Electric', 'Maple Mechanical', 'Harbour Roofing'];
const PEOPLE = ['Dana Okafor', 'Luc Tremblay', 'Priya Singh', 'Tom Becker', 'Mei Chen', 'Ana Silva'];
const TRADES = ['Cladding', 'Drywall', 'Roofing', 'Concrete', 'Electrical', 'Mechanical'];
const JOBS = ['Maple Grove School Addition', 'Lakeshore Condominium', 'Harbour Office Fit-out', 'King Street Lofts', 'Erin Mills Clinic'];
const WORK = [
  'Install panels on the north elevation, levels 2 to 4',
  'Replace damaged membrane at the parapet',
  'Coordinate sleeve locations with the structural drawings',
  'Deliver curtain wall units to the east laydown area',
  'Seal penetrations in the fire-rated wall at stair B',
];
const CITIES = ['Toronto', 'Hamilton', 'Ottawa', 'London', 'Kingston'];

const DAY = 86_400_000;
/** Dates lie around today: some past, some to come. */
const date = (row: number, seed: number) => new Date(Date.now() + (((row * 17 + seed * 5) % 90) - 45) * DAY).toISOString().slice(0, 10);
const pick = <T>(list: readonly T[], row: number, seed = 0): T => list[(row + seed) % list.length]!;

type Make = (row: number, seed: number) => string | number | null;

/** Value generators by column name; the first match wins. */
const MAKERS: [name: RegExp, make: Make][] = [
  [
    /_json$|^(items|sections|entries|data|tags|attachments|checklist_items|variables|content|html|template_id|parent.*_id|reverses_id)$/,
    () => null,
  ],
  [/path|thumb|signature|logo|token|deleted_at|superseded|client_id$|drawing_ref/, () => null],
  [/email/, row => `${pick(PEOPLE, row).split(' ')[0]!.toLowerCase()}@example.com`],
  [/phone|mobile|fax/, row => `416-555-01${10 + (row % 89)}`],
  [/^province$/, () => 'ON'],
  [/city/, row => pick(CITIES, row)],
  [/postal/, () => 'M5V 2T6'],
  [/address|location/, row => `${100 + row * 7} Front Street, ${pick(CITIES, row)}`],
  [/currency/, () => 'CAD'],
  [/colour|color/, row => pick(['#3b82f6', '#10b981', '#f59e0b', '#8b5cf6'], row)],
  [/^(scope|trade|trades|trade_type|trade_name|category|division_name)$/, row => pick(TRADES, row)],
  [/project_name/, row => pick(JOBS, row)],
  [
    /company|vendor_name|supplier|client|contractor|sub_company|firm|carrier|provider|lender|surety|bidder|owner_name/,
    row => pick(FIRMS, row),
  ],
  [/first_name/, row => pick(PEOPLE, row).split(' ')[0]!],
  [/last_name/, row => pick(PEOPLE, row).split(' ')[1]!],
  [/contact|_by$|_to$|worker|inspector|author|chair|host|visitor_name|claimant|supervisor|operator|responsible/, row => pick(PEOPLE, row)],
  [/_at$|timestamp/, (row, seed) => `${date(row, seed)} 14:30:00`],
  [/date|expiry|deadline|period|_start$|_end$|required_on|finish|ending/, date],
  [/^check_(in|out)$/, (row, seed) => `${date(row, seed)}T08:15`],
  [/^time$|start_time/, () => '08:15'],
  [/number|_no$|code|tag|reference|ref$/, (row, seed) => `${String.fromCharCode(65 + (seed % 26))}-${String(row + 1).padStart(3, '0')}`],
  [/title|subject|name|label|topic|item$/, row => pick(WORK, row).split(',')[0]!],
  [/description|notes|comment|reason|question|response|body|work_performed|action|mitigation|agenda|minutes|cause/, row => pick(WORK, row)],
];

export function sampleOf(name: string, column: Column<unknown>, row: number, seed: number): string | number | null {
  const { type, preset } = column;
  if (type === 'INTEGER' && /_id$|^id$/.test(name)) return 1 + (row % 3);
  if (type !== 'TEXT') {
    if (/_pct|percent|progress|probability/.test(name)) return 10 + ((row * 23) % 80);
    if (/rate$/.test(name)) return typeof preset === 'number' ? preset : 45;
    if (/^(is|has)_|_flag$|deleted|dismissed/.test(name)) return 0;
    if (type === 'INTEGER') return 1 + ((row * 7 + seed) % 12);
    return /amount|value|cost|total|budget|price|paid|billed|balance|limit|premium|fee|inflow|outflow/.test(name)
      ? 1250.5 * (1 + ((row * 13 + seed) % 40))
      : 2 + ((row * 3 + seed) % 16);
  }
  if (typeof preset === 'string') return preset;
  if (name === 'status') return pick(['Open', 'Pending', 'Approved', 'Closed'], row, seed);
  const maker = MAKERS.find(([pattern]) => pattern.test(name));
  return maker ? maker[1](row, seed) : null;
}

/** Account, log and internal tables are not filled. */
export const LEFT =
  /^(users|roles|user_|custom_roles|admin_audit|audit_log|estimate_audit|app_settings|schema_migrations|tax_configs|trade_templates|template_|project_templates|rate_library|estimate|component_|assembl|drawing|takeoff|api_keys|webhook|auth)/;

const NAMED: Partial<Record<TableName, string[]>> = { projects: JOBS, vendors: FIRMS };

interface Filling {
  /** Rows per table. */
  rows?: number;
  /** The project that most rows belong to. */
  project?: number;
}

/** Tables that hold rows already are left alone. */
export function fillEveryTable(database: Database.Database, { rows = 9, project = 1 }: Filling = {}): void {
  const ownerOf = (row: number) => (row % 4 === 3 ? 2 : project);
  const filled = new Set<TableName>();
  database.pragma('foreign_keys = OFF');
  database.transaction(() => {
    for (const [seed, name] of (Object.keys(tables) as TableName[]).entries()) {
      if (LEFT.test(name) || database.prepare(`select 1 from ${name}`).get()) continue;
      filled.add(name);
      const columns = Object.entries<Column<unknown>>(tables[name].columns).filter(([key, column]) => key !== 'id' || !column.isKey);
      const names = columns.map(([key]) => key);
      const insert = database.prepare(`insert or ignore into ${name} (${names}) values (${names.map(() => '?')})`);
      const count = name === 'projects' ? JOBS.length : rows;
      for (let row = 0; row < count; row++) {
        const values = columns.map(([key, column]) => (key === 'project_id' ? ownerOf(row) : sampleOf(key, column, row, seed)));
        if (NAMED[name]) values[names.indexOf('name')] = pick(NAMED[name], row);
        insert.run(...values);
      }
    }
    if (filled.has('projects')) database.prepare("update projects set status = 'active', is_demo = 0, health = 'on-track'").run();
  })();
  database.pragma('foreign_keys = ON');
}
