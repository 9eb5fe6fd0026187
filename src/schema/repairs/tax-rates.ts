import type Database from 'better-sqlite3';

/** Brings stored sales-tax rates and province codes up to date. */
export function refreshTaxRates(database: Database.Database): void {
  const change = (sql: string) => database.prepare(sql).run().changes;

  if (change(`update tax_configs set hst_rate = 0.14 where province = 'NS' and abs(hst_rate - 0.15) < 0.001`)) {
    console.info('[ref-data] NS HST 0.15 → 0.14 (per 2025-04-01 reduction)');
  }
  // If both codes exist, keep the rates of the correct one.
  const renamed = change(`update or ignore tax_configs set province = 'PE' where province = 'PEI'`);
  const dropped = change(`delete from tax_configs where province = 'PEI'`);
  if (renamed || dropped) console.info('[ref-data] tax_configs PEI → PE');
  for (const table of ['projects', 'estimates', 'project_templates']) {
    const changes = change(`update ${table} set province = 'PE' where province = 'PEI'`);
    if (changes) console.info(`[ref-data] ${table}: ${changes} row(s) PEI → PE`);
  }
  change(`insert or ignore into tax_configs (province, gst_rate) values ('NT', 0.05), ('NU', 0.05), ('YT', 0.05)`);
}
