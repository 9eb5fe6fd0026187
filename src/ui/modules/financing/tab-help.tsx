import { ArrowLeftRight, Calculator, ChartColumn, FilePen, HandCoins, Info, ReceiptText } from 'lucide-react';
import type { ReactNode } from 'react';
import { Collapsible } from '../../kit/index.ts';

const TabHelpBox = ({ children }: { children: ReactNode }) => (
  <Collapsible
    className="financing-help no-print"
    summary={
      <>
        <Info aria-hidden="true" /> How this tab works
      </>
    }
  >
    {children}
  </Collapsible>
);

const CONNECTIONS = [
  [Calculator, 'Estimating', 'Bid Price → Contract Value (Project Setup)'],
  [ChartColumn, 'Cost Control', 'MasterFormat Budget → Revised Budget & Actual Cost here'],
  [HandCoins, 'AR (Progress Claims)', 'Revenue in Accounts Summary & GL Credits'],
  [ReceiptText, 'AP (Invoices)', 'ITC in Tax Summary & GL Debits'],
  [ArrowLeftRight, 'Cost Entries', 'Live Actual Cost (Cash Gap formula)'],
  [FilePen, 'Change Orders', 'Approved COs adjust Revised Budget in Cost Control'],
] as const;

export const OverviewHelp = () => (
  <TabHelpBox>
    <p>
      <strong>How Finance & Accounting connects to other modules:</strong>
    </p>
    {CONNECTIONS.map(([Icon, term, leadsTo]) => (
      <p key={term} className="line">
        <Icon aria-hidden="true" />
        <strong>{term}</strong> → {leadsTo}
      </p>
    ))}
    <p>
      <strong>Cash Gap</strong> = Live Actual Cost − Total Drawn | <strong>Net Tax</strong> = Tax Collected (AR) − ITC Paid (AP) |{' '}
      <strong>Gross Profit</strong> = Revenue − Expenses
    </p>
  </TabHelpBox>
);

export const SourcesHelp = () => (
  <TabHelpBox>
    <p>
      <strong>Financing Sources</strong> are the funding pools for your project — construction loans, equity, grants, bonds, etc.
    </p>
    <p>
      <strong>Drawn to Date</strong> is auto-calculated from all Approved + Funded draws against this source (in Draw Schedule tab). It
      cannot be manually edited.
    </p>
    <p>
      <strong>Available</strong> = Total Facility − Drawn to Date. If negative, you have over-drawn this source.
    </p>
    <p>
      <strong>Interest Rate</strong>: enter as a percentage (e.g., 6.5 for 6.5%). Stored internally as decimal.
    </p>
  </TabHelpBox>
);

export const DrawsHelp = () => (
  <TabHelpBox>
    <p>
      <strong>Draw Schedule</strong> records each draw request submitted to your lender. Only <strong>Approved</strong> and{' '}
      <strong>Funded</strong> draws count toward the "Total Drawn" KPI and reduce available credit.
    </p>
    <p>
      <strong>Statuses:</strong> Pending → Submitted (sent to lender) → Approved (lender approved) → Funded (money received) | Rejected.
    </p>
    <p>
      <strong>Draw number</strong> is sequential — match it to the lender's draw certificate. Upload the certificate PDF using the "Upload
      Draw Certificate" button.
    </p>
    <p>
      <strong>Connected to:</strong> Financing Sources (drawn_to_date), General Ledger (funded draws appear as Cash/Loan credits).
    </p>
  </TabHelpBox>
);
