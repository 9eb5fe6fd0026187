import { useState } from 'react';

/** Returns the last answer that was defined, so that it stays on the screen during the next read or if that read fails. */
export function useLatest<Value>(answer: Value | undefined): Value | undefined {
  const [latest, setLatest] = useState(answer);
  if (answer !== undefined && answer !== latest) setLatest(answer);
  return answer ?? latest;
}
