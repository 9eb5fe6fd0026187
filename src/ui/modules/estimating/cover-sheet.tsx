import { type Estimate, estimateValidUntil } from '../../../rules/estimating/tree.ts';
import { formatTaxLabel, getAllProvinces, getAllUSStates, isState } from '../../../rules/law/tax.ts';
import { addDaysIso } from '../../../rules/values/dates.ts';
import { plural } from '../../../rules/values/text.ts';
import { num } from '../../../rules/values/values.ts';
import {
  AddressAutocomplete,
  appContext,
  Badge,
  FormField,
  Input,
  NumberInput,
  option,
  refuseIncompleteDate,
  StatusBadge,
  Textarea,
  useStored,
} from '../../kit/index.ts';
import { ESTIMATE_STATUSES } from './choices.ts';
import { Choice, Editable } from './controls.tsx';
import { patchEstimate } from './edits.ts';
import { suggestAccessEquipment } from './rules.ts';
import { useEditor, useEditorState } from './store.ts';

const regionOption = ({ code, label }: { code: string; label: string }) => option(code, `${code} — ${label}`);
const PROVINCES = getAllProvinces().map(regionOption);
const STATES = getAllUSStates().map(regionOption);

const notNegative = (value: number | null) => value && Math.max(0, value);

function summaryOf(estimate: Estimate): Record<string, string | null> {
  const { building_height_ft: height, storeys } = estimate;
  return {
    'Estimate #': estimate.estimate_number || 'Generating…',
    Project: estimate.project_name,
    Client: estimate.client_name,
    Height: [height && `${height} ft`, storeys && plural(num(storeys), 'storey')].filter(Boolean).join(' · '),
    'Estimate Date': estimate.estimate_date,
    'Valid Until': estimateValidUntil(estimate),
    'Tax Regime': isState(estimate.province) ? null : formatTaxLabel(estimate.province || 'ON'),
  };
}

function AccessEquipment({ estimate }: { estimate: Estimate }) {
  const suggestion = suggestAccessEquipment({ heightFt: estimate.building_height_ft, storeys: estimate.storeys });
  if (!suggestion) return null;
  const { lift, hoist, crane, estimated, workingHeightFt } = suggestion;
  return (
    <p className="access-equipment">
      <Badge tone="yellow">Access equipment</Badge>
      <span>
        Lift: <strong>{lift}</strong>
      </span>
      {hoist && <span>{hoist}</span>}
      {crane && <span>{crane}</span>}
      <span className="quiet">
        {estimated ? `~${workingHeightFt} ft (from storeys)` : `${workingHeightFt} ft working height`} · price it in GC → Access Equipment
      </span>
    </p>
  );
}

type TextField = 'name' | 'project_name' | 'project_type' | 'client_name' | 'client_contact' | 'prepared_by';

function CoverFields({ estimate }: { estimate: Estimate }) {
  const { change } = useEditor();
  const patch = (fields: Partial<Estimate>) => change(patchEstimate(fields));
  const { estimate_date, expiry_date } = estimate;
  const validDays = num(estimate.valid_days);
  const automaticExpiry = validDays ? addDaysIso(estimate_date, validDays) : null;
  const isOverridden = expiry_date && automaticExpiry && expiry_date !== automaticExpiry;

  const textField = (key: TextField, label: string, placeholder?: string) => (
    <FormField label={label} required={key === 'name'}>
      <Input placeholder={placeholder} value={estimate[key] ?? ''} onChange={event => patch({ [key]: event.target.value })} />
    </FormField>
  );
  return (
    <div className="cover-fields">
      {textField('name', 'Estimate Name', 'e.g. Tower 5 — Cladding Bid')}
      {textField('project_name', 'Project Name')}
      {textField('project_type', 'Project Type', 'Commercial')}
      <FormField label="Status">
        <Choice value={estimate.status || 'Draft'} options={ESTIMATE_STATUSES.options} onChange={status => patch({ status })} />
      </FormField>
      <FormField label="Location">
        <AddressAutocomplete
          placeholder="Type to search address or city"
          value={estimate.location ?? ''}
          province={estimate.province}
          onChange={location => patch({ location })}
          onSelect={place => patch({ location: place.displayName })}
        />
      </FormField>
      <FormField label="Province (drives tax)">
        <Choice
          value={estimate.province || 'ON'}
          options={appContext().settings['market'] === 'US' ? STATES : PROVINCES}
          onChange={province => patch({ province })}
        />
      </FormField>
      {textField('client_name', 'Client Name')}
      {textField('client_contact', 'Client Contact', 'Phone or email')}
      {textField('prepared_by', 'Prepared By')}
      <FormField label="Estimate Date">
        <Input
          type="date"
          value={estimate_date ?? ''}
          onChange={({ target: { value } }) =>
            patch({ estimate_date: value, expiry_date: validDays ? addDaysIso(value, validDays) : expiry_date })
          }
        />
      </FormField>
      <FormField label="Valid (days)">
        <NumberInput
          whole
          placeholder="30"
          value={validDays || null}
          onChange={days => patch({ valid_days: days ?? 0, expiry_date: addDaysIso(estimate_date, days) })}
        />
      </FormField>
      <FormField label="Expires" hint={isOverridden ? `Manual override (auto: ${automaticExpiry}). Clear to revert.` : undefined}>
        <Input
          type="date"
          title="Auto = Estimate Date + Valid days. Edit to override."
          value={expiry_date || automaticExpiry || ''}
          onChange={event => patch({ expiry_date: event.target.value || automaticExpiry })}
        />
      </FormField>
      <FormField label="Height (ft)">
        <NumberInput
          placeholder="To roof / parapet"
          value={estimate.building_height_ft}
          onChange={height => patch({ building_height_ft: notNegative(height) })}
        />
      </FormField>
      <FormField label="Storeys">
        <NumberInput whole placeholder="e.g. 3" value={estimate.storeys} onChange={storeys => patch({ storeys: notNegative(storeys) })} />
      </FormField>
      <AccessEquipment estimate={estimate} />
      <FormField label="Internal Notes" wide>
        <Textarea
          rows={1}
          placeholder="Internal only — not printed on the proposal."
          value={estimate.notes ?? ''}
          onChange={event => patch({ notes: event.target.value })}
        />
      </FormField>
    </div>
  );
}

export function CoverSheet() {
  const estimate = useEditorState(state => state.tree.estimate);
  const [folded, setFolded] = useStored('hbk.est.coverCollapsed', estimate.name ? 1 : 0);
  // A hidden date that was refused would be printed as it was before.
  const toggle = () => refuseIncompleteDate() || setFolded(folded ? 0 : 1);
  return (
    <section className="card cover-sheet" aria-label="Estimate Cover Sheet">
      <header>
        <h2>Estimate Cover Sheet</h2>
        <StatusBadge status={estimate.status || 'Draft'} of={ESTIMATE_STATUSES} />
        <Badge>{estimate.version || 'Rev 1'}</Badge>
        <button type="button" aria-expanded={!folded} onClick={toggle} data-no-print>
          {folded ? 'Show' : 'Hide'}
        </button>
      </header>
      <button type="button" className="cover-strip" title={folded ? 'Show cover sheet fields' : 'Hide cover sheet fields'} onClick={toggle}>
        {Object.entries(summaryOf(estimate)).map(([caption, value]) => (
          <span key={caption}>
            <small>{caption}</small>
            <strong className="cut" title={value || undefined}>
              {value || '—'}
            </strong>
          </span>
        ))}
      </button>
      {!folded && (
        <Editable>
          <CoverFields estimate={estimate} />
        </Editable>
      )}
    </section>
  );
}
