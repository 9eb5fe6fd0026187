import { expect, it } from 'vitest';
import { classifyAttachment } from './attachment-types.ts';

it.each([
  ['site-photo.JPG', 'general'],
  ['A-101.dwg', 'drawing'],
  ['COI - Liability 2026.pdf', 'insurance'],
  ['Warranty contract.pdf', 'warranty'],
  ['permits.pdf', 'permit'],
  ['Div 07 Spec.pdf', 'spec'],
  ['CCDC 2 Contract.pdf', 'contract'],
  ['A-1 Floor Plan.pdf', 'drawing'],
  ['floorplan.pdf', 'drawing'],
  ['A-101.pdf', undefined],
  ['site_plan.pdf', undefined],
])('%s is filed as %s', (name, type) => expect(classifyAttachment(name)).toBe(type));
