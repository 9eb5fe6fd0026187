import type { Prompt } from './prompt-queue.tsx';

/** In the order in which they show when several are due: welcome, crash reports, sample project, e-mail, tour, survey. */
export const prompts: Prompt[] = [];
