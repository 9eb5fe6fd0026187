/*
 * Multiplies percentages that lie strictly between 0 and 1 by 100, first in the text values of the
 * settings and then in the numeric columns of estimates and change orders. A 0.12 that became 12
 * is outside that range, so a second run leaves it alone.
 */
import type Database from 'better-sqlite3';

/** Percentages once stored as fractions (0.12) become whole numbers (12). A bond of less than 1 % is real and stays. */
export function rescalePercentages(database: Database.Database): void {
  const settings = database.prepare(`select key, value from app_settings where key in ('overhead_pct', 'profit_pct')`).all();
  for (const { key, value } of settings as { key: string; value: string | null }[]) {
    const fraction = Number.parseFloat(value ?? '');
    // Empty, null or non-numeric text parses to NaN, which fails both comparisons and is skipped
    // as well.
    if (!(fraction > 0 && fraction < 1)) continue;
    // Rounding to two decimals removes floating-point noise: 0.07 * 100 would give
    // 7.000000000000001, while this gives 7.
    const percent = Math.round(fraction * 10_000) / 100;
    database.prepare('update app_settings set value = ? where key = ?').run(String(percent), key);
    console.info(`[pct-scale-fix] app_settings.${key}: ${fraction} → ${percent}`);
  }
  const columns = {
    estimates: ['overhead_pct', 'profit_pct', 'contingency_pct', 'sub_profit_pct', 'labour_burden_pct'],
    change_orders: ['overhead_pct', 'profit_pct'],
  };
  for (const [table, names] of Object.entries(columns)) {
    for (const name of names) database.exec(`update ${table} set ${name} = ${name} * 100 where ${name} > 0 and ${name} < 1`);
  }
}
