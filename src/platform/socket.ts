/**
 * A page's line to the program: one socket that carries calls, answers and notices. A call travels as
 * [number, "method", [arguments]], its answer as [number, answer] or [number, null, "refusal"], a notice as [0, "name", payload].
 */
export interface PageSocket {
  call<T>(method: string, ...given: unknown[]): Promise<T>;
  /** Calls `take` with every notice of this name; the answered function ends just this. */
  on(notice: string, take: (payload: never) => void): () => void;
  /** Ends whatever listens to these notices. */
  off(...notices: string[]): void;
}

type Taker = (payload: unknown) => void;
interface Waiting {
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

const CONNECT_AGAIN = 500;

function toBase64(bytes: Uint8Array): string {
  let text = '';
  for (let start = 0; start < bytes.length; start += 32_768) text += String.fromCharCode(...bytes.subarray(start, start + 32_768));
  return btoa(text);
}

const withBytes = (_key: string, value: unknown) => {
  if (value instanceof ArrayBuffer) return { $bytes: toBase64(new Uint8Array(value)) };
  return value instanceof Uint8Array ? { $bytes: toBase64(value) } : value;
};

/** Connects when it is first used, and again for as long as somebody listens. `tell` hears whether it is there. */
export function openSocket(tell: (open: boolean) => void = () => {}): PageSocket {
  const waiting = new Map<number, Waiting>();
  const takers = new Map<string, Set<Taker>>();
  let lastCall = 0;
  let socket: Promise<WebSocket> | undefined;

  function connect(): Promise<WebSocket> {
    socket ??= new Promise((resolve, reject) => {
      // The page's address names its window, so that notices find it.
      const opened = new WebSocket(`ws://${location.host}/socket${location.search}`);
      opened.onopen = () => {
        resolve(opened);
        tell(true);
      };
      opened.onmessage = event => receive(JSON.parse(event.data as string) as [number, unknown, unknown]);
      opened.onclose = () => {
        socket = undefined;
        const lost = new Error('The connection to the service was lost');
        for (const call of waiting.values()) call.reject(lost);
        waiting.clear();
        reject(lost);
        tell(false);
        if (takers.size > 0) setTimeout(listen, CONNECT_AGAIN);
      };
    });
    return socket;
  }
  const listen = () => void connect().catch(() => {});

  function receive([number, answer, more]: [number, unknown, unknown]): void {
    if (number === 0) {
      for (const take of [...(takers.get(answer as string) ?? [])]) {
        try {
          take(more);
        } catch (error) {
          // The others hear it all the same.
          reportError(error);
        }
      }
      return;
    }
    const call = waiting.get(number);
    waiting.delete(number);
    if (typeof more === 'string') call?.reject(new Error(more));
    else call?.resolve(answer);
  }

  return {
    async call<T>(method: string, ...given: unknown[]): Promise<T> {
      const opened = await connect();
      return new Promise<unknown>((resolve, reject) => {
        const number = ++lastCall;
        waiting.set(number, { resolve, reject });
        opened.send(JSON.stringify([number, method, given], withBytes));
      }) as Promise<T>;
    },
    on(notice, take) {
      const own: Taker = payload => take(payload as never);
      const set = takers.get(notice) ?? new Set();
      takers.set(notice, set.add(own));
      listen();
      return () => void set.delete(own);
    },
    off(...notices) {
      for (const notice of notices) takers.get(notice)?.clear();
    },
  };
}
