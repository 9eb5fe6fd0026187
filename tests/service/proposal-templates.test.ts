/*
 * Takes the templates of a freshly started service through saving, renaming, switching the default
 * and listing, with two scopes side by side so that a change in one can be seen to leave the other
 * alone.
 */
import { expect, it, onTestFinished } from 'vitest';
import { data } from '../support/answer.ts';
import { startService } from '../support/service.ts';

it('keeps templates by scope, with one default a scope listed first', async () => {
  const { api, close } = await startService();
  onTestFinished(close);
  const save = (scope: string, name: string, is_default = 0) => data(api.saveProposalTemplate({ scope, name, html: '<p>', is_default }));
  const { id } = await save('EIFS Cladding', 'Long');
  await save('EIFS Cladding', 'Short', 1);
  await save('Roofing', 'Flat', 1);
  // An id does not make this a partial save: without `html` it is refused, even for an existing
  // template.
  expect(await api.saveProposalTemplate({ id, scope: 'a', name: 'b' })).toEqual({
    success: false,
    error: 'scope, name, and html are required',
  });
  expect(await data(api.saveProposalTemplate({ id, scope: 'EIFS Cladding', name: 'Full', html: '<p>' }))).toEqual({ id, updated: true });
  // Short was saved as the default, so the switch also has to clear its flag, as the 0 below
  // shows.
  await api.setDefaultProposalTemplate({ scope: 'EIFS Cladding', id });
  expect(await data(api.listProposalTemplates(' eifs '))).toMatchObject([
    { name: 'Full', is_default: 1 },
    { name: 'Short', is_default: 0 },
  ]);
  expect((await data(api.listProposalTemplates())).at(-1)).toMatchObject({ name: 'Flat', is_default: 1 });
});
