import { RefreshCw } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import type { WeatherPlace, WeatherReading } from '../../../contract/web-services.ts';
import { api } from '../../api.ts';
import { outcomeOf, stored } from '../../kit/index.ts';
import { useApp } from '../../shell/index.ts';
import { condition, weatherCodeLabel, weatherDetails, weatherPlace } from './weather.ts';

const CACHE_KEY = 'hbk:weather-v1';
const CACHE_TTL = 10 * 60_000;

function cachedReading(): WeatherReading | undefined {
  const cached = stored.get<(WeatherReading & { savedAt?: number }) | null>(CACHE_KEY, null);
  return cached?.savedAt && Date.now() - cached.savedAt <= CACHE_TTL ? cached : undefined;
}

/** The weather at the company's location. Renders nothing when offline. */
export function WeatherChip() {
  const { settings, loading } = useApp();
  const [reading, setReading] = useState(cachedReading);
  const [fetching, setFetching] = useState(false);
  const place = JSON.stringify(weatherPlace(settings));
  const fetchedFor = useRef<string>(undefined);
  const latestRequest = useRef(0);

  const refresh = useCallback(async () => {
    const request = ++latestRequest.current;
    setFetching(true);
    const outcome = outcomeOf(
      await api.getWeather(JSON.parse(place) as WeatherPlace).catch(() => ({ success: false as const, error: '' })),
    );
    if (request !== latestRequest.current) return;
    setFetching(false);
    setReading(outcome.ok ? outcome.value : undefined);
    if (outcome.ok) stored.set(CACHE_KEY, { ...outcome.value, savedAt: Date.now() });
  }, [place]);

  useEffect(() => {
    if (loading || fetchedFor.current === place) return;
    const cached = fetchedFor.current === undefined && cachedReading();
    fetchedFor.current = place;
    if (cached) return;
    setReading(undefined);
    void refresh();
  }, [loading, place, refresh]);

  if (!reading) return fetching ? <span className="weather-chip">Weather…</span> : null;
  const { icon: Icon } = weatherCodeLabel(reading.code);
  return (
    <span className="weather-chip" title={weatherDetails(reading, Date.now())}>
      <Icon aria-hidden="true" />
      {typeof reading.tempC === 'number' && <b>{Math.round(reading.tempC)}°C</b>}
      <span>
        {condition(reading)}
        {reading.city && <span className="weather-city"> · {reading.city}</span>}
      </span>
      <button
        type="button"
        className="icon-button"
        title="Refresh weather"
        aria-label="Refresh weather"
        aria-busy={fetching}
        onClick={refresh}
      >
        <RefreshCw />
      </button>
    </span>
  );
}
