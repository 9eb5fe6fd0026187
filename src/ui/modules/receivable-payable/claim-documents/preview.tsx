import { Printer } from 'lucide-react';
import { taxPlaceOf } from '../../../../rules/billing/claim-amounts.ts';
import { type ClaimDocument, contractTypeOf } from '../../../../rules/billing/claim-documents.ts';
import {
  ActionButton,
  appContext,
  Details,
  deliver,
  Overlay,
  type Project,
  type Settings,
  StatusBadge,
  showDialog,
} from '../../../kit/index.ts';
import { phoneAndEmail } from '../../../shared/billing/paper.ts';
import { CLAIM_DOCUMENT_STATUSES } from './choices.ts';
import { buildClaimDocumentHtml } from './print.ts';
import { claimRows } from './rows.ts';

interface PreviewProps {
  doc: ClaimDocument;
  project: Project;
  settings: Settings;
  onBack: () => void;
}

function ClaimDocumentPreview({ doc, project, settings, onBack }: PreviewProps) {
  const type = contractTypeOf(doc);
  const title = `${type.doc} — Progress Claim`;
  return (
    <Overlay label={title} className="modal lg claim-sheet" onClose={onBack}>
      <header>
        <ActionButton tone="quiet" label="← Back to list" run={onBack} />
        <ActionButton
          tone="main"
          label="Print / Save PDF"
          icon={<Printer />}
          run={() => deliver(buildClaimDocumentHtml(doc, project, settings), 'preview')}
        />
      </header>
      <div className="modal-body stack">
        <div className="sheet-head">
          <div>
            <h2>{title}</h2>
            <strong>{settings['company_name'] || 'Set company name in Settings → Company Profile'}</strong>
            <p>{settings['company_address']}</p>
            <p>{phoneAndEmail(settings)}</p>
            <p className="quiet">{type.label}</p>
          </div>
          <div>
            <h2>Claim No. {doc.claim_number}</h2>
            <p>Claim Date: {doc.claim_date}</p>
            {doc.period_ending && <p>Period Ending: {doc.period_ending}</p>}
          </div>
        </div>
        <Details
          of={{
            Project: project.name,
            Status: <StatusBadge status={doc.status} of={CLAIM_DOCUMENT_STATUSES} />,
            'Contract Type': type.label,
          }}
        />
        <div className="amounts">
          {claimRows(doc, taxPlaceOf(project, settings)).map(({ label, note, preview, amount, style }, index) => (
            <dl key={index} className={style}>
              <dt>
                {preview?.label ?? label}
                <i className="quiet small">{preview?.note ?? note}</i>
              </dt>
              <dd>{amount}</dd>
            </dl>
          ))}
        </div>
        {doc.notes && (
          <p className="lines-kept">
            <strong>Notes: </strong>
            {doc.notes}
          </p>
        )}
        <div className="signatures">
          {['Contractor', 'Consultant / Architect', 'Owner'].map(party => (
            <div key={party}>
              <strong>{party}</strong>
              <p>Signature: _______________</p>
              <p>Name: _______________</p>
              <p>Date: _______________</p>
            </div>
          ))}
        </div>
      </div>
    </Overlay>
  );
}

export function previewClaimDocument(doc: ClaimDocument): void {
  const { project, settings } = appContext();
  void showDialog(close => <ClaimDocumentPreview doc={doc} project={project!} settings={settings} onBack={close} />);
}
