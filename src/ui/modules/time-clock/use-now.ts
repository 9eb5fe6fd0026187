import { useEffect, useReducer } from 'react';

/** The current time. Renders the component again every 30 seconds. */
export function useNow(): number {
  const [, tick] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const timer = setInterval(tick, 30_000);
    return () => clearInterval(timer);
  }, []);
  return Date.now();
}
