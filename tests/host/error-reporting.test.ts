import { homedir } from 'node:os';
import { expect, test, vi } from 'vitest';
import { startErrorReporting } from '../../src/host/error-reporting.ts';
import { recordFailure, reportErrorsTo } from '../../src/service/core/errors.ts';
import { startService } from '../support/service.ts';
import { startWebServer } from '../support/web-server.ts';

test('errors are sent only with consent, and logged locally otherwise', async () => {
  const received: string[] = [];
  const service = await startService();
  const server = await startWebServer(async (request, response) => {
    let text = '';
    for await (const part of request) text += part;
    received.push(`${request.url} ${text}`);
    response.end();
  });
  vi.stubEnv('SENTRY_DSN', `${server.address.replace('//', '//key@')}/7`);
  startErrorReporting();

  const { api } = service;
  const logged = async () => ((await api.getErrorLog()) as { data: string }).data;
  const consent = (granted: boolean) => JSON.stringify({ items: { telemetry: { granted } } });
  const cases: [string, Record<string, unknown>, boolean][] = [
    ['unasked', {}, false],
    ['refused', { telemetry_opted_in: 0 }, false],
    ['agreed', { telemetry_opted_in: 1 }, true],
    ['withdrawn', { hbk_legal_consent_v1: consent(false) }, false],
    ['granted', { hbk_legal_consent_v1: consent(true) }, true],
  ];
  for (const [name, settings, leaves] of cases) {
    await api.saveSettings(settings);
    recordFailure('IPC', new Error(`${name} in ${homedir()}/Plans`));
    if (leaves) await expect.poll(() => received.some(text => text.includes(name))).toBe(true);
    expect([name, (await logged()).includes(name)]).toEqual([name, !leaves]);
  }
  expect(received).toHaveLength(2);
  expect(received[0]).toMatch(/^\/api\/7\/envelope\/ /);
  expect(received.join()).not.toContain(homedir());
  reportErrorsTo(() => false);
  await server.close();
  service.close();
  vi.unstubAllEnvs();
});
