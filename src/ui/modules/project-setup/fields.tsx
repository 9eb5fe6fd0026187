import type { Project } from '../../../contract/projects.ts';
import { TRADE_TYPES } from '../../../rules/estimating/catalogues.ts';
import { num } from '../../../rules/values/values.ts';
import {
  type Address,
  AddressAutocomplete,
  choice,
  DefaultChip,
  date,
  type Field,
  heading,
  money,
  number,
  type OwnProps,
  own,
  pick,
  shown,
  text,
} from '../../kit/index.ts';
import { offeredStatuses, PROJECT_HEALTH } from './choices.ts';
import { durationHint, type Market, regionRules, regionsOf, storeysHint, tradeHint, tradePreset } from './rules.ts';

/** A picked address fills an empty location, and moves the project to its province with the taxes and the holdback there. */
const siteAddress =
  (market: Market, regions: readonly string[]) =>
  ({ id, value, onChange, form }: OwnProps<Project>) => {
    const { location, province } = form.draft;
    const take = (place: Address) =>
      form.set({
        address: place.displayName,
        location: location?.trim() ? location : [place.city, place.province].filter(Boolean).join(', '),
        ...(place.province !== province && regions.includes(place.province) && { province: place.province }),
      });
    return (
      <AddressAutocomplete
        id={id}
        value={value}
        province={province}
        countryCode={market.toLowerCase()}
        onChange={onChange}
        onSelect={take}
      />
    );
  };

function fieldsOf(market: Market): Field<Project>[] {
  const regions = regionsOf(market);
  const rules = (project: Partial<Project>) => regionRules(project.province ?? '', market);
  const holdback = market === 'US' ? 'Retainage' : 'Holdback';
  return [
    heading('Project Identity'),
    shown('Project Code', project => project.project_code || (project.id ? '—' : 'Generating…'), { hint: 'Auto-assigned · read-only' }),
    text('name', 'Project Name', { required: 'Project name is required', placeholder: 'e.g. Bayshore Tower Cladding', wide: 'two' }),
    text('client', 'Client', { required: 'Client is required', placeholder: 'Client or GC name' }),
    text('location', 'Location', { placeholder: 'City, Province' }),
    text('site_contact', 'Site Contact', { placeholder: 'Name, phone' }),
    own(
      'address',
      'Site Address',
      siteAddress(
        market,
        regions.map(region => region.value),
      ),
      { wide: true, hint: 'Start typing — suggestions appear below. Picking one also fills Location and Province.' },
    ),

    heading('Trade & Region'),
    pick('trade_type', 'Trade Type', TRADE_TYPES, {
      placeholder: 'e.g. Cladding / Exterior, Roofing, Custom Trade…',
      wide: true,
      hint: project => tradeHint(project.trade_type),
      fills: project => tradePreset(project.trade_type, project.labour_type),
    }),
    choice('province', market === 'US' ? 'State' : 'Province', () => regions, { fills: project => rules(project).preset }),
    number('tax_rate', 'Tax Rate', { fraction: true, empty: 0, min: 0, max: 30, mark: project => `— ${rules(project).taxLabel}` }),
    number('holdback_pct', `${holdback} Rate`, {
      suffix: '%',
      empty: 0,
      mark: project => (
        <DefaultChip
          kind="province"
          title={`From ${project.province} preset — ${rules(project).legislation}. Override if your contract differs.`}
        />
      ),
      hint: project => `${project.province} default: ${rules(project).preset.holdback_pct}%`,
      check: ({ holdback_pct }) => (num(holdback_pct) < 0 || num(holdback_pct) > 50) && `${holdback} must be between 0 and 50%`,
    }),

    heading('Financials'),
    money('contract_value', 'Contract Value', {
      min: 0,
      placeholder: 'Optional',
      hint: 'Optional. Seeds BAC for EVM until budget lines are added.',
    }),
    money('budget', 'Budget', { placeholder: 'Optional', check: ({ budget }) => num(budget) < 0 && 'Must be 0 or more' }),
    number('building_stories', 'Building Stories', {
      whole: true,
      empty: 0,
      min: 0,
      max: 200,
      placeholder: '0 = unknown',
      write: stored => (stored ? String(stored) : ''),
      hint: project => storeysHint(project.building_stories),
    }),

    heading('Schedule & Status'),
    date('start_date', 'Start Date', { required: 'Start date is required', hint: 'Anchors the EVM baseline' }),
    date('end_date', 'End Date', {
      hint: project => durationHint(project.start_date, project.end_date),
      check: ({ start_date, end_date }) => start_date && end_date && end_date < start_date && 'End date cannot be before start date',
    }),
    number('progress', 'Progress', {
      suffix: '%',
      check: ({ progress }) => (num(progress) < 0 || num(progress) > 100) && '0–100',
    }),
    choice('status', 'Status', () => offeredStatuses()),
    choice('health', 'Health', PROJECT_HEALTH, { wide: 'two' }),
    text('notes', 'Notes', { rows: 2, placeholder: 'Scope summary, special conditions, key contacts…' }),
  ];
}

export const projectFields: Record<Market, Field<Project>[]> = { CA: fieldsOf('CA'), US: fieldsOf('US') };
