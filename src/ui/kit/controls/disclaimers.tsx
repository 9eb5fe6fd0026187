import { Info, TriangleAlert } from 'lucide-react';

const TEXTS = {
  tax: 'Tax calculations (GST/HST/PST, T5018, WSIB/WCB) are provided as a calculation aid only and do not constitute tax advice. Rates change. Verify current rates with the Canada Revenue Agency and your provincial authority, and have all filings reviewed by a Chartered Professional Accountant before submission.',
  lien: "Lien deadlines and holdback releases shown here are calculation aids only and do not constitute legal advice. Provincial Construction Lien / Builders' Lien legislation varies and is amended over time. Confirm every deadline with a lawyer licensed in the relevant jurisdiction before filing or releasing funds.",
  contract:
    'Contract templates and clauses produced by this Software are starting points only. They are not a substitute for legal advice. Have every contract reviewed by a construction lawyer in the jurisdiction where the work is performed before signing.',
  invoice:
    'Invoice totals depend on the rates, taxes, and quantities entered. Verify all amounts and tax registration numbers before sending. This Software does not transmit invoices to the Canada Revenue Agency.',
  schedule:
    'Schedule projections are based on the dates and dependencies you have entered. Critical-path durations are estimates only and do not guarantee project completion dates.',
  financial:
    'Financial projections, EVM forecasts, and cash-flow estimates are calculated from your entered data. They are not audited figures and should not be relied upon for financial reporting without review by a qualified accountant.',
  safety:
    'WHMIS / safety information is reproduced from authoritative sources but may not reflect the latest regulatory changes. Always consult the current Material Safety Data Sheet (SDS) and the Occupational Health and Safety Authority for your province.',
  proposal:
    'Proposal pricing is based on the assumptions and exclusions stated within. Final contract pricing is subject to scope verification and acceptance by the parties. This is not a binding offer until executed under a formal contract.',
  generic:
    'Output produced by Tessaline is provided as a calculation aid only and does not constitute legal, accounting, tax, or engineering advice. Independent professional review is required before any filing, payment, or contract execution.',
};

export type Topic = keyof typeof TEXTS;

export const disclaimerText = (topic?: string | null): string =>
  topic && Object.hasOwn(TEXTS, topic) ? TEXTS[topic as Topic] : TEXTS.generic;

/** The liability note of a topic on the screen. */
export const Disclaimer = ({ kind = 'generic', variant = 'compact' }: { kind?: Topic; variant?: 'compact' | 'banner' }) => (
  <aside className={variant === 'banner' ? 'disclaimer tone-yellow' : 'disclaimer'} role="note" aria-label="Liability disclaimer">
    {variant === 'banner' ? <TriangleAlert aria-hidden="true" /> : <Info aria-hidden="true" />}
    <span>
      <strong>Disclaimer:</strong> {disclaimerText(kind)}
    </span>
  </aside>
);
