import { expect, it } from 'vitest';
import { normaliseWebsiteUrl } from './rules.ts';

it.each([
  [' acme.example ', 'http://acme.example'],
  ['HTTPS://acme.example', 'HTTPS://acme.example'],
  [' JavaScript:alert(1)', undefined],
  ['file:///etc/passwd', undefined],
])('links the website %s to %s', (typed, link) => expect(normaliseWebsiteUrl(typed)).toBe(link));
