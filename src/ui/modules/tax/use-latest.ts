import { useState } from 'react';

/** The last answer there was: it stays on the screen while the next one is read, and when that read fails. */
export function useLatest<Value>(answer: Value | undefined): Value | undefined {
  const [latest, setLatest] = useState(answer);
  if (answer !== undefined && answer !== latest) setLatest(answer);
  return answer ?? latest;
}
