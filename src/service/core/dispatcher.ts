import { contract, operationsOf } from '../../contract/index.ts';
import { EncodedAnswer, type Operation } from '../../contract/operation.ts';
import { isPlainRecord, joinSlices, mapMembers, packRows } from '../../rules/values/packed-rows.ts';
import { accessOf, refusal } from '../accounts/access.ts';
import { asCaller, type Connection } from './caller.ts';
import { takeWrittenTables } from './database.ts';
import { errorText, recordFailure } from './errors.ts';
import { recordHandler } from './records.ts';

type Handle = (...args: unknown[]) => unknown;
interface Served {
  operation: Operation<never, string>;
  handle: Handle;
}

const served = new Map<string, Served>();
let notifyWindows: (tables: string[]) => void = () => {};
let explain: (error: unknown) => string = errorText;

/** Handlers by method path: `getPermits`, `projectLock.acquire`. */
export type HandlerTable = Record<string, unknown>;

function flat(table: HandlerTable, prefix = ''): [string, Handle][] {
  return Object.entries(table).flatMap(([name, entry]) =>
    typeof entry === 'function' ? [[prefix + name, entry as Handle] as [string, Handle]] : flat(entry as HandlerTable, `${prefix}${name}.`),
  );
}

/** Binds the declared operations to their handlers. A missing handler stops startup. */
export function serve(handlers: HandlerTable[], onWritten: typeof notifyWindows = () => {}, explainFailure = errorText): void {
  served.clear();
  notifyWindows = onWritten;
  explain = explainFailure;
  const own = new Map(handlers.flatMap(table => flat(table)));
  const missing: string[] = [];
  for (const [path, operation] of operationsOf(contract)) {
    const name = operation.sameAs ?? path;
    const handle = own.get(name) ?? (operation.record && (recordHandler(operation.record) as Handle));
    if (handle) served.set(path, { operation, handle });
    else missing.push(path);
  }
  const undeclared = [...own.keys()].filter(path => !served.has(path));
  if (missing.length > 0) throw new Error(`Operations without a handler: ${missing.join(', ')}`);
  if (undeclared.length > 0) throw new Error(`Handlers of operations that are not declared: ${undeclared.join(', ')}`);
}

function notifyChanges(): void {
  const tables = takeWrittenTables();
  if (tables.length > 0) notifyWindows(tables);
}

const LONG_LIST = 100;

/** JSON cannot hold bytes, and repeated field names would make up most of a long list. */
function encodeValue(value: unknown): unknown {
  if (value instanceof Uint8Array) return { $bytes: Buffer.from(value).toString('base64') };
  const table = Array.isArray(value) && value.length > LONG_LIST && packRows(value);
  return table ? { $table: table } : value;
}

/** Encodes an answer for the socket. For an object, such as an estimate with its lines, each member is encoded. */
const encodeAnswer = (answer: unknown): unknown => (isPlainRecord(answer) ? mapMembers(answer, encodeValue) : encodeValue(answer));

function written(answer: unknown, enveloped: boolean): string {
  if (answer instanceof EncodedAnswer) return enveloped ? `{"success":true,"data":${answer.json}}` : answer.json;
  return enveloped ? JSON.stringify({ success: true, data: encodeAnswer(answer) }) : (JSON.stringify(encodeAnswer(answer)) ?? 'null');
}

const NOT_UNDERSTOOD = 'The program could not make sense of this request. The error log says more.';

/** Missing arguments or a bug. A message like "Cannot read properties of undefined" is of no use to the user. */
const isProgrammingError = (error: unknown) => error instanceof TypeError && !('code' in error) && error.cause === undefined;

const failed = (text: string): string => JSON.stringify({ success: false, error: text });

/**
 * Handles one call and returns the response as JSON text, synchronously if the handler is synchronous. Never throws: errors become
 * error responses.
 */
export function dispatch(connection: Connection, method: string, args: unknown[]): string | Promise<string> {
  const found = served.get(method);
  if (!found) return failed(`Unknown operation: ${String(method).slice(0, 100)}`);
  const { operation, handle } = found;
  const enveloped = operation.form !== 'bare';
  const refuse = (text: string): string =>
    enveloped ? failed(text) : JSON.stringify({ success: false, ok: false, reason: text, error: text });
  const fail = (error: unknown): string => {
    recordFailure('IPC', error);
    return refuse(isProgrammingError(error) ? NOT_UNDERSTOOD : explain(error));
  };
  try {
    const user = accessOf(connection.token);
    const refused = refusal(operation.right, user);
    if (refused?.code === 'NOT_AUTHENTICATED') connection.window?.notify('session:ended');
    // The account screens translate the code into their own messages.
    if (refused) return refuse(method.startsWith('localAuth.') ? refused.code : refused.text);
    const answer = asCaller({ connection, window: connection.window, user, method }, () => handle(...args.map(joinSlices)));
    if (answer instanceof Promise) {
      return answer
        .then(
          value => written(value, enveloped),
          error => fail(error),
        )
        .finally(notifyChanges);
    }
    notifyChanges();
    return written(answer, enveloped);
  } catch (error) {
    notifyChanges();
    return fail(error);
  }
}
