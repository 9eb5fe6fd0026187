import type { Answer } from '../../../contract/operation.ts';

/** The result of a call. A failure without `error` was cancelled and shows no message. */
export type Outcome<T> = { ok: true; value: T } | { ok: false; error?: string };

/** The value type of an operation, whatever its response format. */
export type ValueOf<Reply> = Reply extends { success: false } | { ok: false }
  ? never
  : Reply extends { success: true; data: infer Value }
    ? Value
    : Reply extends { ok: true; value: infer Value }
      ? Value
      : Reply;

/** Returns the data of an answer and throws when it is a refusal, which ends a sequence of calls. `failed` rewords the error. */
export async function dataOf<Value>(call: Promise<Answer<Value>>, failed = (error: string) => error): Promise<Value> {
  const answer = await call;
  if (!answer.success) throw new Error(failed(answer.error));
  return answer.data;
}

const CANCELLED = /^cancell?ed$/i;
const GONE = /^(upsert: \w+ row |project |Project id=)\S+ not found/;

/** A failure with its text, or a call that the user has cancelled. */
export function refused(error: unknown): { ok: false; error?: string } {
  const text = typeof error === 'string' ? error.trim() : '';
  if (CANCELLED.test(text)) return { ok: false };
  return { ok: false, error: GONE.test(text) ? 'This record or its project has been deleted meanwhile' : text };
}

/**
 * Normalises any response: an envelope, an object with `ok`, an outcome or a bare value. An empty `error` is a failure without a
 * message.
 */
export function outcomeOf<Reply>(answer: Reply): Outcome<ValueOf<Reply>> {
  const envelope = answer as Record<string, unknown> | null | undefined;
  const value = answer as ValueOf<Reply>;
  if (envelope === null || typeof envelope !== 'object' || Array.isArray(envelope)) return { ok: true, value };
  if (envelope['canceled'] === true || envelope['cancelled'] === true) return { ok: false };
  if (envelope['success'] === false || envelope['ok'] === false) {
    const bare = envelope['ok'] === false && !('error' in envelope) && !('reason' in envelope);
    return bare ? { ok: false } : refused(envelope['error'] ?? envelope['reason']);
  }
  if (envelope['success'] === true && 'data' in envelope) {
    const inner = envelope['data'] as { ok?: unknown; error?: unknown; cancelled?: unknown } | null | undefined;
    if (inner?.cancelled === true) return { ok: false };
    return inner && typeof inner === 'object' && inner.ok === false ? refused(inner.error) : { ok: true, value: inner as ValueOf<Reply> };
  }
  // The record that was asked for is not there.
  if (envelope['success'] === true && Object.keys(envelope).length === 1) return { ok: true, value: undefined as ValueOf<Reply> };
  if (envelope['ok'] === true && 'value' in envelope) return { ok: true, value: envelope['value'] as ValueOf<Reply> };
  return { ok: true, value };
}
