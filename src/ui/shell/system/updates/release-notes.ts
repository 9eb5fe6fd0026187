import { longDate } from '../../../../rules/values/dates.ts';

const MAX_LINES = 8;

const defaultReleaseNotes = [
  'Performance improvements and faster load times',
  'Bug fixes and stability enhancements',
  'UI refinements for smoother workflow',
  'Security patches and hardened data handling',
];

export const previewReleaseNotes = `<ul>
  <li>New dashboard with real-time project health scores</li>
  <li>Improved proposal generator with GC and subcontractor formats</li>
  <li>Auto-update now downloads silently in the background</li>
  <li>Fixed duplicate proposals being created on every save</li>
  <li>Performance improvements — modules load 40% faster</li>
  <li>Security patches and hardened data handling</li>
  <li>Proposals tab now auto-refreshes after saving</li>
  <li>Active tab is remembered across app restarts</li>
</ul>`;

/** The list items of an HTML text, else its paragraphs and headings, else its plain lines. */
function parseReleaseNotes(text: string): string[] {
  const page = typeof DOMParser === 'undefined' ? undefined : new DOMParser().parseFromString(text, 'text/html');
  for (const selector of ['li', 'p, h2, h3']) {
    const lines = [...(page?.querySelectorAll(selector) ?? [])].map(element => element.textContent.trim()).filter(line => line.length > 3);
    if (lines.length > 0) return lines;
  }
  return text
    .split(/<[^>]*>|\n/)
    .map(line => line.trim())
    .filter(line => line.length > 4);
}

/** The lines under "What's new". A text of a single line is a title rather than notes. */
export function normalizeReleaseNotes(notes: unknown): string[] {
  const isList = Array.isArray(notes);
  const texts = isList ? notes.map(entry => (typeof entry === 'string' ? entry : entry?.note)) : [notes];
  const lines = texts.flatMap(text => parseReleaseNotes(String(text ?? '')));
  return lines.length >= (isList ? 1 : 2) ? lines.slice(0, MAX_LINES) : defaultReleaseNotes;
}

export function formatDownloadSize(bytes: number | null | undefined): string {
  if (!bytes || bytes < 0) return '';
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

export function formatTransferSpeed(bytesPerSecond: number): string {
  if (!(bytesPerSecond > 0)) return '';
  return bytesPerSecond < 1024 ? `${Math.round(bytesPerSecond)} B/s` : `${formatDownloadSize(bytesPerSecond)}/s`;
}

export const formatReleaseDate = (date: string | null | undefined): string => (date ? longDate(date) : '');
