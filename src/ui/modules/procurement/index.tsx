import { recordScreen } from '../../kit/index.ts';
import { ProcurementLog } from './log-tab.tsx';
import { PurchaseOrders } from './orders-tab.tsx';
import { MaterialRequisitions } from './requisitions-tab.tsx';
import './procurement.css';

const ProcurementHub = recordScreen({
  title: 'Procurement',
  line: project => project?.name ?? '',
  tabs: [MaterialRequisitions, PurchaseOrders, ProcurementLog],
  first: PurchaseOrders.title,
});

export default ProcurementHub;

export const RequisitionsEntry = () => <ProcurementHub tab={MaterialRequisitions.title} />;
