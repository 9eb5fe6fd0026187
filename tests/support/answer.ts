/** Unwraps an operation's response; throws on failure. */
export async function data<T>(answer: Promise<{ success: true; data: T } | { success: false; error: string }>): Promise<T> {
  const reply = await answer;
  if (!reply.success) throw new Error(reply.error);
  return reply.data;
}
