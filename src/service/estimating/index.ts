import type { HandlerTable } from '../core/dispatcher.ts';
import { libraryScopeRepair } from './library-scopes.ts';

export const estimatingHandlers: HandlerTable[] = [libraryScopeRepair];
