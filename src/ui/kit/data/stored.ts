import { useState } from 'react';

interface StoredOptions {
  /** Uses sessionStorage, which lasts only as long as the window. */
  session?: boolean;
  /** Milliseconds after which a value is forgotten. */
  maxAge?: number;
}

const storeOf = (options?: StoredOptions): Storage => (options?.session ? sessionStorage : localStorage);

/** View state and preferences in localStorage. Never throws: if storage fails, the value is not kept. */
export const stored = {
  get<Value>(key: string, fallback: Value, options?: StoredOptions): Value {
    try {
      const text = storeOf(options).getItem(key);
      if (text === null) return fallback;
      if (options?.maxAge) {
        const kept = JSON.parse(text) as { at?: number; value: Value };
        return kept.at && Date.now() - kept.at < options.maxAge ? kept.value : fallback;
      }
      try {
        return JSON.parse(text) as Value;
      } catch {
        return typeof fallback === 'string' ? (text as Value) : fallback;
      }
    } catch {
      return fallback;
    }
  },
  set(key: string, value: unknown, options?: StoredOptions): void {
    stored.trySet(key, value, options);
  },
  /** For records that exist nowhere else: false when the store refused. */
  trySet(key: string, value: unknown, options?: StoredOptions): boolean {
    try {
      if (value === undefined) storeOf(options).removeItem(key);
      else storeOf(options).setItem(key, JSON.stringify(options?.maxAge ? { at: Date.now(), value } : value));
      return true;
    } catch {
      // Storage is unavailable or full.
      return false;
    }
  },
};

/** Like `useState`, but persisted in storage. */
export function useStored<Value>(key: string, fallback: Value, options?: StoredOptions): [Value, (value: Value) => void] {
  const [value, setValue] = useState(() => stored.get(key, fallback, options));
  return [
    value,
    next => {
      setValue(next);
      stored.set(key, next, options);
    },
  ];
}
