import { formatCurrency as currency } from '../../../rules/values/money.ts';
import { isNothing } from '../../../rules/values/values.ts';
import { appContext } from './app-context.ts';

/** An amount in the company's currency, written as its locale does. */
export function formatCurrency(value: unknown, compact = false): string {
  const { settings } = appContext();
  return currency(value, {
    currency: settings['currency'] || undefined,
    locale: settings['date_locale'] || settings['locale'] || undefined,
    compact,
  });
}

type Format = (value: never) => string;

/** The same format with a dash for nothing. */
export const orDash =
  (format: Format) =>
  (value: unknown): string =>
    isNothing(value) ? '—' : format(value as never);

/** The same format with a dash for nothing, zero and less. */
export const aboveZero =
  (format: Format) =>
  (value: unknown): string =>
    Number(value) > 0 ? format(value as never) : '—';
