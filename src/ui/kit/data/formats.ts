import { formatCurrency } from '../../../rules/values/money.ts';
import { isNothing } from '../../../rules/values/values.ts';
import { appContext } from './app-context.ts';

/** The company's currency, for the label of a field. */
export const currencyCode = (): string => appContext().settings['currency'] || 'CAD';

/** An amount in the company's currency, written as its locale does. */
export function companyMoney(value: unknown): string {
  const { settings } = appContext();
  return formatCurrency(value, {
    currency: settings['currency'] || undefined,
    locale: settings['date_locale'] || settings['locale'] || undefined,
  });
}

type Format = (value: never) => string;

/** Wraps a formatter so that empty values show as a dash. */
export const orDash =
  (format: Format) =>
  (value: unknown): string =>
    isNothing(value) ? '—' : format(value as never);

/** Wraps a formatter so that empty and zero values show as a dash. */
export const unlessZero =
  (format: Format) =>
  (value: unknown): string =>
    Number(value) ? format(value as never) : '—';

/** Wraps a formatter so that empty, zero and negative values show as a dash. */
export const aboveZero =
  (format: Format) =>
  (value: unknown): string =>
    Number(value) > 0 ? format(value as never) : '—';
