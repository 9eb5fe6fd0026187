import type { ReactNode } from 'react';
import { preTaxBid } from '../../../../rules/estimating/calculation.ts';
import { roundMoney } from '../../../../rules/values/money.ts';
import { plural } from '../../../../rules/values/text.ts';
import { FormField, Input, NumberInput, Select, Textarea } from '../../../kit/index.ts';
import type { Company } from '../../../shared/proposals/company.ts';
import type { ProposalType } from '../../../shared/proposals/input.ts';
import { formatCadCents } from '../../../shared/proposals/parts.ts';
import { countLines, type DocumentExtras, type ProposalChoices, type ProposalDraft } from './rules.ts';

const PROPOSAL_TYPES: [type: ProposalType, label: string, contents: string][] = [
  ['gc', 'General Contractor', 'Cover letter · Scope · Cost summary · Schedule · Terms · Signature'],
  ['sub', 'Subcontractor', 'Scope · Pricing table · Inclusions · Exclusions · Schedule · Safety · Signature'],
  [
    'tender',
    'Tender / Bid Form',
    'Stipulated price (figures + words) · Cash allowances · Alternates · Unit prices · Contract time · Bid security · Subcontractors · Seal · Schedule A by division',
  ],
];

const ProposalSettingsSection = ({ title, subtitle, children }: { title: string; subtitle?: string; children: ReactNode }) => (
  <section className="card padded stack" aria-label={title}>
    <header>
      <h3>{title}</h3>
      {subtitle && <p className="quiet small">{subtitle}</p>}
    </header>
    {children}
  </section>
);

/** The props of a text field that edits one member of a record. */
const bindTo =
  <Fields,>(record: Fields, onChange: (changes: Partial<Fields>) => void) =>
  (name: keyof Fields) => ({
    value: String(record[name]),
    onChange: (event: { target: { value: string } }) => onChange({ [name]: event.target.value } as Partial<Fields>),
  });

interface EitherOrProps {
  label: string;
  hint: ReactNode;
  /** The recommended choice first. */
  options: [value: boolean, label: string][];
  value: boolean;
  onChange: (value: boolean) => void;
}

const EitherOr = ({ label, hint, options, value, onChange }: EitherOrProps) => (
  <div className="either-or">
    <FormField label={label}>
      <Select value={String(value)} onChange={event => onChange(event.target.value === 'true')}>
        {options.map(([choice, text]) => (
          <option key={text} value={String(choice)}>
            {text}
          </option>
        ))}
      </Select>
    </FormField>
    <p className="hint small">{hint}</p>
  </div>
);

interface SettingsPanelProps {
  draft: ProposalDraft;
  /** Of the whole estimate. */
  scopeCount: number;
  onChoose: (changes: Partial<ProposalChoices>) => void;
  onCompany: (changes: Partial<Company>) => void;
  onExtras: (changes: Partial<DocumentExtras>) => void;
}

function TermsAndValidity({ draft: { choices, company }, onChoose }: SettingsPanelProps) {
  const bind = bindTo(choices, onChoose);
  const flag = (name: 'showLineItems' | 'showMarkupBreakdown' | 'includeSignature' | 'includeTax') => ({
    value: choices[name],
    onChange: (value: boolean) => onChoose({ [name]: value }),
  });
  const signatureHint = company.signatureUrl ? (
    <>
      Pulls <b>{company.contactName || 'your signature'}</b> from Settings → Company Profile.
    </>
  ) : (
    <span className="text-yellow">No signature uploaded yet — add one in Settings → Company Profile → Digital Signature.</span>
  );
  return (
    <ProposalSettingsSection title="Terms & Validity">
      <FormField label="Validity (days)">
        {/* Live: if the document were updated only when this field loses focus, a click into the document would lose its caret. */}
        <NumberInput live whole value={choices.validityDays} onChange={days => onChoose({ validityDays: days && days > 0 ? days : 30 })} />
      </FormField>
      <FormField label="Drawing Date" hint="Shown on the proposal cover. Leave blank to hide.">
        <Input type="date" {...bind('drawingDate')} />
      </FormField>
      <EitherOr
        label="Show unit rates per component"
        options={[
          [false, 'No — scope totals only (recommended)'],
          [true, 'Yes — expose unit pricing (use only if client requires it)'],
        ]}
        hint='Most contractors keep unit rates private. Default is scope totals only — clients see "Drywall: $42,500", not "120 sf × $3.50 = $420".'
        {...flag('showLineItems')}
      />
      <EitherOr
        label="Show markup breakdown on cover"
        options={[
          [false, 'No — lump-sum bid price only (recommended)'],
          [true, 'Yes — show Direct + OH + Cont + Profit + Tax composition'],
        ]}
        hint="Default lump-sum is standard for most clients. Open-book commercial GCs sometimes require the composition table — toggle ON for those bids."
        {...flag('showMarkupBreakdown')}
      />
      <EitherOr
        label="Include digital signature"
        options={[
          [true, 'Yes — embed signature image from Settings'],
          [false, 'No — leave a blank signature line'],
        ]}
        hint={signatureHint}
        {...flag('includeSignature')}
      />
      <EitherOr
        label="HST / GST Treatment"
        options={[
          [false, 'Exclusive — HST/GST extra (recommended)'],
          [true, 'Inclusive — HST/GST included in headline price'],
        ]}
        hint={
          choices.includeTax
            ? 'Tax is rolled into the total price. Use only when the client explicitly asks for an all-in number (rare on commercial bids).'
            : 'Standard for commercial bids — quoted price is pre-tax; HST/GST is invoiced separately at the prevailing rate.'
        }
        {...flag('includeTax')}
      />
      <FormField label="Payment Terms">
        <Textarea rows={2} {...bind('paymentTerms')} />
      </FormField>
    </ProposalSettingsSection>
  );
}

const ProposalTotalTile = ({ label, amount }: { label: string; amount: number }) => (
  <div>
    <dt>{label}</dt>
    <dd>{formatCadCents(amount)}</dd>
  </div>
);

function PriceSummary({ draft: { totals, selectedScopes, lineItems, choices }, scopeCount }: SettingsPanelProps) {
  const { summary } = totals;
  const isPart = selectedScopes.length > 0;
  const taxLabel = summary.gstHstLabel || 'Tax';
  return (
    <ProposalSettingsSection
      title={isPart ? `Summary (${selectedScopes.length} of ${scopeCount} scopes selected)` : 'Summary'}
      subtitle={isPart ? 'Computed from selected scopes only.' : 'Auto-computed from this estimate.'}
    >
      <dl className="total-tiles">
        <ProposalTotalTile label="Bid (pre-tax)" amount={preTaxBid(summary)} />
        {summary.includeTax ? (
          <ProposalTotalTile label={taxLabel} amount={summary.gstHstAmount} />
        ) : (
          <ProposalTotalTile label={`${taxLabel} (extra)`} amount={roundMoney(preTaxBid(summary) * summary.gstHstRate)} />
        )}
        <ProposalTotalTile label={summary.includeTax ? 'Total (incl. tax)' : 'Bid Price'} amount={summary.finalTotal} />
      </dl>
      <p className="quiet small">
        {lineItems.length} line items · {countLines(choices.assumptions)} assumptions · {countLines(choices.exclusions)} exclusions
      </p>
    </ProposalSettingsSection>
  );
}

export function SettingsPanel(props: SettingsPanelProps) {
  const { draft, onChoose, onCompany, onExtras } = props;
  const { choices } = draft;
  const bind = bindTo(choices, onChoose);
  const bindCompany = bindTo(draft.company, onCompany);
  const bindExtra = bindTo(draft.extras, onExtras);
  const listField = (name: 'assumptions' | 'exclusions', label: string, examples: string[]) => (
    <FormField hint={plural(countLines(choices[name]), 'item')}>
      <Textarea rows={4} aria-label={label} placeholder={examples.join('\n')} {...bind(name)} />
    </FormField>
  );
  return (
    <aside className="proposal-settings" aria-label="Proposal settings">
      <ProposalSettingsSection title="Proposal Type">
        <div className="choices">
          {PROPOSAL_TYPES.map(([proposalType, label, contents]) => (
            <label key={proposalType} className="choice">
              <input
                type="radio"
                name="proposal-type"
                checked={choices.proposalType === proposalType}
                onChange={() => onChoose({ proposalType })}
              />
              <span>
                <strong>{label}</strong>
                <small>{contents}</small>
              </span>
            </label>
          ))}
        </div>
        {choices.proposalType === 'sub' && (
          <FormField label="Trade Name">
            <Input placeholder="e.g. Mechanical / Electrical / Drywall / HVAC" {...bind('tradeName')} />
          </FormField>
        )}
      </ProposalSettingsSection>
      <ProposalSettingsSection title="Cover & Branding">
        <FormField label="Company Name">
          <Input {...bindCompany('name')} />
        </FormField>
        <FormField label="Email (FROM)">
          <Input type="email" {...bindCompany('email')} />
        </FormField>
        <FormField label="Phone">
          <Input type="tel" {...bindCompany('phone')} />
        </FormField>
        <FormField label="Address">
          <Input {...bindCompany('address')} />
        </FormField>
        <p className="quiet small">Pulled from Settings → Company. Edits here only affect this proposal.</p>
      </ProposalSettingsSection>
      <ProposalSettingsSection title="Executive Summary" subtitle="Optional letter body (defaults to a standard intro).">
        <Textarea
          rows={4}
          aria-label="Letter body"
          placeholder="Override the default cover-letter introduction..."
          {...bind('executiveSummary')}
        />
      </ProposalSettingsSection>
      <ProposalSettingsSection title="In-Scope (Assumptions)" subtitle="One per line. These appear under 'Assumptions Included'.">
        {listField('assumptions', 'Assumptions', ['Site access M-F 8am-5pm', 'Existing power adequate for tools', 'Permit fees by Owner'])}
      </ProposalSettingsSection>
      <ProposalSettingsSection title="Out-of-Scope (Exclusions)" subtitle="One per line. These appear under 'Exclusions'.">
        {listField('exclusions', 'Exclusions', ['Furniture removal', 'After-hours work', 'Asbestos remediation'])}
      </ProposalSettingsSection>
      <ProposalSettingsSection
        title="Contract Documents & Schedule"
        subtitle="Printed in Basis of Price, Contract Time and Insurance. Leave blank to print a fill-in line."
      >
        <FormField label="Drawing List">
          <Input placeholder="e.g. A-001 to A-501, S-101 to S-301, M-101, E-101" {...bindExtra('drawingList')} />
        </FormField>
        <FormField label="Specification Sections">
          <Input placeholder="e.g. Divisions 01–33 per Project Manual dated Nov 1, 2026" {...bindExtra('specSections')} />
        </FormField>
        <FormField label="Contract Time (weeks)">
          <Input
            inputMode="numeric"
            placeholder="e.g. 36"
            value={draft.extras.contractWeeks}
            onChange={event => onExtras({ contractWeeks: event.target.value.replace(/\D/g, '') })}
          />
        </FormField>
        <FormField label="CGL Limit (per occurrence)">
          <Input placeholder="e.g. $5,000,000" {...bindExtra('cglLimit')} />
        </FormField>
      </ProposalSettingsSection>
      <TermsAndValidity {...props} />
      <PriceSummary {...props} />
    </aside>
  );
}
