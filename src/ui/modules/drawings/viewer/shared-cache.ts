interface Entry<Value> {
  value: Promise<Value>;
  users: number;
}

export interface Lease<Value> {
  value: Promise<Value>;
  release(): void;
}

/**
 * A reference-counted cache of the last `limit` values that were loaded. An evicted value is closed as soon as its last user
 * has released it. A failed load is not kept.
 */
export function sharedCache<Value>(limit: number, load: (key: string) => Promise<Value>, close: (value: Value) => unknown) {
  const entries = new Map<string, Entry<Value>>();

  const closeIfUnused = (key: string, entry: Entry<Value>) => {
    if (entry.users === 0 && entries.get(key) !== entry) entry.value.then(close, () => {});
  };

  function add(key: string): Entry<Value> {
    const entry = { value: load(key), users: 0 };
    entries.set(key, entry);
    entry.value.catch(() => entries.get(key) === entry && entries.delete(key));
    if (entries.size > limit) {
      const [oldestKey, oldest] = entries.entries().next().value!;
      entries.delete(oldestKey);
      closeIfUnused(oldestKey, oldest);
    }
    return entry;
  }

  return (key: string): Lease<Value> => {
    const entry = entries.get(key) ?? add(key);
    entry.users++;
    return {
      value: entry.value,
      release() {
        entry.users--;
        closeIfUnused(key, entry);
      },
    };
  };
}
