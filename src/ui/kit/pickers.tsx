import { useEffect, useMemo, useState } from 'react';
import type { Id } from '../../contract/operation.ts';
import { api } from '../api.ts';
import { outcomeOf } from './act.tsx';
import { Combobox, type ComboboxProps } from './combobox.tsx';
import { type CompanyRecord, knownCompanies } from './companies.ts';
import { mergeCustomOptions } from './match.ts';
import { useRead } from './read.ts';

const ALL_SCOPES: string[] = [];

type Picker = Omit<ComboboxProps, 'options' | 'onPick'>;

export function ScopeCombobox({ extraScopes = [], ...rest }: Picker & { extraScopes?: readonly string[] }) {
  const options = useMemo(() => mergeCustomOptions(extraScopes.map(scope => scope.trim()).filter(Boolean), ALL_SCOPES), [extraScopes]);
  return <Combobox placeholder="Type or search scope…" customLabel="Using custom scope" {...rest} options={options} />;
}

export interface CompanyPicker extends Picker {
  /** Called when a known company is chosen, never in the middle of typing. */
  onPick?: (company: CompanyRecord) => void;
  /** Adds the subcontractors and contacts of this project. */
  projectId?: Id;
}

export function CompanyCombobox({ onPick, projectId, ...rest }: CompanyPicker) {
  const { data: vendors } = useRead(api.getVendors);
  const { data: subcontractors } = useRead(api.getSubcontractors, projectId);
  const { data: contacts } = useRead(api.getContacts, projectId);
  const companies = useMemo(() => knownCompanies({ vendors, subcontractors, contacts }), [vendors, subcontractors, contacts]);
  const names = useMemo(() => companies.map(company => company.name), [companies]);
  return (
    <Combobox
      placeholder="Type or search companies…"
      customLabel="New company (not in Vendor List / Directory):"
      {...rest}
      options={names}
      onPick={picked => {
        const company = companies.find(one => one.name === picked.value);
        if (company) onPick?.(company);
      }}
    />
  );
}

export interface Place {
  displayName: string;
  street: string;
  city: string;
  /** Two-letter code. */
  province: string;
  postalCode: string;
  countryCode: string;
}

const PROVINCES: Record<string, string> = {
  alberta: 'AB',
  'british columbia': 'BC',
  manitoba: 'MB',
  'new brunswick': 'NB',
  'newfoundland and labrador': 'NL',
  'nova scotia': 'NS',
  'northwest territories': 'NT',
  nunavut: 'NU',
  ontario: 'ON',
  'prince edward island': 'PE',
  quebec: 'QC',
  saskatchewan: 'SK',
  yukon: 'YT',
};
const codeOf = (name: string) => PROVINCES[name.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()] ?? name;

interface Found {
  displayName: string;
  houseNumber: string;
  street: string;
  city: string;
  /** The name in full. */
  province: string;
  postalCode: string;
  countryCode: string;
}

export interface AddressProps extends Omit<Picker, 'free' | 'customLabel'> {
  onSelect?: (place: Place) => void;
  /** Searches in this province first. */
  province?: string | null;
  countryCode?: string;
}

/** A street address with suggestions, asked for after three letters and a pause. What was typed stays when the search fails. */
export function AddressAutocomplete({ onSelect, province, countryCode, onChange, ...rest }: AddressProps) {
  const [places, setPlaces] = useState<Place[]>([]);
  const [query, setQuery] = useState('');
  useEffect(() => {
    if (query.trim().length < 3) return setPlaces([]);
    let wanted = true;
    const timer = setTimeout(async () => {
      const outcome = outcomeOf(await api.geocodeSearch({ query, province: province ?? undefined, countryCode }).catch(() => []));
      if (!wanted || !outcome.ok) return;
      setPlaces(
        (outcome.value as Found[]).map(found => ({
          displayName: found.displayName,
          street: [found.houseNumber, found.street].filter(Boolean).join(' '),
          city: found.city,
          province: codeOf(found.province),
          postalCode: found.postalCode,
          countryCode: found.countryCode,
        })),
      );
    }, 350);
    return () => {
      wanted = false;
      clearTimeout(timer);
    };
  }, [query, province, countryCode]);
  const options = useMemo(() => places.map((place, at) => ({ value: at, label: place.displayName })), [places]);
  return (
    <Combobox
      placeholder="Start typing an address…"
      {...rest}
      matched
      options={options}
      onChange={text => {
        setQuery(text);
        onChange(text);
      }}
      onPick={picked => {
        const place = places[Number(picked.value)]!;
        setQuery('');
        onChange(place.street || place.displayName);
        onSelect?.(place);
      }}
    />
  );
}
