import { DISPLAY_NAME } from '../../../../data/product.ts';
import { isEmail } from '../../../../rules/values/text.ts';
import { trimmed } from '../../../../rules/values/values.ts';
import { type RfiRecord, rfiItems } from './rules.ts';

const copiesOf = (rfi: RfiRecord) => (rfi.cc_emails ?? '').split(/[,;]/).map(trimmed).filter(Boolean);

/** The reason why the RFI cannot be mailed yet, if there is one. */
export function emailProblem(rfi: RfiRecord): string | undefined {
  const required = {
    'RFI #': rfi.rfi_number,
    Subject: rfi.subject,
    'Recipient Email': rfi.submitted_to_email,
    'Question (overall or at least one item)': [rfi, ...rfiItems(rfi)].map(({ question }) => question).join(''),
  };
  const missing = Object.entries(required).flatMap(([name, value]) => (trimmed(value) ? [] : name));
  if (missing.length > 0) return `Required: ${missing.join(', ')}`;
  if (!isEmail(trimmed(rfi.submitted_to_email))) return 'Recipient Email is not a valid address';
  const invalid = copiesOf(rfi).filter(address => !isEmail(address));
  return invalid.length > 0 ? `Invalid CC address: ${invalid.join(', ')}` : undefined;
}

export const oneLine = (text: string) => text.replace(/\s*[\r\n]\s*/g, ' ').trim();

export function rfiEmail(rfi: RfiRecord, projectName?: string | null) {
  const number = trimmed(rfi.rfi_number);
  const lines = [
    `Please find attached RFI #${number} for ${projectName || 'the project'}.`,
    '',
    `Subject: ${rfi.subject}`,
    ...(rfi.due_date ? [`Required Response By: ${rfi.due_date}`] : []),
    '',
    'A reply at your earliest convenience would be appreciated.',
    '',
    `— Sent from ${DISPLAY_NAME}`,
  ];
  return {
    to: trimmed(rfi.submitted_to_email),
    cc: copiesOf(rfi),
    subject: oneLine(`RFI #${number} — ${rfi.subject}${projectName ? ` · ${projectName}` : ''}`),
    text: lines.join('\n'),
  };
}
