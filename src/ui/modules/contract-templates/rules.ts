import { CCDC_FORMS } from '../../../data/contracts/ccdc-forms.ts';
import { CONTRACT_TYPE_GROUPS, CONTRACT_TYPES, type ContractType } from '../../../data/contracts/contract-types.ts';
import { CLAUSE_CATEGORIES, STARTER_CLAUSES } from '../../../data/contracts/starter-clauses.ts';
import { SIGNATURE_LINE } from '../../../data/contracts/starter-templates.ts';
import { searchable } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';
import { fieldLabel } from './merge.ts';

export type OwnTemplate = Row<'contract_templates'>;
/** The company's own, or a starter, whose id is a text. */
export type Template = Pick<OwnTemplate, 'name' | 'type' | 'body' | 'variables'> & { id: number | string };
export type OwnClause = Row<'contract_clauses'>;

export const matches = (typed: string, ...texts: (string | null)[]): boolean =>
  texts.some(text => searchable(text).includes(searchable(typed.trim())));

// Contract types

export const groupContractTypes = (types: readonly ContractType[]) =>
  CONTRACT_TYPE_GROUPS.map(group => ({ group, items: types.filter(type => type.group === group) })).filter(({ items }) => items.length > 0);

export const codeWithEdition = ({ code, edition }: ContractType): string => (edition ? `${code} – ${edition}` : code);
export const catalogueLabel = ({ code, name }: ContractType): string => `${code} — ${name}`;
export const isStandardForm = ({ code }: ContractType): boolean => /^(CCDC|CCA) /.test(code);

export const CONTRACT_TEMPLATE_TYPES = [
  'Subcontract Agreement',
  'Supply Agreement',
  'Professional Services Agreement',
  'Consulting Agreement',
  'Equipment Rental Agreement',
  'Labour Supply Agreement',
  'Letter of Intent',
  'Non-Disclosure Agreement',
  ...CONTRACT_TYPES.map(catalogueLabel),
  'Other',
];

/** The skeleton of a type's document, with merge fields. */
export function contractOutlineText(type: ContractType): string {
  const showsCode = isStandardForm(type) || /^[A-Z0-9&]{2,5}$/.test(type.code);
  const fields = type.fields.filter(name => name !== 'project_name' && name !== 'date').map(name => `${fieldLabel(name)}: {{${name}}}`);
  const paragraphs = [
    `${type.name.toUpperCase()}${showsCode ? ` (${codeWithEdition(type)})` : ''}`,
    ['Date: {{date}}', 'Project: {{project_name}}', ...fields].join('\n'),
    ...type.format.map((section, index) => `${index + 1}. ${section.toUpperCase()}\n[Enter terms]`),
    isStandardForm(type) && `NOTE: Attach the licensed ${type.code} standard form. Its text governs and is not reproduced here.`,
    ['Signed:', SIGNATURE_LINE, SIGNATURE_LINE].join('\n'),
  ];
  return paragraphs.filter(Boolean).join('\n\n');
}

const BID_FORM_TYPES = ['Stipulated Price Tender', 'Open Tender', 'Invited Tender', 'Two-Stage', 'CCDC 10'];

/** The module that drafts a type better than a template can. */
export function generatorFor(code: string): { module: 'ccdc-contracts' | 'estimating'; label: string } | undefined {
  if (CCDC_FORMS.some(form => form.code === code)) return { module: 'ccdc-contracts', label: 'Open in CCDC Contracts' };
  return BID_FORM_TYPES.includes(code) ? { module: 'estimating', label: 'Open Tender Bid Form' } : undefined;
}

// Clauses

export interface ClauseEntry {
  key: string;
  /** None for a starter. */
  id?: number;
  title: string;
  category: string;
  body: string;
}

export const ownClauseKey = (id: number): string => `own-${id}`;

/** The company's clauses, then the starters that none of them has replaced by taking its title. */
export const mergeClauseList = (own: readonly OwnClause[]): ClauseEntry[] => [
  ...own.map(({ id, title, category, body }) => ({ key: ownClauseKey(id), id, title, category: category || 'General', body: body ?? '' })),
  ...STARTER_CLAUSES.filter(starter => !own.some(({ title }) => title === starter.title)),
];

export const clausesByCategory = (entries: readonly ClauseEntry[]) =>
  CLAUSE_CATEGORIES.map(category => ({ category, items: entries.filter(entry => entry.category === category) })).filter(
    ({ items }) => items.length > 0,
  );

/** Inserts the clause as a separate paragraph at the cursor. Returns the new text and the cursor position after the clause. */
export function insertClause(body: string, cursor: number, clause: Pick<ClauseEntry, 'title' | 'body'>): { body: string; cursor: number } {
  const [before, after] = [body.slice(0, cursor), body.slice(cursor)];
  const gapBefore = !before || before.endsWith('\n\n') ? '' : before.endsWith('\n') ? '\n' : '\n\n';
  const gapAfter = after && !after.startsWith('\n') ? '\n' : '';
  const upToEnd = `${before}${gapBefore}${clause.title.toUpperCase()}\n${clause.body}\n`;
  return { body: upToEnd + gapAfter + after, cursor: upToEnd.length };
}
