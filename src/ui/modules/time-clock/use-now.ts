import { useEffect, useReducer } from 'react';

/** The present time; the component is drawn again every 30 seconds. */
export function useNow(): number {
  const [, tick] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const timer = setInterval(tick, 30_000);
    return () => clearInterval(timer);
  }, []);
  return Date.now();
}
