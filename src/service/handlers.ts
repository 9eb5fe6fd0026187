import { cloudSignIn } from './accounts/cloud-sign-in.ts';
import { customRoles } from './accounts/custom-roles.ts';
import { privacyDeletion } from './accounts/privacy-deletion.ts';
import { privacyExport } from './accounts/privacy-export.ts';
import { cloudTokens, rememberedLogin } from './accounts/protected-files.ts';
import { signIn } from './accounts/sign-in.ts';
import { users } from './accounts/users.ts';
import { projectLog } from './audit/project-log.ts';
import { bidTracker } from './bids/tracker.ts';
import { closeoutLists } from './closeout/lists.ts';
import type { HandlerTable } from './dispatcher.ts';
import { equipmentAllocations } from './equipment/allocations.ts';
import { libraryScopeRepair } from './estimating/library-scopes.ts';
import { attachments } from './files/attachments.ts';
import { certificates, legalDocuments, logo } from './files/company-files.ts';
import { fileDialogs } from './files/dialogs.ts';
import { projectFolders } from './files/project-folder.ts';
import { bankReconciliation } from './finance/bank-reconciliation.ts';
import { budget } from './finance/budget.ts';
import { budgetTransfers } from './finance/budget-transfers.ts';
import { costEntries } from './finance/cost-entries.ts';
import { overhead } from './finance/overhead.ts';
import { scheduleOfValues } from './finance/schedule-of-values.ts';
import { apiKeys } from './integrations/api-keys.ts';
import { webhooks } from './integrations/webhooks.ts';
import { timeClock } from './labour/time-clock.ts';
import { emailCampaigns } from './mail/campaigns.ts';
import { addressSearch } from './outside/addresses.ts';
import { weather } from './outside/weather.ts';
import { documentPrinting } from './printing/documents.ts';
import { projectLibrary } from './projects/bundle.ts';
import { bundleExport } from './projects/bundle-export.ts';
import { bundleImport } from './projects/bundle-import.ts';
import { dashboard } from './projects/dashboard.ts';
import { projectDeletion } from './projects/delete.ts';
import { projectDuplication } from './projects/duplicate.ts';
import { projectHealth } from './projects/health.ts';
import { notifications } from './projects/notifications.ts';
import { nextNumbers } from './projects/numbers.ts';
import { projectRecords } from './projects/records.ts';
import { projectTemplates } from './projects/templates.ts';
import { purchaseOrders } from './purchasing/orders.ts';
import { procurementChain } from './purchasing/procurement.ts';
import { stockMovements } from './purchasing/stock.ts';
import { deficiencies } from './quality/deficiencies.ts';
import { weatherDays } from './schedule/weather-days.ts';
import { search } from './search.ts';
import { readSettings, saveSettings } from './settings.ts';
import { fieldLogs } from './site/field-logs.ts';
import { sustainabilityRecords } from './sustainability/records.ts';
import { subcontractorPortal } from './vendors/portal.ts';
import { vendorRegister } from './vendors/register.ts';
import { vendorSpend } from './vendors/spend.ts';
import { subcontractors } from './vendors/subcontractors.ts';

/** The functions behind all operations that are more than plain records, one line a subject. */
export const handlers: HandlerTable[] = [
  { localAuth: { ...signIn, ...cloudSignIn, ...rememberedLogin, ...users }, auth: cloudTokens },
  customRoles,
  privacyExport,
  privacyDeletion,
  { getSettings: readSettings, saveSettings },
  projectRecords,
  projectTemplates,
  projectHealth,
  dashboard,
  bidTracker,
  projectDeletion,
  projectDuplication,
  nextNumbers,
  projectLibrary,
  bundleExport,
  bundleImport,
  search,
  weather,
  addressSearch,
  attachments,
  projectFolders,
  fileDialogs,
  logo,
  certificates,
  legalDocuments,
  documentPrinting,
  libraryScopeRepair,
  notifications,
  projectLog,
  vendorRegister,
  subcontractors,
  subcontractorPortal,
  vendorSpend,
  purchaseOrders,
  procurementChain,
  stockMovements,
  budget,
  costEntries,
  budgetTransfers,
  scheduleOfValues,
  bankReconciliation,
  overhead,
  deficiencies,
  weatherDays,
  fieldLogs,
  timeClock,
  equipmentAllocations,
  closeoutLists,
  sustainabilityRecords,
  emailCampaigns,
  apiKeys,
  webhooks,
];
