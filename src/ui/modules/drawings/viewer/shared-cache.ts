interface Entry<Value> {
  value: Promise<Value>;
  users: number;
}

interface Lease<Value> {
  value: Promise<Value>;
  release(): void;
}

interface Handling<Value> {
  load(key: string): Promise<Value>;
  close(value: Value): unknown;
  /** Asked when the last user has released the value. */
  isBroken(value: Value): Promise<boolean>;
}

/**
 * A reference-counted cache of the last `limit` values that were loaded. An evicted value is closed as soon as its last user
 * has released it. A failed load is not kept, nor a value that broke in use.
 */
export function sharedCache<Value>(limit: number, { load, close, isBroken }: Handling<Value>) {
  const entries = new Map<string, Entry<Value>>();

  const closeIfUnused = (key: string, entry: Entry<Value>) => {
    if (entry.users === 0 && entries.get(key) !== entry) entry.value.then(close, () => {});
  };

  function add(key: string): Entry<Value> {
    const entry = { value: load(key), users: 0 };
    entries.set(key, entry);
    entry.value.catch(() => entries.get(key) === entry && entries.delete(key));
    if (entries.size > limit) evict(...entries.entries().next().value!);
    return entry;
  }

  function evict(key: string, entry: Entry<Value>): void {
    entries.delete(key);
    closeIfUnused(key, entry);
  }

  async function evictIfBroken(key: string, entry: Entry<Value>): Promise<void> {
    const broken = await entry.value.then(isBroken, () => false);
    if (broken && entry.users === 0 && entries.get(key) === entry) evict(key, entry);
  }

  return (key: string): Lease<Value> => {
    const entry = entries.get(key) ?? add(key);
    entry.users++;
    return {
      value: entry.value,
      release() {
        entry.users--;
        closeIfUnused(key, entry);
        if (entry.users === 0 && entries.get(key) === entry) void evictIfBroken(key, entry);
      },
    };
  };
}
