import { productIdentity } from '../../../../data/product.ts';
import { longDate } from '../../../../rules/values/dates.ts';
import type { Tone } from '../../../kit/index.ts';

export interface LegalNotice {
  title: string;
  tone: Tone;
  paragraphs: string[];
}

const { displayName, legalEntityName, privacyOfficerEmail } = productIdentity;

export const legalNotices = (today: Date): LegalNotice[] => [
  {
    title: '⚠ General Disclaimer',
    tone: 'yellow',
    paragraphs: [
      `${displayName} is provided as is, without warranties of any kind. The accuracy of its calculations and reports is not guaranteed, and it is no substitute for legal, accounting or engineering advice.`,
      `${legalEntityName} is not liable for indirect or consequential damages. Verify figures, contract terms, tax filings, lien deadlines and compliance with qualified professionals.`,
      `© ${today.getFullYear()} ${legalEntityName}. All rights reserved.`,
    ],
  },
  {
    title: 'Tax & Financial Disclaimer',
    tone: 'orange',
    paragraphs: [
      'Tax figures (HST, GST, PST, QST, RST) follow published provincial rates and are estimates. Verify them with the CRA or a tax professional; nothing here is tax advice.',
      'Earned-value figures are estimates. Holdback figures are indicative: the Construction Act, R.S.O. 1990, c. C.30 governs.',
    ],
  },
  {
    title: 'Ontario Construction Act Compliance Note',
    tone: 'purple',
    paragraphs: [
      'These features help with the Construction Act, R.S.O. 1990, c. C.30, as amended in 2017: statutory holdback tracking (10% basic holdback); lien expiry reminders (60 days from publication of the certificate of substantial performance); CCDC references and billing periods; and progress claims that fit the payment cycles of owner, contractor and subcontractor.',
      'Consult an Ontario construction lawyer: a lien that is not perfected in time is lost.',
    ],
  },
  {
    title: 'Privacy Policy',
    tone: 'green',
    paragraphs: [
      `Last Updated: ${longDate(today)}`,
      'We are committed to protecting your privacy under PIPEDA (S.C. 2000, c. 5) and provincial privacy law.',
      'Data storage: all project data stays on this device, except what you send with Cloud Sync. We do not share it with third parties, and what you enter is used only to run the features you use.',
      'Email: your SMTP credentials are kept in the local database and used only for the messages you ask to send.',
      `Your rights: you may access, correct and delete your data at any time. Write to ${privacyOfficerEmail} for help.`,
      'Backups: you are responsible for keeping your backup files safe.',
    ],
  },
  {
    title: 'WSIB & Workplace Safety Disclaimer',
    tone: 'gray',
    paragraphs: [
      'Safety, WHMIS and incident records are internal. They replace no reporting duty under the Workplace Safety and Insurance Act, 1997 or the Occupational Health and Safety Act.',
      'Report critical injuries, fatalities and occupational illnesses to the Ministry of Labour and the WSIB.',
    ],
  },
];
