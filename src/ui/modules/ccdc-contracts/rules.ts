import { CCDC_FORMS, type CcdcForm } from '../../../data/contracts/ccdc-forms.ts';
import { getProvinceTaxRules } from '../../../rules/law/jurisdictions.ts';
import { gstHstLabel, gstHstRate } from '../../../rules/law/tax.ts';
import { clientOf, contractPriceOf } from '../../../rules/projects/projects.ts';
import { defaultRegion } from '../../../rules/projects/regions.ts';
import { toIsoDate } from '../../../rules/values/dates.ts';
import { num } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';
import type { Project, Settings } from '../../kit/data/app-context.ts';
import type { CcdcPrefill } from '../../shared/proposals/ccdc-prefill.ts';

export type Contract = Row<'ccdc_contracts'>;

export type Term =
  | 'contractNo'
  | 'adviser'
  | 'place'
  | 'drawings'
  | 'specs'
  | 'addenda'
  | 'suppConditions'
  | 'cglLimit'
  | 'perfBond'
  | 'lmBond'
  | 'ownerAddress'
  | 'partyAddress'
  | 'custom';

/** A code that is none of the seven forms counts as CCDC 2. */
export const ccdcFormOf = (code: string | null | undefined): CcdcForm => CCDC_FORMS.find(form => form.code === code) ?? CCDC_FORMS[0]!;

/** PST and RST are no value added taxes, and a place outside the tax rules has none. */
export const valueAddedTaxFor = (province: string): { rate: number; label: string } =>
  getProvinceTaxRules(province) ? { rate: gstHstRate(province), label: gstHstLabel(province) } : { rate: 0, label: '' };

export const blankContract = (project: Project | undefined, settings: Settings, today: Date): Partial<Contract> => ({
  ccdc_type: 'CCDC 2',
  owner_name: clientOf(project),
  contractor_name: settings['company_name'] ?? '',
  contract_price: contractPriceOf(project),
  contract_date: toIsoDate(today),
  completion_date: project?.end_date ?? '',
  province: project?.province || defaultRegion(settings),
  terms_json: '',
});

/** What a hand-over changes of the blank contract. */
export const prefilledFields = ({ ccdc_type, owner_name, contract_price }: CcdcPrefill): Partial<Contract> => ({
  ccdc_type: ccdcFormOf(ccdc_type).code,
  ...(owner_name && { owner_name }),
  ...(num(contract_price) > 0 && { contract_price: num(contract_price) }),
});

export const differsFromProject = (contract: Contract, project: Project | undefined): boolean =>
  contractPriceOf(project) > 0 && Math.abs(contractPriceOf(project) - num(contract.contract_price)) >= 1;

/** Without its extension. */
export const contractFileName = ({ ccdc_type, contractor_name }: Partial<Contract>): string =>
  `${ccdc_type?.replace(' ', '-')}-${(contractor_name || 'contract').replace(/[^\w-]+/g, '_')}`;
