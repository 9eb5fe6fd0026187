import { api } from '../../api.ts';
import { isChunkLoadError, reloadOnce } from './reload.ts';

/** Writes an error of the window into the service's log. */
export function logError(error: unknown, fallback = 'renderer unhandled'): void {
  const { message, stack } = (error ?? {}) as Partial<Error>;
  api.logRendererError({ message: message || fallback, stack, url: location.href }).catch(() => {});
}

/** Logs uncaught errors. If a code chunk fails to load, the window reloads once. */
export function watchErrors(): void {
  const handleError = (error: unknown, message?: string) => {
    const text = message || (error as Error | undefined)?.message || '';
    if (isChunkLoadError(text)) void reloadOnce();
    else logError(error, message || undefined);
  };
  window.addEventListener('error', event => handleError(event.error, event.message));
  window.addEventListener('unhandledrejection', event => handleError(event.reason));
}
