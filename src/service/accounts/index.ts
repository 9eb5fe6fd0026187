import type { HandlerTable } from '../core/dispatcher.ts';
import { cloudSignIn } from './cloud-sign-in.ts';
import { customRoles } from './custom-roles.ts';
import { privacyDeletion } from './privacy-deletion.ts';
import { privacyExport } from './privacy-export.ts';
import { cloudTokens, rememberedLogin } from './protected-files.ts';
import { signIn } from './sign-in.ts';
import { users } from './users.ts';

export const accountsHandlers: HandlerTable[] = [
  { localAuth: { ...signIn, ...cloudSignIn, ...rememberedLogin, ...users }, auth: cloudTokens },
  customRoles,
  privacyExport,
  privacyDeletion,
];
