/** The company's rate library. Searches and matches ignore the case of A to Z only, as SQLite does. */
import type { estimating } from '../../contract/estimating.ts';
import type { estimatingLibrary } from '../../contract/estimating-library.ts';
import type { Handlers } from '../../contract/operation.ts';
import { groupBy } from '../../rules/values/values.ts';
import { rows, run } from '../core/database.ts';
import { upsert } from '../core/writer.ts';

const MOST_USED_FIRST = 'order by use_count desc, name';

/** `instr` and not `like`: "%" and "_" in a search are ordinary characters. */
const containsQuery = (...columns: string[]) => `(${columns.map(column => `instr(lower(${column}), lower(@query))`).join(' or ')})`;

const names = (sql: string) => rows<{ name: string }>(sql).map(({ name }) => name);
const distinct = (column: 'category' | 'scope') =>
  names(`select distinct ${column} as name from component_library where ${column} <> '' order by 1`);

export const rateLibrary: Handlers<
  typeof estimatingLibrary,
  | 'listComponentLibrary'
  | 'listLibraryByCategory'
  | 'listLibraryCategories'
  | 'listLibraryScopes'
  | 'listLibraryCategoryTree'
  | 'deleteLibraryCategory'
  | 'incrementLibraryUseCount'
  | 'recordPriceHistory'
> = {
  listComponentLibrary: query =>
    rows(`select * from component_library where ${containsQuery('name', 'description', 'tags')} ${MOST_USED_FIRST} limit 500`, {
      query: query || '',
    }),
  listLibraryByCategory: filter =>
    rows(
      `select * from component_library
       where (@category = '' or category = @category) and (@scope = '' or scope = @scope) and ${containsQuery('name', 'description')}
       ${MOST_USED_FIRST}`,
      { category: filter?.category || '', scope: filter?.scope || '', query: filter?.q || '' },
    ),
  listLibraryCategories: () => distinct('category'),
  listLibraryScopes: () => distinct('scope'),
  listLibraryCategoryTree() {
    const rates = rows<{ category: string; scope: string | null }>(
      "select category, scope from component_library where category <> '' order by category, scope",
    );
    return [...groupBy(rates, rate => rate.category)].map(([category, members]) => ({
      category,
      count: members.length,
      scopes: [...new Set(members.flatMap(({ scope }) => scope || []))],
    }));
  },
  deleteLibraryCategory: category => ({
    deleted: run('delete from component_library where category = ? collate nocase', category).changes,
  }),
  incrementLibraryUseCount(id) {
    run("update component_library set use_count = coalesce(use_count, 0) + 1, last_used_at = datetime('now') where id = ?", id);
    return { id };
  },
  recordPriceHistory: ({ id: _id, ...price }) => upsert('component_price_history', price),
};

/** The library also has `sf` for `sqft` and `m2` for `sqm`. A row without a unit is in square feet. */
const unitOf = (row: string) =>
  `case coalesce(lower(${row}.unit), '') when '' then 'sqft' when 'sf' then 'sqft' when 'm2' then 'sqm' else lower(${row}.unit) end`;

/** The templates write inches and feet as ″ and ′, which no keyboard has. */
const typed = (name: string) => `replace(replace(lower(${name}), '″', '"'), '′', '''')`;

export const libraryMatching: Handlers<typeof estimating, 'listEstimateTradeNames' | 'matchLibraryRates'> = {
  listEstimateTradeNames: () =>
    names(
      "select name from estimate_trades where name <> '' union select trade_name from trade_templates where trade_name <> '' order by 1",
    ),
  /**
   * For each line the newest rate with a price that has its name and unit and is filed under the name of its scope. Rates without a scope
   * are filed under their category.
   */
  matchLibraryRates: estimate =>
    rows(
      `with rate as materialized (
         select max(id), ${typed("coalesce(nullif(scope, ''), category)")} as scope, ${typed('name')} as name, ${unitOf('component_library')} as unit,
           default_labour_rate, default_material_rate
         from component_library where default_labour_rate <> 0 or default_material_rate <> 0 group by 2, 3, 4
       )
       select line.id as component_id, line.name, trade.name as trade_name,
         rate.default_labour_rate as library_labour_rate, rate.default_material_rate as library_material_rate
       from estimate_components line
       join estimate_assemblies assembly on assembly.id = line.assembly_id
       join estimate_trades trade on trade.id = assembly.trade_id
       join rate on rate.scope = ${typed('trade.name')} and rate.name = ${typed('trim(line.name)')} and rate.unit = ${unitOf('line')}
       where line.estimate_id = ? order by line.id`,
      estimate,
    ),
};
