import { X } from 'lucide-react';
import { isBlank } from '../../../rules/values/values.ts';
import { useAppContext } from '../data/app-context.ts';
import { useStored } from '../data/stored.ts';
import { Banner } from './cards.tsx';

const REQUIRED = { company_name: 'Company name', company_address: 'Address', company_phone: 'Phone', company_email: 'Email' };

/** Asks for the company's details while documents would print without them. */
export function CompanySetupBanner({ onOpenSettings }: { onOpenSettings?: () => void }) {
  const { settings } = useAppContext();
  const [dismissed, setDismissed] = useStored<string | number>('hbk.companyBanner.dismissed', '', { session: true });
  const blank = (key: string) => isBlank(settings[key]);
  if (String(dismissed) === '1' || Object.keys(settings).length === 0) return null;
  const required = Object.entries(REQUIRED).flatMap(([key, name]) => (blank(key) ? [name] : []));
  const recommended = [blank('gst_number') && 'GST/HST #', blank('logo_url') && blank('company_logo') && 'Logo'].filter(Boolean);
  const missing = required.length > 0 ? required : recommended;
  if (missing.length === 0) return null;
  return (
    <Banner tone={required.length > 0 ? 'yellow' : 'blue'} role="status">
      <span className="cut">
        <strong>{required.length > 0 ? 'Company info incomplete:' : 'Recommended setup:'}</strong> {missing.join(' · ')}
        {required.length > 0
          ? ' — proposals will print with placeholders until set.'
          : ' — proposals will look more polished with these set.'}
      </span>
      {onOpenSettings && (
        <button type="button" className="link" onClick={onOpenSettings}>
          Open Settings
        </button>
      )}
      <button type="button" className="icon-button" aria-label="Dismiss" title="Dismiss for this session" onClick={() => setDismissed('1')}>
        <X />
      </button>
    </Banner>
  );
}
