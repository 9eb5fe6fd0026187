import { parseDateLoose, shortDateAndTime } from '../../../rules/values/dates.ts';
import { safeJsonParse } from '../../../rules/values/values.ts';
import { cloudText } from '../../shell/session/cloud.ts';

export interface FeedbackEntry {
  category: string;
  time: string;
  message: string;
  /** The module, version, platform and survey score that came with it. */
  footer: string[];
}

function readEntry(entry: unknown): FeedbackEntry {
  const { created_at, details } = Object(entry);
  const { category, message, module, appVersion, platform, nps } = Object(
    typeof details === 'string' ? safeJsonParse(details, {}) : details,
  );
  const footer = [cloudText(module), cloudText(appVersion) && `v${appVersion}`, cloudText(platform), cloudText(nps) && `NPS: ${nps}/10`];
  return {
    category: cloudText(category) || 'other',
    time: shortDateAndTime(parseDateLoose(cloudText(created_at))),
    message: cloudText(message),
    footer: footer.filter(Boolean),
  };
}

export function readFeedback(answer: unknown): FeedbackEntry[] {
  const { feedback } = Object(answer);
  return Array.isArray(feedback) ? feedback.map(readEntry) : [];
}

export function npsTone(average: unknown) {
  if (cloudText(average) === '') return 'gray';
  return Number(average) >= 8 ? 'green' : Number(average) >= 6 ? 'yellow' : 'red';
}
