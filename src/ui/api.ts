import { create } from 'zustand';
import type { Api } from '../contract/index.ts';
import type { Notices } from '../contract/notices.ts';
import type { FolderView } from '../platform/dialogs.ts';

/**
 * The window's line to the service: one socket that carries calls, answers and notices.
 * A call travels as [number, "method", [arguments]], its answer as [number, answer], a notice as [0, "name", payload].
 */

type Taker = (payload: never) => void;
interface Waiting {
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

const waiting = new Map<number, Waiting>();
const takers = new Map<string, Set<Taker>>();
let lastCall = 0;
let socket: Promise<WebSocket> | undefined;

/** Whether the line is there. One that breaks comes back by itself, as long as somebody takes notices. */
export const useLine = create(() => ({ open: true }));

function connect(): Promise<WebSocket> {
  socket ??= new Promise((resolve, reject) => {
    // The page's address names its window, so that notices find it.
    const opened = new WebSocket(`ws://${location.host}/socket${location.search}`);
    opened.onopen = () => {
      resolve(opened);
      useLine.setState({ open: true });
    };
    opened.onmessage = event => receive(JSON.parse(event.data as string) as [number, unknown, unknown]);
    opened.onclose = () => {
      socket = undefined;
      const lost = new Error('The connection to the service was lost');
      for (const call of waiting.values()) call.reject(lost);
      waiting.clear();
      reject(lost);
      useLine.setState({ open: false });
      if (takers.size > 0) setTimeout(() => connect().catch(() => {}), 500);
    };
  });
  return socket;
}

function receive([number, answer, more]: [number, unknown, unknown]): void {
  if (number === 0) {
    for (const take of [...(takers.get(answer as string) ?? [])]) take(more as never);
    return;
  }
  const call = waiting.get(number);
  waiting.delete(number);
  if (typeof more === 'string') call?.reject(new Error(more));
  else call?.resolve(answer);
}

const fromBase64 = (text: string) => Uint8Array.from(atob(text), sign => sign.charCodeAt(0));

function toBase64(bytes: Uint8Array): string {
  let text = '';
  for (let start = 0; start < bytes.length; start += 32_768) text += String.fromCharCode(...bytes.subarray(start, start + 32_768));
  return btoa(text);
}

const withBytes = (_key: string, value: unknown) => {
  if (value instanceof ArrayBuffer) return { $bytes: toBase64(new Uint8Array(value)) };
  return value instanceof Uint8Array ? { $bytes: toBase64(value) } : value;
};

const bytesIn = (value: unknown): string | undefined => (value as { $bytes?: string } | null | undefined)?.$bytes;

async function call(method: string, given: unknown[]): Promise<unknown> {
  const line = await connect();
  const answer = await new Promise<unknown>((resolve, reject) => {
    const number = ++lastCall;
    waiting.set(number, { resolve, reject });
    line.send(JSON.stringify([number, method, given], withBytes));
  });
  const enveloped = answer as { data?: unknown } | null;
  const bytes = bytesIn(enveloped?.data) ?? bytesIn(answer);
  if (bytes === undefined) return answer;
  return enveloped?.data ? { ...enveloped, data: fromBase64(bytes) } : fromBase64(bytes);
}

/** Calls `take` with every notice of this name; the answered function ends just this. */
export function onNotice<Name extends keyof Notices>(name: Name, take: (payload: Notices[Name]) => void): () => void {
  const set = takers.get(name) ?? new Set();
  takers.set(name, set.add(take as Taker));
  connect().catch(() => {});
  return () => void set.delete(take as Taker);
}

/** These namespaces hand over the value itself, or `{ ok: false, error }`. */
const UNWRAPPED = ['localAuth', 'storage', 'projectLock', 'auth'];
const NAMESPACES = [...UNWRAPPED, 'imap', 'gmail', 'wiring', 'drawings', 'tile'];

function unwrapped(answer: unknown): unknown {
  const envelope = answer as { success?: unknown; data?: unknown; error?: string } | null;
  if (envelope?.success === true && envelope.data !== undefined) return envelope.data;
  return envelope?.success === false ? { ok: false, error: envelope.error || 'IPC_ERROR' } : answer;
}

/**
 * A file of the user's that the page holds, as a path that the service can read: its bytes are handed over first. The path
 * lasts until the program ends, or for good when a record is to `keep` it.
 */
async function getPathForFile(file: File, { keep = false } = {}): Promise<string> {
  try {
    const answer = await fetch(`/upload?name=${encodeURIComponent(file.name)}${keep ? '&keep' : ''}`, { method: 'POST', body: file });
    return answer.ok ? ((await answer.json()) as { path: string }).path : '';
  } catch {
    return '';
  }
}

/** A picture or document that lies on this computer. */
export async function readFile(path: string): Promise<Blob> {
  const answer = await fetch(`/file?${new URLSearchParams([...new URLSearchParams(location.search), ['path', path]])}`);
  if (answer.ok) return answer.blob();
  throw new Error(await answer.text());
}

/** All vendors: the service answers them in pages. */
async function getVendors(): Promise<unknown> {
  const size = 1000;
  const all: unknown[] = [];
  for (;;) {
    const answer = (await call('getVendors', [{ limit: size, offset: all.length }])) as { success: boolean; data: unknown[] };
    if (!answer.success) return answer;
    all.push(...answer.data);
    if (answer.data.length < size) return { success: true, data: all };
  }
}

async function getSettings(): Promise<unknown> {
  try {
    const answer = (await call('getSettings', [])) as { success: boolean; data?: unknown };
    return 'data' in answer ? (answer.data ?? {}) : answer;
  } catch {
    return {};
  }
}

const special: Record<string, unknown> = {
  getPathForFile,
  getVendors,
  getSettings,
  setUnsavedChanges: (unsaved: boolean) => void call('setUnsavedChanges', [unsaved]).catch(() => {}),
};

/** One function a method, made when it is first asked for, so that it can serve as a key. */
function methods(prefix: string, known: Record<string, unknown>): unknown {
  const finish = UNWRAPPED.includes(prefix) ? unwrapped : (answer: unknown) => answer;
  return new Proxy(known, {
    get(made, name) {
      if (typeof name !== 'string' || name === 'then') return undefined;
      if (!Object.hasOwn(made, name)) {
        const path = prefix ? `${prefix}.${name}` : name;
        const method = async (...given: unknown[]) => finish(await call(path, given));
        made[name] = Object.defineProperty(method, 'name', { value: path });
      }
      return made[name];
    },
  });
}

for (const name of NAMESPACES) special[name] = methods(name, {});

/** Every operation of the service, as `await api.getPermits(project)`. */
export const api = methods('', special) as Api & { getPathForFile: typeof getPathForFile; setUnsavedChanges(unsaved: boolean): void };

/**
 * For whoever draws message boxes and choosers in the window. `draw` says so once; from then on they come as the notices
 * `desktop:ask` and `desktop:choose`, and the other calls, with the question's id, are open until it is answered.
 */
export const desktopQuestions = {
  draw: () => call('desktop:draws', []),
  /** The index of the pressed button, or the chosen paths; none when the user closed the chooser. */
  answer: (id: number, answer: number | string[]) => call('desktop:answer', [id, answer]),
  folder: (id: number, path?: string) => call('desktop:folder', [id, path]) as Promise<FolderView>,
  newFolder: (id: number, parent: string, name: string) => call('desktop:new-folder', [id, parent, name]) as Promise<string>,
  /** What a typed name stands for, its ending completed, and whether something is there already. */
  look: (id: number, folder: string, name: string) =>
    call('desktop:look', [id, folder, name]) as Promise<{ path: string; is: 'nothing' | 'file' | 'folder' }>,
};
