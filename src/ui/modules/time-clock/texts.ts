/** Made once: `toLocaleTimeString` builds a formatter at every call, which freezes the window for the CSV of a year. */
const TIME_FORMAT = new Intl.DateTimeFormat('en-CA', { hour: '2-digit', minute: '2-digit' });

/** "02:05 p.m." */
export function clockTime(instant: unknown): string {
  const time = Date.parse(String(instant));
  return Number.isNaN(time) ? '—' : TIME_FORMAT.format(time);
}

export const coordinates = (lat: number | undefined, lon: number | undefined, separator = ','): string =>
  typeof lat === 'number' && typeof lon === 'number' ? `${lat.toFixed(5)}${separator}${lon.toFixed(5)}` : '';
