import { stored } from '../../kit/index.ts';
import { openModule } from '../../shell/index.ts';

/** Values that another module passes in to prefill a new contract. */
export interface CcdcPrefill {
  ccdc_type: string;
  owner_name?: string;
  contract_price?: number;
  /** The source of the values, shown to the user. */
  source?: string;
}

const KEY = 'hbk.ccdcPrefill';

export function openCcdcContract(prefill: CcdcPrefill): void {
  stored.set(KEY, prefill, { session: true });
  openModule('ccdc-contracts');
}

/** Returns the pending prefill and clears it. */
export function takeCcdcPrefill(): CcdcPrefill | undefined {
  const prefill = stored.get<CcdcPrefill | null>(KEY, null, { session: true });
  stored.set(KEY, undefined, { session: true });
  return prefill?.ccdc_type ? prefill : undefined;
}
