import { RefreshCw } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import type { WeatherPlace, WeatherReading } from '../../../contract/projects.ts';
import { api } from '../../api.ts';
import { outcomeOf, stored } from '../../kit/index.ts';
import { useApp } from '../../shell/index.ts';
import { condition, weatherCodeLabel, weatherDetails, weatherPlace } from './weather.ts';

const KEPT = 'hbk:weather-v1';
const FRESH_FOR = 10 * 60_000;

function keptReading(): WeatherReading | undefined {
  const kept = stored.get<(WeatherReading & { savedAt?: number }) | null>(KEPT, null);
  return kept?.savedAt && Date.now() - kept.savedAt <= FRESH_FOR ? kept : undefined;
}

/** The weather at the company's location. Renders nothing when offline. */
export function WeatherChip() {
  const { settings, loading } = useApp();
  const [reading, setReading] = useState(keptReading);
  const [asking, setAsking] = useState(false);
  const place = JSON.stringify(weatherPlace(settings));
  const askedFor = useRef<string>(undefined);
  const latest = useRef(0);

  const ask = useCallback(async () => {
    const mine = ++latest.current;
    setAsking(true);
    const outcome = outcomeOf(
      await api.getWeather(JSON.parse(place) as WeatherPlace).catch(() => ({ success: false as const, error: '' })),
    );
    if (mine !== latest.current) return;
    setAsking(false);
    setReading(outcome.ok ? outcome.value : undefined);
    if (outcome.ok) stored.set(KEPT, { ...outcome.value, savedAt: Date.now() });
  }, [place]);

  useEffect(() => {
    if (loading || askedFor.current === place) return;
    const kept = askedFor.current === undefined && keptReading();
    askedFor.current = place;
    if (kept) return;
    setReading(undefined);
    void ask();
  }, [loading, place, ask]);

  if (!reading) return asking ? <span className="weather-chip">Weather…</span> : null;
  const { icon: Icon } = weatherCodeLabel(reading.code);
  return (
    <span className="weather-chip" title={weatherDetails(reading, Date.now())}>
      <Icon aria-hidden="true" />
      {typeof reading.tempC === 'number' && <b>{Math.round(reading.tempC)}°C</b>}
      <span>
        {condition(reading)}
        {reading.city && <span className="weather-city"> · {reading.city}</span>}
      </span>
      <button type="button" className="icon-button" title="Refresh weather" aria-label="Refresh weather" aria-busy={asking} onClick={ask}>
        <RefreshCw />
      </button>
    </span>
  );
}
