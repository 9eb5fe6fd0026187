import { afterAll, beforeAll, expect, test } from 'vitest';
import { data } from '../support/answer.ts';
import { startService, type TestService } from '../support/service.ts';

let service: TestService;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

test('a won bid gets one project, however often it is saved', async () => {
  const { api } = service;
  const bid = await data(
    api.saveBidTracker({ project_name: 'Fire Hall', client: 'City of Barrie', estimated_value: 250_000, status: 'Active' }),
  );
  expect(bid.project_id).toBeNull();
  const won = await data(api.saveBidTracker({ id: bid.id, status: 'Won' }));
  expect(won).toMatchObject({ id: bid.id, autoCreatedProject: true });
  expect(await data(api.saveBidTracker({ id: bid.id, notes: 'Signed' }))).toEqual({ id: bid.id, project_id: won.project_id });
  expect(await data(api.getProject(won.project_id!))).toMatchObject({
    name: 'Fire Hall',
    client: 'City of Barrie',
    client_name: 'City of Barrie',
    contract_value: 250_000,
  });
});
