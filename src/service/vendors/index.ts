import type { HandlerTable } from '../core/dispatcher.ts';
import { subcontractorPortal } from './portal.ts';
import { vendorRegister } from './register.ts';
import { vendorSpend } from './spend.ts';
import { subcontractors } from './subcontractors.ts';

export const vendorsHandlers: HandlerTable[] = [subcontractorPortal, vendorRegister, vendorSpend, subcontractors];
