import { useState } from 'react';
import { defaultRegion } from '../../../../rules/projects/regions.ts';
import {
  choice,
  heading,
  Input,
  type OwnProps,
  own,
  type Settings,
  type SettingValues,
  settingsForm,
  text,
  toast,
} from '../../../kit/index.ts';
import { US_STATE_CHOICES } from '../../../shared/projects/regions.ts';
import { COMPANY_ROLES, inCanada, inUnitedStates, SETTINGS_PROVINCES } from '../choices.ts';
import { coordinatesText, readCoordinates } from '../rules.ts';
import { LogoField, SignatureField } from './pictures.tsx';

const WeatherCityField = ({ id, value, onChange, form }: OwnProps<SettingValues>) => (
  <Input
    id={id}
    value={value ?? ''}
    placeholder={String(form.draft['company_city'] || 'e.g. Toronto')}
    onChange={event => onChange(event.target.value)}
  />
);

/** One field for the latitude and longitude settings. They change only when the text is a complete pair or empty. */
function CoordinatesField({ id, form }: OwnProps<SettingValues>) {
  const [typed, setTyped] = useState<string>();
  const refuseNonPair = () => {
    const refused = typed !== undefined && !readCoordinates(typed);
    if (refused) toast.error(`"${typed.trim()}" is not a pair of coordinates`);
    return refused;
  };
  return (
    <Input
      id={id}
      placeholder="43.6532, -79.3832"
      value={typed ?? coordinatesText(form.draft['weather_lat'], form.draft['weather_lng'])}
      onChange={({ target }) => {
        setTyped(target.value);
        const pair = readCoordinates(target.value);
        if (pair) form.set(pair);
      }}
      // Enter would save the form without this text and report success.
      onKeyDown={event => event.key === 'Enter' && refuseNonPair() && event.preventDefault()}
      onBlur={() => {
        refuseNonPair();
        setTyped(undefined);
      }}
    />
  );
}

function weatherHint({ weather_city, company_city }: Partial<SettingValues>): string {
  if (weather_city) return 'Geocoded via Open-Meteo — accurate to within a few km.';
  return company_city
    ? `Falling back to Company City: ${company_city}`
    : 'No city set — falling back to IP-based location (often inaccurate).';
}

export const CompanyProfilePanel = settingsForm('Company Profile', {
  help: {
    title: 'What is Company Profile?',
    paragraphs: [
      'Your profile is shown on every printed document: invoices, progress claims, bid forms, transmittal letters and reports.',
      'The logo shows in the headers and the digital signature at the foot of printed documents. The primary contact is the person whose name and title are printed beside the signature.',
      'A PNG with a transparent background gives the best print of both images.',
    ],
  },
  fields: [
    own('logo_path', 'Company Logo', LogoField, { wide: true, hint: 'PNG, JPG, or SVG. Appears on documents and reports.' }),
    choice('company_role', 'Company Role', COMPANY_ROLES, {
      wide: true,
      hint: 'Drives which workflows the app surfaces by default. You can change this any time.',
    }),
    text('company_name', 'Company Name', { placeholder: 'Your Company Name' }),
    text('company_tagline', 'Tagline / Slogan', { placeholder: "Canada's Premier Cladding Specialists" }),
    text('company_address', 'Address', { rows: 2, placeholder: '123 Main St, Suite 100' }),
    text('company_city', 'City', { placeholder: 'Ottawa' }),
    choice('company_province', 'Province', SETTINGS_PROVINCES, { when: inCanada }),
    choice('company_province', 'State', US_STATE_CHOICES, { when: inUnitedStates }),
    text('company_postal', 'Postal Code', { placeholder: 'K1A 0A6' }),
    text('company_phone', 'Phone', { type: 'tel', placeholder: '613-555-0100' }),
    text('company_email', 'Email', { type: 'email', placeholder: 'info@yourcompany.example' }),
    text('company_website', 'Website', { placeholder: 'www.yourcompany.example' }),

    heading('Weather Location', {
      hint: "Pins the landing-page weather badge to a specific city. Leave blank to fall back to Company City above, or to approximate IP geolocation if that's also blank.",
    }),
    own('weather_city', 'City for Weather', WeatherCityField, { hint: weatherHint }),
    own('weather_lat', 'Exact Coordinates (optional)', CoordinatesField, {
      hint: "If you want pin-perfect accuracy, paste 'lat, lng' (e.g. 43.6532, -79.3832). Overrides City when set.",
    }),

    heading('Primary Contact / Estimator'),
    text('contact_name', 'Name', { placeholder: 'Alex Martin' }),
    text('contact_title', 'Title', { placeholder: 'Senior Estimator' }),
    text('contact_phone', 'Direct Phone', { type: 'tel', placeholder: '613-555-0101' }),
    text('contact_email', 'Direct Email', { type: 'email', placeholder: 'alex@yourcompany.example' }),
    own('signature_path', 'Digital Signature', SignatureField, { wide: true }),

    heading('Payment Certifier'),
    text('certifier_name', 'Certifier Name'),
    text('certifier_firm', 'Certifier Firm'),
    text('certifier_title', 'Certifier Title', { placeholder: 'Payment Certifier' }),
  ],
  alsoSaves: ['weather_lng'],
  defaults: values => ({ company_role: 'gc', company_province: defaultRegion(values as Settings) }),
  saveLabel: 'Save Profile',
});
