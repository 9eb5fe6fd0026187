export { productIdentity } from '../../data/product.ts';
export {
  buildConsentRecord,
  CONSENT_ITEMS,
  type ConsentRecord,
  consentInSettings,
  readConsent,
  saveConsent,
  withdrawConsent,
} from './first-use/consent.ts';
export { usePromptPending } from './first-use/prompt-queue.tsx';
export { flushTelemetry, recordUsageEvent, startUsageEvents, usageEventsAllowed } from './first-use/usage-events.ts';
export { applyFont, chosenFont, FONTS } from './frame/fonts.ts';
export { getLocale, setLocale, supportedLocales, translate, useTranslation } from './frame/locale.ts';
export { warnOfIncompleteImport } from './navigation/commands.ts';
export { type Events, onEvent, sendEvent } from './navigation/events.ts';
export { prefetchModule } from './navigation/lazy-module.ts';
export { mayOpenModule } from './navigation/module-host.tsx';
export { type ModuleId, moduleRegistry, projectFreeModules } from './navigation/registry.ts';
export { type ModuleRequest, openModule, openSearch, useModuleRequest } from './navigation/state.ts';
export { type App, saveSettings, useApp } from './session/app.tsx';
export {
  ApiError,
  authApi,
  cloud,
  cloudAddress,
  cloudErrorText,
  cloudFile,
  cloudProjectsClient,
  complianceApi,
  type MemberActivity,
  NetworkError,
  type TeamMember,
  usersApi,
} from './session/cloud.ts';
export { type CloudAuth, cloudSession, useAuth } from './session/cloud-auth.tsx';
export { type CompanyRole, useCompanyRole } from './session/company-role.ts';
export { type LocalAuth, type LocalUser, useLocalAuth } from './session/local-auth.tsx';
export { createProject, deleteProject, type Projects, selectProject, updateProject, useProjects } from './session/projects.tsx';
export { sessionToken } from './session/session.ts';
export { type Notifications, useNotifications } from './system/notifications.tsx';
export { reloadApp } from './system/reload.ts';
export { StorageModeDialog } from './system/storage-mode-dialog.tsx';
