import { useEffect } from 'react';
import { toast } from '../../kit/index.ts';

/** Shows a read error as a toast, once. */
export function useErrorToast(text: string | undefined): void {
  useEffect(() => {
    if (text) toast.error(text);
  }, [text]);
}
