/**
 * A page's WebSocket to the service, carrying calls, responses and notices. A call is [id, "method", [arguments]], its response [id,
 * result] or [id, null, "error"], and a notice [0, "name", payload].
 */
export interface PageSocket {
  call<T>(method: string, ...args: unknown[]): Promise<T>;
  /** Subscribes to a notice. Returns the unsubscribe function. */
  on(notice: string, listener: (payload: never) => void): () => void;
  /** Removes all listeners of these notices. */
  off(...notices: string[]): void;
}

type Listener = (payload: unknown) => void;
interface Waiting {
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

const RECONNECT_DELAY_MS = 500;

function toBase64(bytes: Uint8Array): string {
  let text = '';
  for (let start = 0; start < bytes.length; start += 32_768) text += String.fromCharCode(...bytes.subarray(start, start + 32_768));
  return btoa(text);
}

const withBytes = (_key: string, value: unknown) => {
  if (value instanceof ArrayBuffer) return { $bytes: toBase64(new Uint8Array(value)) };
  return value instanceof Uint8Array ? { $bytes: toBase64(value) } : value;
};

const SLICE_LENGTH = 250;
/** Stands in the text of a call where a long list belongs. */
const LIST_MARK = `list-${Math.random()}`;

const isLongList = (value: unknown): value is unknown[] =>
  Array.isArray(value) && value.length > SLICE_LENGTH && typeof value[0] === 'object';

/** Lets the page handle keys and draw. Unlike a timer, a message is not held back in a hidden window. */
const nextTask = () =>
  new Promise<unknown>(resolve => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(null);
  });

type PackSlice = (slice: unknown[]) => unknown;

/** Writing megabytes in one go would freeze typing, so long lists are written as `{ "$slices": [...] }`, one slice a task. */
async function withSlices(text: string, lists: unknown[][], packSlice: PackSlice): Promise<Blob> {
  const [first, ...rest] = text.split(`"${LIST_MARK}"`);
  const parts: BlobPart[] = [first];
  for (const [index, list] of lists.entries()) {
    parts.push('{"$slices":[');
    for (let start = 0; start < list.length; start += SLICE_LENGTH) {
      await nextTask();
      const slice = JSON.stringify(packSlice(list.slice(start, start + SLICE_LENGTH)));
      parts.push(new Blob([start > 0 ? ',' : '', slice]));
    }
    parts.push(']}', rest[index]);
  }
  return new Blob(parts);
}

/** A call with a long list in an argument takes a while to leave, and later calls can overtake it. */
function encodeCall(number: number, method: string, args: unknown[], packSlice: PackSlice): string | Promise<Blob> {
  const lists: unknown[][] = [];
  // The service looks for slices in the arguments and in the records inside them, not inside other lists.
  const markLists = (value: unknown): unknown => {
    if (isLongList(value)) {
      lists.push([...value]);
      return LIST_MARK;
    }
    if ((value as object | null | undefined)?.constructor !== Object) return value;
    return Object.fromEntries(Object.entries(value as object).map(([name, member]) => [name, markLists(member)]));
  };
  const text = JSON.stringify([number, method, args.map(markLists)], withBytes);
  return lists.length === 0 ? text : withSlices(text, lists, packSlice);
}

/** Connects on first use, and reconnects as long as there are listeners. */
export function openSocket(onConnectionChange: (open: boolean) => void = () => {}, packSlice: PackSlice = slice => slice): PageSocket {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<Listener>>();
  let lastCall = 0;
  let socket: Promise<WebSocket> | undefined;

  function connect(): Promise<WebSocket> {
    socket ??= new Promise((resolve, reject) => {
      // The page's URL carries its window id, by which notices are routed.
      const opened = new WebSocket(`ws://${location.host}/socket${location.search}`);
      opened.onopen = () => {
        resolve(opened);
        onConnectionChange(true);
      };
      opened.onmessage = event => receive(JSON.parse(event.data as string) as [number, unknown, unknown]);
      opened.onclose = () => {
        socket = undefined;
        const lost = new Error('The connection to the service was lost');
        for (const call of waiting.values()) call.reject(lost);
        waiting.clear();
        reject(lost);
        onConnectionChange(false);
        if (listeners.size > 0) setTimeout(listen, RECONNECT_DELAY_MS);
      };
    });
    return socket;
  }
  const listen = () => void connect().catch(() => {});

  function receive([number, answer, more]: [number, unknown, unknown]): void {
    if (number === 0) {
      for (const listener of [...(listeners.get(answer as string) ?? [])]) {
        try {
          listener(more);
        } catch (error) {
          // A failing listener must not stop the others.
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
    async call<T>(method: string, ...args: unknown[]): Promise<T> {
      const number = ++lastCall;
      const message = await encodeCall(number, method, args, packSlice);
      const opened = await connect();
      return new Promise<unknown>((resolve, reject) => {
        waiting.set(number, { resolve, reject });
        opened.send(message);
      }) as Promise<T>;
    },
    on(notice, listener) {
      const own: Listener = payload => listener(payload as never);
      const set = listeners.get(notice) ?? new Set();
      listeners.set(notice, set.add(own));
      listen();
      return () => void set.delete(own);
    },
    off(...notices) {
      for (const notice of notices) listeners.get(notice)?.clear();
    },
  };
}
