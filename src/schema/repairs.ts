import type Database from 'better-sqlite3';
import { libraryScopes } from '../data/estimating/library-scopes.ts';
import { markSampleBids, oneComparisonPerBid, tendersToBids } from './repairs/bids.ts';
import { fillCalculationModes } from './repairs/calculation-modes.ts';
import { approveDirectCosts } from './repairs/costs.ts';
import {
  correctStudName,
  flattenWalls,
  flattenWallTemplates,
  joinAssemblyFamilies,
  numberFirstRevisions,
  studsFollowTheWall,
  untickOtherTrades,
} from './repairs/estimates.ts';
import { sortLibrary } from './repairs/library-scopes.ts';
import { linkDrawEntries } from './repairs/loan-draws.ts';
import { keepLogoItself } from './repairs/logo.ts';
import { rescalePercentages } from './repairs/percentages.ts';
import { dropProposalCopies } from './repairs/proposals.ts';
import { addBuiltInRoles } from './repairs/roles.ts';
import { refreshTaxRates } from './repairs/tax-rates.ts';

type Work = string | ((database: Database.Database) => void);
interface Repair {
  work?: Work;
  /** Prefix of the log message on failure. */
  failureMessage: string;
  /** Runs until it has succeeded once, and is remembered in `schema_migrations` under this name. */
  id?: string;
  /** Likewise, but remembered as this bit of the database's `user_version`. */
  flag?: number;
}

/** A repair that runs at every start. */
const always = (failureMessage: string, work: Work): Repair => ({ failureMessage: `[migrate] ${failureMessage}`, work });
/** An id without work marks a schema change that the table declarations already include. */
const once = (id: string, work?: Work): Repair => ({ failureMessage: `Migration "${id}" failed:`, work, id });

const firstSorted = ['Cladding', 'Concrete'];
const sortedLater = Object.keys(libraryScopes).filter(category => !firstSorted.includes(category));

/** In execution order. Never change a released id or what it does. */
const repairs: Repair[] = [
  always('tender projects → bids skipped:', tendersToBids),
  always('sample bids not marked:', markSampleBids),
  always('cost_entries status backfill failed', approveDirectCosts('status is null')),
  // Older versions stored every cost as pending. Today pending is the user's choice, so this must run only once.
  { ...always('cost_entries status backfill failed', approveDirectCosts(`lower(status) in ('pending', 'draft')`)), flag: 4 },
  once('2026-12-03-trade-drywall-autodetect', untickOtherTrades),
  once('2026-05-25-audit-batch-gsxd'),
  always('first revisions not numbered:', numberFirstRevisions),
  { ...always('calculation modes not filled:', fillCalculationModes), flag: 1 },
  always('assembly families not joined:', joinAssemblyFamilies),
  once('2026-05-28-multi-user-foundation', addBuiltInRoles),
  { ...always('stud spacing not reset:', studsFollowTheWall), flag: 2 },
  always('stud name not corrected:', correctStudName),
  always('wall templates not flattened:', flattenWallTemplates),
  always('walls not flattened:', flattenWalls),
  always('logo still a path:', keepLogoItself),
  // Uploads for the handover package were once stored with the status of a drawing, which no screen can change.
  always(
    'handover documents not completed:',
    `update documents set status = 'Complete' where status = 'For Construction'
     and type in ('As-Built', 'Manual', 'Inspection Report', 'Test Report', 'Subcontractor', 'Training')`,
  ),
  // A claim set back from paid once kept its paid date, which hid it from the overdue claims.
  always(
    'paid dates of unpaid claims not removed:',
    `update progress_claims set paid_date = null where paid_date <> '' and lower(status) in ('draft', 'submitted', 'disputed')`,
  ),
  always('loan draws not linked to their journal entries:', linkDrawEntries),
  once('legacy-addcol-batch-0'),
  once('2026-05-08-audit-chain-hash'),
  once('2026-05-08-estimating-wastage-and-optional'),
  once('2026-05-08-cladding-concrete-scopes', database => sortLibrary(database, firstSorted)),
  once('2026-05-08-all-category-scopes-v2', database => sortLibrary(database, sortedLater)),
  once('2026-05-11-drawings-schema'),
  once('2026-05-12-dedup-proposals', dropProposalCopies),
  once('2026-05-11-casl-contacts'),
  once('2026-05-12-tier1-daily-reports-fields'),
  once('2026-05-12-tier2-lien-waivers'),
  once('2026-05-13-tier3-equipment'),
  once('2026-05-13-phase-a-quick-wins'),
  once('2026-12-09-repair-late-tables'),
  once('2026-05-12-tier1-takeoff-tables'),
  once('2026-05-19-cross-module-wiring'),
  once('2026-05-20-bid-per-bid-scope'),
  once('2026-05-20-bid-auto-pipeline'),
  once('2026-05-20-reference-data-refresh', refreshTaxRates),
  always('[bid-unique-fix]', oneComparisonPerBid),
  once('2026-05-20-bid-unique-fix-non-partial'),
  once('2026-05-20-pct-scale-fix', rescalePercentages),
  once('2026-06-05-certified-payroll-persistence'),
  once('2026-12-04-contract-clauses'),
];

/** A failed repair is rolled back, logged and retried at the next start. It does not block startup. */
export function repairData(database: Database.Database): void {
  try {
    database
      .transaction(() => {
        for (const repair of repairs) attempt(database, repair);
      })
      .immediate();
  } catch (error) {
    console.error(`[migrate] data repairs skipped: ${(error as Error).message}`);
  }
}

function attempt(database: Database.Database, { work, failureMessage, id, flag = 0 }: Repair): void {
  const flags = database.pragma('user_version', { simple: true }) as number;
  if (flags & flag || (id && database.prepare('select 1 from schema_migrations where id = ?').get(id))) return;
  try {
    database.transaction(() => {
      if (typeof work === 'string') database.exec(work);
      else work?.(database);
      if (id) database.prepare('insert into schema_migrations (id) values (?)').run(id);
      if (flag) database.pragma(`user_version = ${flags | flag}`);
    })();
  } catch (error) {
    console.error(`${failureMessage} ${(error as Error).message}`);
  }
}
