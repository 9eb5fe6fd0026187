/** "02:05 p.m." */
export const clockTime = (instant: unknown): string =>
  instant ? new Date(String(instant)).toLocaleTimeString('en-CA', { hour: '2-digit', minute: '2-digit' }) : '—';

export const coordinates = (lat: number | undefined, lon: number | undefined, separator = ','): string =>
  typeof lat === 'number' && typeof lon === 'number' ? `${lat.toFixed(5)}${separator}${lon.toFixed(5)}` : '';
