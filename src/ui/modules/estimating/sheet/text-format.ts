/** TEXT(value, format) for the usual number and date formats. Any other format is an error, and never a guess. */
import { errors, Uncomputable, utcDateOf, withoutNoise } from './values.ts';

const NUMBER_FORMAT = /^((?:"[^"]*"|[$ ])*)([#0,]*[#0])(?:\.(0*)(#*))?(%?)((?:"[^"]*"|[$ ])*)$/;
const DATE_FORMAT = /^(y+|m{1,4}|d{1,4}|[-/., ])+$/i;

function formatDate(dayNumber: number, format: string): string {
  const date = utcDateOf(dayNumber);
  return format.toLowerCase().replace(/y+|m+|d+/g, code => {
    if (code[0] === 'y') return String(date.getUTCFullYear()).slice(code.length > 2 ? 0 : 2);
    if (code.length <= 2) return String(code[0] === 'm' ? date.getUTCMonth() + 1 : date.getUTCDate()).padStart(code.length, '0');
    return date.toLocaleDateString('en-US', {
      [code[0] === 'm' ? 'month' : 'weekday']: code.length === 3 ? 'short' : 'long',
      timeZone: 'UTC',
    });
  });
}

export function formatText(number: number, format: string): string {
  if (DATE_FORMAT.test(format)) return formatDate(number, format);
  const [matched, before, whole, decimals = '', optionalDecimals = '', percent, after] = NUMBER_FORMAT.exec(format) ?? [];
  if (!matched) throw new Uncomputable(errors.value);
  const digits = withoutNoise(Math.abs(number) * (percent ? 100 : 1)).toLocaleString('en-US', {
    useGrouping: whole.includes(','),
    minimumIntegerDigits: whole.replace(/[#,]/g, '').length || 1,
    minimumFractionDigits: decimals.length,
    maximumFractionDigits: decimals.length + optionalDecimals.length,
  });
  const sign = number < 0 && /[1-9]/.test(digits) ? '-' : '';
  return `${sign}${before}${whole.includes('0') ? digits : digits.replace(/^0/, '')}${percent}${after}`.replaceAll('"', '');
}
