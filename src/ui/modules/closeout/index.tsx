import { recordScreen } from '../../kit/index.ts';
import { CloseoutChecklist } from './checklist.tsx';
import { HandoverPackage } from './handover.tsx';
import { Warranties } from './warranty.tsx';
import './closeout.css';

const HANDOVER = 'Owner Handover';

const CloseoutHub = recordScreen({
  title: 'Closeout & Warranty',
  tabs: [{ title: 'Closeout Checklist', Component: CloseoutChecklist }, { title: HANDOVER, Component: HandoverPackage }, Warranties],
});

export const HandoverEntry = () => <CloseoutHub tab={HANDOVER} />;
export const WarrantyEntry = () => <CloseoutHub tab={Warranties.title} />;
export default CloseoutHub;
