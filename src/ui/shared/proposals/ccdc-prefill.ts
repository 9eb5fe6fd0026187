import { stored } from '../../kit/index.ts';
import { openModule } from '../../shell/index.ts';

/** What another module knows of a contract that is to be drafted. */
export interface CcdcPrefill {
  ccdc_type: string;
  owner_name?: string;
  contract_price?: number;
  /** Where the values come from, as the user is told. */
  source?: string;
}

const KEY = 'hbk.ccdcPrefill';

export function openCcdcContract(prefill: CcdcPrefill): void {
  stored.set(KEY, prefill, { session: true });
  openModule('ccdc-contracts');
}

/** The waiting hand-over, which is given out only once. */
export function takeCcdcPrefill(): CcdcPrefill | undefined {
  const prefill = stored.get<CcdcPrefill | null>(KEY, null, { session: true });
  stored.set(KEY, undefined, { session: true });
  return prefill?.ccdc_type ? prefill : undefined;
}
