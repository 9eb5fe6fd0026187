import type { ReactNode } from 'react';
import { Toaster, toast as show } from 'sonner';

export interface ToastOptions {
  icon?: ReactNode;
  /** Milliseconds; 3,000 unless given. */
  duration?: number;
  /** A toast with the id of an earlier one replaces it. */
  id?: string | number;
  description?: string;
  action?: { label: string; onClick: () => void };
}

/** A short note at the bottom right. */
export const toast = Object.assign((text: string, options?: ToastOptions) => show(text, options), {
  // The same text again renews the note that says it, as when many records are saved in one go.
  success: (text: string, options?: ToastOptions) => show.success(text, { id: text, ...options }),
  error: (text: string, options?: ToastOptions) => show.error(text, { id: text, ...options }),
  loading: (text: string, options?: ToastOptions) => show.loading(text, options),
  dismiss: (id?: string | number) => void show.dismiss(id),
});

export const ToastHost = () => <Toaster position="bottom-right" duration={3000} gap={8} visibleToasts={5} closeButton />;
