import { expect, it } from 'vitest';
import { STARTER_SETTINGS } from '../../../../data/onboarding.ts';
import { provinceChange, SETUP_DEFAULTS, setupToSave, tradeChange } from './setup.ts';

it('takes rates from the exact name of a trade, and the whole sales tax from the province', () => {
  expect(tradeChange('Roofing')).toEqual({ trade_type: 'Roofing', wsib_rate: 9.92, labour_rate: 48 });
  expect(tradeChange('roofing')).toEqual({ trade_type: 'roofing' });
  expect(['QC', 'BC', 'NS', 'YT'].map(code => provinceChange(code).tax_rate)).toEqual([0.14975, 0.12, 0.14, 0.05]);
});

it('saves the whole form of a new installation, and on completion also under the keys that are read', () => {
  expect(setupToSave({}, STARTER_SETTINGS, true)).toEqual(SETUP_DEFAULTS);
  expect(setupToSave({ phone: '416-555-0100', ...provinceChange('BC') }, STARTER_SETTINGS, false)).toMatchObject({
    default_province: 'BC',
    company_phone: '416-555-0100',
    overhead_pct: 15,
    profit_pct: 10,
  });
});

it('replaces what a company has stored only by fields that were edited', () => {
  const company = {
    hbk_onboarding_completed_v1: 'true',
    company_name: 'North Builders',
    province: 'AB',
    tax_rate: '0.05',
    overhead_pct: '12',
    profit_pct: '8',
  };
  const saved = setupToSave({ default_profit: 9 }, company, false);
  expect({ ...company, ...saved }).toMatchObject({ ...company, profit_pct: 9 });
  expect(saved).not.toHaveProperty('default_province');
});

it('sends only edits when the settings could not be read', () => {
  expect(setupToSave({ contact_name: 'Pat Roy' }, {}, false)).toEqual({ contact_name: 'Pat Roy' });
});
