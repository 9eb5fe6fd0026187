export const coordinates = (lat: number | undefined, lon: number | undefined, separator = ','): string =>
  typeof lat === 'number' && typeof lon === 'number' ? `${lat.toFixed(5)}${separator}${lon.toFixed(5)}` : '';
