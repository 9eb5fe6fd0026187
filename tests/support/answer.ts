/** What an operation answered, or its refusal as an error. */
export async function data<T>(answer: Promise<{ success: true; data: T } | { success: false; error: string }>): Promise<T> {
  const reply = await answer;
  if (!reply.success) throw new Error(reply.error);
  return reply.data;
}
