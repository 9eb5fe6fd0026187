import { expect, test } from 'vitest';
import { companyAddressLine, companyCityLine } from './company-address.ts';

test.each([
  [{ default_province: 'ON' }, '', ''],
  [{ company_city: 'Toronto', company_postal: ' M5V 2T6 ' }, 'Toronto ON  M5V 2T6', 'Toronto ON  M5V 2T6'],
  [{ company_address: ' 1 King St \r\n Unit 4 ', company_province: '', default_province: 'QC' }, 'QC', '1 King St, Unit 4, QC'],
  [{ company_city: 'Houston', market: 'US', default_province: 'ON' }, 'Houston TX', 'Houston TX'],
])('the address of %j', (settings, city, address) => {
  expect(companyCityLine(settings)).toBe(city);
  expect(companyAddressLine(settings)).toBe(address);
});
