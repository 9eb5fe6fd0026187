import { Printer, Scale } from 'lucide-react';
import { lienLawProfile } from '../../../rules/law/jurisdictions.ts';
import { addDaysIso, mediumDate, todayIso } from '../../../rules/values/dates.ts';
import { dollars } from '../../../rules/values/money.ts';
import { api } from '../../api.ts';
import {
  Banner,
  choice,
  company,
  companyMoney,
  date,
  FormPanel,
  money,
  type Project,
  printTable,
  type RecordList,
  register,
  text,
} from '../../kit/index.ts';
import { LIEN_STATUSES } from './choices.ts';
import { deadlineTone, type Lien, lienChecks, PERFECTION_DAYS } from './rules.ts';

const printRegister = (rows: readonly Lien[], { context, inOrder }: RecordList<Lien, { project?: Project }>) =>
  printTable({
    title: 'Lien Register',
    project: context.project,
    topic: 'lien',
    rows: inOrder(rows),
    columns: [
      { key: 'registry_number', label: 'Lien #' },
      { key: 'claimant', label: 'Claimant' },
      { key: 'amount', label: 'Amount', align: 'right', as: companyMoney },
      { key: 'date_filed', label: 'Filed' },
      { key: 'expiry_date', label: 'Expiry' },
      { key: 'status', label: 'Status' },
    ],
  });

const PerfectionHint = ({ filed }: { filed: string }) => (
  <Banner tone="yellow">
    <div>
      <strong>Next deadline after preserving (filed {filed})</strong>
      <p>
        Perfect by (earliest possible) <strong>{addDaysIso(filed, PERFECTION_DAYS)}</strong>
      </p>
      <p className="small">Filed + 90 days · ON s. 36 — actual deadline is 90 days after the last day the lien could be preserved</p>
      <i className="small">Ontario rule shown. Other provinces differ — see Settings → Laws & Rates. Counsel review required.</i>
    </div>
  </Banner>
);

export const LienRegister = register(
  { list: api.getLiens, save: api.saveLien, remove: api.deleteLien },
  {
    title: 'Lien Register',
    host: props => (
      <FormPanel {...props} saveDisabled={props.form.problems.length > 0} title={`${props.title} · table stays visible below`} />
    ),
    fields: [
      company('claimant', 'Claimant Name', {}, { short: 'Claimant', required: true, placeholder: 'Company / Person' }),
      money('amount', 'Amount ($)', { short: 'Amount', required: true, placeholder: '0.00' }),
      text('registry_number', 'Lien Number', { short: 'Lien #', placeholder: 'LT-2024-00001' }),
      date('date_filed', 'Date Filed'),
      date('expiry_date', 'Expiry Date', { short: 'Expiry' }),
      choice('status', 'Status', LIEN_STATUSES),
      text('property_address', 'Property Address', { short: 'Property', wide: true }),
      text('notes', 'Notes', { rows: 2 }),
    ],
    blank: { status: 'filed' },
    checks: lienChecks(todayIso),
    extra: ({ draft, problems, context }) => (
      <>
        {problems.length > 0 && (
          <Banner tone="red" role="status">
            <span>
              <strong>Cannot save yet:</strong> {problems.join(' · ')}
            </span>
          </Banner>
        )}
        {draft.date_filed && lienLawProfile(context.project?.province).isON && <PerfectionHint filed={draft.date_filed} />}
      </>
    ),
    columns: [
      'registry_number',
      'claimant',
      { key: 'amount', as: amount => (amount ? dollars(amount, 2, 3) : '—') },
      { key: 'date_filed', as: mediumDate },
      { key: 'expiry_date', show: lien => <strong>{mediumDate(lien.expiry_date)}</strong>, tone: lien => deadlineTone(lien.expiry_date) },
      { key: 'status', inline: true },
      'property_address',
      { key: 'notes', tone: () => 'gray' },
    ],
    buttons: [{ label: 'Print', icon: <Printer />, reads: true, run: printRegister }],
    texts: {
      add: 'New lien claim',
      addButton: 'Add Lien',
      closeButton: 'Cancel',
      edit: 'Edit lien',
      save: lien => (lien ? 'Save changes' : 'Save Lien'),
      added: 'Lien recorded',
      updated: 'Lien recorded',
      notSaved: error => `Failed to save lien: ${error || 'unknown'}`,
      remove: lien => ({
        title: 'Delete Lien',
        message: `Delete lien #${lien.registry_number || lien.id} from ${lien.claimant}?`,
        danger: true,
      }),
      deleted: 'Lien deleted',
      notDeleted: 'Delete failed',
      empty: { icon: <Scale />, title: 'No liens registered', message: 'No liens on record for this project.' },
    },
  },
);
