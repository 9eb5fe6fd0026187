import { disclaimerText, type Topic } from './disclaimers.tsx';
import type { Figure } from './cards.tsx';
import type { Cell } from './fields.tsx';
import { type Project, surroundings } from './surroundings.ts';

const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

export const escapeHtml = (value: unknown): string => String(value ?? '').replace(/[&<>"']/g, sign => SIGNS[sign]!);

export interface PrintedColumn<Row> {
  label: string;
  value: (row: Row) => Cell | boolean;
  align?: 'right' | 'center';
}

export interface PrintedTable<Row> {
  title: string;
  columns: readonly PrintedColumn<Row>[];
  rows: readonly Row[];
  summary?: readonly Figure[];
  project?: Project;
  topic?: Topic;
}

/** A list on paper, under the company's name. */
export async function printTable<Row>({
  title,
  columns,
  rows,
  summary = [],
  project,
  topic = 'generic',
}: PrintedTable<Row>): Promise<void> {
  const cells = (tag: string, texts: unknown[]) =>
    texts.map((text, at) => `<${tag} style="text-align:${columns[at]?.align ?? 'left'}">${escapeHtml(text)}</${tag}>`).join('');
  const page = `<!doctype html><title>${escapeHtml(title)}</title>
<style>body{font:11px/1.4 Arial,sans-serif}table{width:100%;border-collapse:collapse}td,th{border-bottom:1px solid #cbd5e1;padding:4px 6px}tr{break-inside:avoid}</style>
<p>${escapeHtml(surroundings().settings['company_name'])}</p><h1>${escapeHtml(title)}</h1><p>${escapeHtml(project?.name)}</p>
<p>${summary.map(one => `${escapeHtml(one.label)}: <b>${escapeHtml(one.value)}</b>`).join(' · ')}</p>
<table><thead><tr>${cells(
    'th',
    columns.map(column => column.label),
  )}</tr></thead>
<tbody>${rows
    .map(
      row =>
        `<tr>${cells(
          'td',
          columns.map(column => column.value(row)),
        )}</tr>`,
    )
    .join('')}</tbody></table>
<p><small>${escapeHtml(disclaimerText(topic))}</small></p>`;
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals');
  frame.hidden = true;
  frame.srcdoc = page;
  document.body.append(frame);
  await new Promise(loaded => frame.addEventListener('load', loaded, { once: true }));
  frame.contentWindow!.print();
  frame.remove();
}
