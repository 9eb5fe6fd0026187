import { recordFailure } from '../service/core/errors.ts';

/** Logs uncaught exceptions and unhandled rejections; the program keeps running. */
export function catchProcessErrors(): void {
  process.on('unhandledRejection', reason => {
    const error = reason instanceof Error ? reason : new Error(String(reason));
    recordFailure('UnhandledRejection', error, '[Main] Unhandled promise rejection:');
  });
  process.on('uncaughtException', error => {
    if ((error as NodeJS.ErrnoException).code !== 'EPIPE') recordFailure('UncaughtException', error, '[Main] Uncaught exception:');
  });
  for (const stream of [process.stdout, process.stderr]) {
    stream.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code !== 'EPIPE') throw error;
    });
  }
}
