import type { Answer } from '../../../contract/operation.ts';

export interface ImportCounts {
  inserted: number;
  skipped: number;
}

/** The maximum number of rows per import call. */
const BATCH = 5000;

/** Sends any number of rows to an import operation and adds up what it answers. */
export async function sendInBatches<Row>(
  rows: readonly Row[],
  send: (batch: Row[]) => Promise<Answer<ImportCounts>>,
): Promise<Answer<ImportCounts>> {
  const counts = { inserted: 0, skipped: 0 };
  for (let from = 0; from < rows.length; from += BATCH) {
    const answer = await send(rows.slice(from, from + BATCH));
    if (!answer.success) return answer;
    counts.inserted += answer.data.inserted;
    counts.skipped += answer.data.skipped;
  }
  return { success: true, data: counts };
}
