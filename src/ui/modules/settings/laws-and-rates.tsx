import { Check, ExternalLink, Minus, Scale } from 'lucide-react';
import { lienRulesMeta, taxRulesMeta } from '../../../data/law/jurisdictions.ts';
import { jurisdictionRows, rulesChangelog } from '../../../rules/law/jurisdictions.ts';
import { mediumDate } from '../../../rules/values/dates.ts';
import { api } from '../../api.ts';
import { act, Badge, Banner, type Column, SettingsSection, Table } from '../../kit/index.ts';

const JURISDICTIONS = jurisdictionRows().map((row, index) => ({ ...row, id: index + 1 }));
type Jurisdiction = (typeof JURISDICTIONS)[number];

const InForce = ({ yes, text }: { yes: boolean; text: string }) => (
  <Badge tone={yes ? 'green' : 'gray'}>
    {yes ? <Check /> : <Minus />}
    {text}
  </Badge>
);

const SourceLinks = ({ links }: Pick<Jurisdiction, 'links'>) => (
  <span className="sources">
    {links.map(({ label, url }) => (
      <button
        key={label}
        type="button"
        className="link"
        title={url}
        onClick={event => {
          event.stopPropagation();
          void act(() => api.openExternal(url));
        }}
      >
        {label} <ExternalLink aria-hidden="true" />
      </button>
    ))}
  </span>
);

const COLUMNS: Column<Jurisdiction>[] = [
  {
    key: 'name',
    label: 'Jurisdiction',
    fit: true,
    show: ({ name, code }) => (
      <>
        {name} <span className="quiet">{code}</span>
      </>
    ),
  },
  { key: 'taxLabel', label: 'Sales tax', fit: true },
  { label: 'Holdback', align: 'right', value: row => Number.parseFloat(row.holdback), show: row => <strong>{row.holdback}</strong> },
  { key: 'lienDays', label: 'Lien period', align: 'right', as: days => (days ? `${days} days` : '—') },
  {
    key: 'promptPayment',
    label: 'Prompt payment',
    fit: true,
    show: row => <InForce yes={row.promptPayment !== 'Not in force'} text={row.promptPayment} />,
  },
  {
    label: 'Adjudication',
    fit: true,
    sort: false,
    show: row => <InForce yes={row.adjudication} text={row.adjudication ? 'Available' : 'No'} />,
  },
  { label: 'Official sources', sort: false, show: row => <SourceLinks links={row.links} /> },
];

function JurisdictionNotes({ citation, lienNote, ppNote }: Jurisdiction) {
  const notes = Object.entries({ 'Statute:': citation, 'Lien period:': lienNote, 'Prompt payment:': ppNote }).filter(([, text]) => text);
  return notes.map(([label, text]) => (
    <p key={label}>
      <strong>{label}</strong> {text}
    </p>
  ));
}

export const LawsRatesTab = () => (
  <>
    <SettingsSection
      title="Laws & Rates"
      icon={<Scale />}
      line="The sales-tax, holdback, lien and prompt-payment rules the app calculates with — and the official source for each. Click a jurisdiction for details."
      aside={
        <div className="versions quiet small">
          <p>{`Lien rules v${lienRulesMeta.version} · verified ${mediumDate(lienRulesMeta.lastVerifiedDate)}`}</p>
          <p>{`Tax rules v${taxRulesMeta.version} · verified ${mediumDate(taxRulesMeta.lastVerifiedDate)}`}</p>
        </div>
      }
    >
      <Banner tone="yellow">
        Calculation aid, not legal advice. Laws change — always confirm deadlines against the official source and talk to a construction
        lawyer before relying on them.
      </Banner>
      <Table label="Jurisdictions" columns={COLUMNS} data={JURISDICTIONS} under={row => <JurisdictionNotes {...row} />} />
    </SettingsSection>
    <SettingsSection title="Rule updates">
      <ol className="stack">
        {rulesChangelog().map(({ date, source, version, changes }) => (
          <li key={`${source} ${version}`}>
            <strong>{mediumDate(date)}</strong> <Badge tone="blue">{source}</Badge> <span className="quiet">v{version}</span>
            <p>{changes}</p>
          </li>
        ))}
      </ol>
    </SettingsSection>
  </>
);
