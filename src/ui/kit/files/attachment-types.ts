import { type Choices, choices } from '../data/choices.ts';

export type AttachmentKind = 'bid' | 'project';

export const ATTACHMENT_TYPES: Record<AttachmentKind, Choices> = {
  bid: choices({ tender: 'Tender / RFP', addendum: 'Addendum', drawing: 'Drawing', spec: 'Specification', other: 'Other' }),
  project: choices({
    contract: 'Contract',
    drawing: 'Drawing',
    spec: 'Specification',
    permit: 'Permit',
    insurance: 'Insurance / Bond',
    warranty: 'Warranty',
    general: 'General',
    other: 'Other',
  }),
};

/** The first match wins. */
const BY_NAME: [pattern: RegExp, type: string][] = [
  [/(^|\.)(png|jpe?g|gif|webp|bmp|svg|heic|tiff?)$/, 'general'],
  [/(^|\.)(dwg|dxf|rvt|ifc|dgn)$/, 'drawing'],
  [/\b(coc|certificate of insurance|liability|bond|wsib clearance)\b/, 'insurance'],
  [/\bwarranty\b/, 'warranty'],
  [/\bpermit|occupancy\b/, 'permit'],
  [/\b(spec|specification|csi)\b/, 'spec'],
  [/\b(contract|agreement|sla|ccdc|cca|sov|change order|co-\d)\b/, 'contract'],
  [/\b(drawings?|dwg|plan|sheet|elevation|floor\s*plan|section|detail|[asme]-\d)\b/, 'drawing'],
];

/** What kind of document a file is, by its name; nothing when the name does not tell. */
export const classifyAttachment = (name: string): string | undefined => BY_NAME.find(([pattern]) => pattern.test(name.toLowerCase()))?.[1];
