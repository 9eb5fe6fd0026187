import { parseDateLoose, shortDateAndTime } from '../../../rules/values/dates.ts';
import { safeJsonParse } from '../../../rules/values/values.ts';

export interface FeedbackEntry {
  category: string;
  time: string;
  message: string;
  /** The module, version, platform and survey score that came with it. */
  footer: string[];
}

/** Turns anything but text and numbers into "": the answer of the cloud service is not validated. */
export const textOf = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? String(value) : '');

function readEntry(entry: unknown): FeedbackEntry {
  const { created_at, details } = Object(entry);
  const { category, message, module, appVersion, platform, nps } = Object(
    typeof details === 'string' ? safeJsonParse(details, {}) : details,
  );
  return {
    category: textOf(category) || 'other',
    time: shortDateAndTime(parseDateLoose(textOf(created_at))),
    message: textOf(message),
    footer: [textOf(module), textOf(appVersion) && `v${appVersion}`, textOf(platform), textOf(nps) && `NPS: ${nps}/10`].filter(Boolean),
  };
}

export function readFeedback(answer: unknown): FeedbackEntry[] {
  const { feedback } = Object(answer);
  return Array.isArray(feedback) ? feedback.map(readEntry) : [];
}

export function npsTone(average: unknown) {
  if (textOf(average) === '') return 'gray';
  return Number(average) >= 8 ? 'green' : Number(average) >= 6 ? 'yellow' : 'red';
}
