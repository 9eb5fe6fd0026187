import { open, read } from './operation.ts';

/** Where to get the weather for: coordinates, else a city, else the location of the IP address. */
export interface WeatherPlace {
  lat?: number | string | null;
  lng?: number | string | null;
  city?: string | null;
}

export interface WeatherReading {
  tempC: number | null;
  /** The World Meteorological Organization's code of present weather. */
  code: number | null;
  windKmh: number | null;
  /** In percent. */
  humidity: number | null;
  city: string;
  source: 'override' | 'geocoded-city' | 'ip-geolocation';
  /** Milliseconds since 1970. */
  fetchedAt: number;
  /** A cached reading, returned because no location could be found. */
  stale?: true;
}

/** `province` is a code; results in it come first. `countryCode` is a comma-separated list of lower-case codes. */
export type AddressQuery = string | { query: string; province?: string | null; countryCode?: string | null };

export interface AddressSuggestion {
  displayName: string;
  lat: number;
  lng: number;
  houseNumber: string;
  street: string;
  city: string;
  /** Its name in full. */
  province: string;
  postalCode: string;
  country: string;
  countryCode: string;
  _importance: number;
  _type: string;
  _class: string;
  _score: number;
}

/** What the service asks of others on the Internet. */
export const webServices = {
  getWeather: read<(place?: WeatherPlace) => WeatherReading>({ channel: 'weather:current' }),
  geocodeSearch: read<(query: AddressQuery) => AddressSuggestion[]>({ channel: 'geocode:search' }),
  checkCloudHealth: open<() => { ok: boolean; status?: number; error?: 'unreachable' | 'timeout' }>({
    channel: 'cloud:health-check',
  }),
};
