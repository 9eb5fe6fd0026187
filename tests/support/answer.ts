/** What an operation answered, or its refusal as an error. */
export async function data<T>(answer: Promise<{ success: true; data: T } | { success: false; error: string }>): Promise<T> {
  const given = await answer;
  if (!given.success) throw new Error(given.error);
  return given.data;
}
