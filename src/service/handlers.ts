import { accountingHandlers } from './accounting/index.ts';
import { accountsHandlers } from './accounts/index.ts';
import { auditHandlers } from './audit/index.ts';
import { bidsHandlers } from './bids/index.ts';
import { billingHandlers } from './billing/index.ts';
import { changesHandlers } from './changes/index.ts';
import { closeoutHandlers } from './closeout/index.ts';
import { contractsHandlers } from './contracts/index.ts';
import type { HandlerTable } from './core/dispatcher.ts';
import { costHandlers } from './cost/index.ts';
import { documentsHandlers } from './documents/index.ts';
import { drawingsHandlers } from './drawings/index.ts';
import { equipmentHandlers } from './equipment/index.ts';
import { estimatingHandlers } from './estimating/index.ts';
import { filesHandlers } from './files/index.ts';
import { financingHandlers } from './financing/index.ts';
import { holdbackHandlers } from './holdback/index.ts';
import { insuranceHandlers } from './insurance/index.ts';
import { labourHandlers } from './labour/index.ts';
import { mailHandlers } from './mail/index.ts';
import { printingHandlers } from './printing/index.ts';
import { projectsHandlers } from './projects/index.ts';
import { proposalsHandlers } from './proposals/index.ts';
import { purchasingHandlers } from './purchasing/index.ts';
import { qualityHandlers } from './quality/index.ts';
import { reportsHandlers } from './reports/index.ts';
import { scheduleHandlers } from './schedule/index.ts';
import { settingsHandlers } from './settings/index.ts';
import { siteHandlers } from './site/index.ts';
import { sustainabilityHandlers } from './sustainability/index.ts';
import { vendorsHandlers } from './vendors/index.ts';
import { webServicesHandlers } from './web-services/index.ts';

/** The handlers of all operations that are not generic record operations, one line per area. */
export const handlers: HandlerTable[] = [
  ...accountingHandlers,
  ...accountsHandlers,
  ...auditHandlers,
  ...bidsHandlers,
  ...billingHandlers,
  ...changesHandlers,
  ...closeoutHandlers,
  ...contractsHandlers,
  ...costHandlers,
  ...documentsHandlers,
  ...drawingsHandlers,
  ...equipmentHandlers,
  ...estimatingHandlers,
  ...filesHandlers,
  ...financingHandlers,
  ...holdbackHandlers,
  ...insuranceHandlers,
  ...labourHandlers,
  ...mailHandlers,
  ...printingHandlers,
  ...projectsHandlers,
  ...proposalsHandlers,
  ...purchasingHandlers,
  ...qualityHandlers,
  ...reportsHandlers,
  ...scheduleHandlers,
  ...settingsHandlers,
  ...siteHandlers,
  ...sustainabilityHandlers,
  ...vendorsHandlers,
  ...webServicesHandlers,
];
