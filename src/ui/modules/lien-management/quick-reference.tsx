import { CircleCheck, ClipboardList, CreditCard, Landmark, Lock, type LucideIcon, Megaphone, Scale, Zap } from 'lucide-react';
import type { LienLawProfile } from '../../../rules/law/jurisdictions.ts';
import { Collapsible } from '../../kit/index.ts';

function promptPayment({ promptDays, subDays }: LienLawProfile): string {
  if (!promptDays) return 'No prompt-payment legislation in force — contract terms govern';
  return `Owner pays within ${promptDays} days of proper invoice${subDays ? `; contractor pays subs within ${subDays} days of receipt` : ''}`;
}

export function LienQuickReference({ law }: { law: LienLawProfile }) {
  const { isON, lienDays, holdbackPeriod, lienNote, holdbackPct, disputeDays, adjudication } = law;
  const from = isON ? ' from publication of Certificate of SP or last supply' : '';
  const rows: [LucideIcon, string, string | false][] = [
    [Scale, 'Basic Lien Period', `${lienDays} days${from}${lienNote && ` — ${lienNote}`}`],
    [ClipboardList, 'Certification of SP', isON && 'Published within 7 days of date of Substantial Performance'],
    [CreditCard, 'Prompt Payment', promptPayment(law)],
    [Lock, 'Statutory Holdback', `${holdbackPct}% of the price of services and materials supplied`],
    [CircleCheck, 'Holdback Release', `After ${holdbackPeriod.name} period expires AND no liens have been registered`],
    [Megaphone, 'Dispute Period', Boolean(disputeDays) && `Owner notice of non-payment within ${disputeDays} days of proper invoice`],
    [Landmark, 'Lien Registration', 'Must be registered on title before lien period expires'],
    [
      Zap,
      'Adjudication',
      adjudication
        ? 'Statutory adjudication available for payment disputes'
        : 'No statutory adjudication — court or contract dispute process',
    ],
  ];
  return (
    <Collapsible
      summary={
        <strong>
          {law.statute} ({law.code}) — Quick Reference
        </strong>
      }
    >
      <dl className="reference">
        {rows.map(
          ([Icon, label, value]) =>
            value && (
              <div key={label}>
                <dt>
                  <Icon aria-hidden="true" /> {label}
                </dt>
                <dd>{value}</dd>
              </div>
            ),
        )}
      </dl>
    </Collapsible>
  );
}
