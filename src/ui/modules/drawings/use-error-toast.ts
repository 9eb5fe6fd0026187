import { useEffect } from 'react';
import { toast } from '../../kit/index.ts';

/** Tells of a failed read once, when its text appears. */
export function useErrorToast(text: string | undefined): void {
  useEffect(() => {
    if (text) toast.error(text);
  }, [text]);
}
