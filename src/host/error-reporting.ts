import { randomUUID } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, release } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { isDatabaseOpen } from '../service/core/database.ts';
import { desktop } from '../service/core/desktop.ts';
import { reportErrorsTo } from '../service/core/errors.ts';
import { setting } from '../service/settings/store.ts';
import { version } from './diagnostics.ts';
import { APP_IDENTITY } from './identity.ts';

const KEPT_CRASHES = 20;

/** Nothing is sent without the user's current consent. */
function hasConsent(): boolean {
  try {
    if (!isDatabaseOpen() || setting('telemetry_opted_in') !== '1') return false;
    const record = setting('hbk_legal_consent_v1');
    return !record || JSON.parse(record).items?.telemetry?.granted !== false;
  } catch {
    return false;
  }
}

/** Paths in the home folder contain the user's name. */
const withoutHome = (text: string) => text.replaceAll(homedir(), '~');

const about = () => ({
  release: `${APP_IDENTITY.NAME}@${version()}`,
  environment: process.env.NODE_ENV ?? 'production',
  platform: 'node',
  contexts: { os: { name: process.platform, version: release() }, runtime: { name: 'node', version: process.version } },
});

/** Sends failures to the error-reporting service whose key `SENTRY_DSN` holds; without one they stay on the computer. */
export function startErrorReporting(): void {
  const key = process.env.SENTRY_DSN;
  if (!key) return;
  if (!URL.canParse(key)) {
    console.warn('[error-reporting] SENTRY_DSN is no address; errors stay on this computer');
    return;
  }
  const { protocol, host, username, pathname } = new URL(key);
  const address = `${protocol}//${host}/api/${pathname.slice(1)}/envelope/`;
  const headers = { 'X-Sentry-Auth': `Sentry sentry_version=7, sentry_client=${APP_IDENTITY.NAME}/${version()}, sentry_key=${username}` };
  reportErrorsTo(error => {
    if (!hasConsent()) return false;
    const { name, message, stack = '' } = error instanceof Error ? error : new Error(String(error));
    const id = randomUUID().replaceAll('-', '');
    const event = {
      event_id: id,
      timestamp: new Date().toISOString(),
      level: 'error',
      ...about(),
      exception: { values: [{ type: name, value: withoutHome(message) }] },
      extra: { stack: withoutHome(stack) },
    };
    const body = [{ event_id: id }, { type: 'event' }, event].map(part => JSON.stringify(part)).join('\n');
    fetch(address, { method: 'POST', headers, body }).catch(reason => console.warn('[error-reporting]', reason));
    return true;
  });
}

/** Saves a short report of a page crash, and sends it to `HARBROOK_CRASH_URL` if that is set and the user consented. */
export async function keepCrashReport(crash: object): Promise<void> {
  const folder = join(desktop().folders.userData, 'crashes');
  const file = join(folder, `${new Date().toISOString().replace(/[:.]/g, '-')}.json.gz`);
  const { PRODUCT_NAME: product } = APP_IDENTITY;
  try {
    mkdirSync(folder, { recursive: true });
    writeFileSync(file, gzipSync(JSON.stringify({ product, company: product, at: new Date().toISOString(), ...about(), ...crash })));
    for (const name of readdirSync(folder).sort().reverse().slice(KEPT_CRASHES)) rmSync(join(folder, name), { force: true });
    const address = process.env.HARBROOK_CRASH_URL;
    if (!address || !hasConsent()) return;
    await fetch(address, { method: 'POST', headers: { 'Content-Type': 'application/gzip' }, body: readFileSync(file) });
  } catch (error) {
    console.warn('[crashReporter]', error);
  }
}
