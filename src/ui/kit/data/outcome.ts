/** How a call ended. Without `error` it was declined or cancelled, and nothing is said. */
export type Outcome<T> = { ok: true; value: T } | { ok: false; error?: string };

/** The value that an operation promises, whatever the form of its answer. */
export type ValueOf<Reply> = Reply extends { success: false } | { ok: false }
  ? never
  : Reply extends { success: true; data: infer Value }
    ? Value
    : Reply extends { ok: true; value: infer Value }
      ? Value
      : Reply;

const CANCELLED = /^cancell?ed$/i;

/** A failure with its text, or a call that the user has cancelled. */
export function refused(error: unknown): { ok: false; error?: string } {
  const text = typeof error === 'string' ? error.trim() : '';
  return CANCELLED.test(text) ? { ok: false } : { ok: false, error: text };
}

/** Reads every form of answer: an envelope, a record with `ok`, an outcome, a bare value. An empty `error` is a failure without a text of its own. */
export function outcomeOf<Reply>(answer: Reply): Outcome<ValueOf<Reply>> {
  const given = answer as Record<string, unknown> | null | undefined;
  const value = answer as ValueOf<Reply>;
  if (given === null || typeof given !== 'object' || Array.isArray(given)) return { ok: true, value };
  if (given['canceled'] === true || given['cancelled'] === true) return { ok: false };
  if (given['success'] === false || given['ok'] === false) {
    const bare = given['ok'] === false && !('error' in given) && !('reason' in given);
    return bare ? { ok: false } : refused(given['error'] ?? given['reason']);
  }
  if (given['success'] === true && 'data' in given) {
    const inner = given['data'] as { ok?: unknown; error?: unknown } | null | undefined;
    return inner && typeof inner === 'object' && inner.ok === false ? refused(inner.error) : { ok: true, value: inner as ValueOf<Reply> };
  }
  // The record that was asked for is not there.
  if (given['success'] === true && Object.keys(given).length === 1) return { ok: true, value: undefined as ValueOf<Reply> };
  if (given['ok'] === true && 'value' in given) return { ok: true, value: given['value'] as ValueOf<Reply> };
  return { ok: true, value };
}
