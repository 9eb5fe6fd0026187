import { setTimeout as pause } from 'node:timers/promises';
import type { Handlers } from '../../contract/operation.ts';
import type { AddressQuery, AddressSuggestion, webServices } from '../../contract/web-services.ts';
import { DISPLAY_NAME, productIdentity } from '../../data/product.ts';
import { normalized, strictNum } from '../../rules/values/values.ts';
import { fetchJson, requestTo } from './services.ts';

/** As the address service writes them. */
const provinceNames: Record<string, string> = {
  AB: 'Alberta',
  BC: 'British Columbia',
  MB: 'Manitoba',
  NB: 'New Brunswick',
  NL: 'Newfoundland and Labrador',
  NS: 'Nova Scotia',
  NT: 'Northwest Territories',
  NU: 'Nunavut',
  ON: 'Ontario',
  PE: 'Prince Edward Island',
  QC: 'Québec',
  SK: 'Saskatchewan',
  YT: 'Yukon',
};

const MIN_QUERY_LENGTH = 3;
const SUGGESTIONS = 5;
const CACHE_SIZE = 100;
const REQUEST_INTERVAL_MS = 250;

/** The service requires a contact in the User-Agent header. */
const userAgent = () =>
  `HarbrookSuite/${productIdentity.appVersion} (${DISPLAY_NAME} desktop; contact ${process.env.NOMINATIM_CONTACT || productIdentity.supportEmail})`;

const cache = new Map<string, AddressSuggestion[]>();

function remember(key: string, suggestions: AddressSuggestion[]): void {
  cache.set(key, suggestions);
  const [oldest] = cache.keys();
  if (cache.size > CACHE_SIZE) cache.delete(oldest!);
}

let nextSlot: Promise<unknown> = Promise.resolve();

/** Queues requests in order, within the service's rate limit. */
function throttle(): Promise<unknown> {
  const slot = nextSlot;
  nextSlot = slot.then(() => pause(REQUEST_INTERVAL_MS));
  return slot;
}

interface Found {
  display_name?: string;
  lat?: string;
  lon?: string;
  importance?: number;
  type?: string;
  class?: string;
  address?: Record<string, string | undefined>;
}

function suggestion(found: Found, query: string, province: string | undefined): AddressSuggestion {
  const { address = {} } = found;
  const first = (...names: string[]) => names.map(name => address[name]).find(Boolean) ?? '';
  const place = {
    displayName: found.display_name ?? '',
    lat: Number(found.lat),
    lng: Number(found.lon),
    houseNumber: first('house_number'),
    street: first('road', 'pedestrian', 'path'),
    city: first('city', 'town', 'village', 'hamlet', 'county'),
    province: first('state', 'province'),
    postalCode: first('postcode'),
    country: first('country'),
    countryCode: first('country_code').toUpperCase(),
    _importance: strictNum(found.importance),
    _type: found.type ?? '',
    _class: found.class ?? '',
  };
  const [street, city, typed] = [normalized(place.street), normalized(place.city), normalized(query)];
  const likeness = street.startsWith(typed) ? 3 : street.includes(typed) ? 2 : city.includes(typed) ? 1 : 0;
  return { ...place, _score: likeness + (province && place.province === province ? 5 : 0) };
}

async function geocodeSearch(input: AddressQuery): Promise<AddressSuggestion[]> {
  const asked = typeof input === 'string' ? { query: input } : (input ?? {});
  const query = typeof asked.query === 'string' ? asked.query.trim() : '';
  if (query.length < MIN_QUERY_LENGTH) return [];
  const countries = asked.countryCode || 'ca,us';
  const key = `${countries}|${asked.province ?? ''}|${query.toLowerCase()}`;
  const before = cache.get(key);
  if (before) return before;

  await throttle();
  const province = Object.hasOwn(provinceNames, asked.province ?? '') ? provinceNames[asked.province!] : undefined;
  const wanted: Record<string, string> = province ? { street: query, state: province } : { q: query };
  const request = requestTo('streets', '/search', {
    ...wanted,
    format: 'json',
    addressdetails: 1,
    dedupe: 1,
    limit: 8,
    countrycodes: countries,
  });
  const reply = await fetchJson(request, userAgent(), status => `geocode ${status}`);
  const suggestions = (Array.isArray(reply) ? (reply as Found[]) : [])
    .map(found => suggestion(found, query, province))
    .sort((a, b) => b._score - a._score || b._importance - a._importance)
    .slice(0, SUGGESTIONS);
  remember(key, suggestions);
  return suggestions;
}

export const addressSearch: Handlers<typeof webServices, 'geocodeSearch'> = { geocodeSearch };
