import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const REQUEST = 'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 2 -subj /CN=localhost -keyout key.pem -out cert.pem';

/**
 * Vitest's global setup: a certificate for `localhost` that processes started afterwards trust, so that the program needs
 * no switch to talk to the tests' mail servers. It does not cover 127.0.0.1, which thus serves as an untrusted server.
 */
export default function setup(): () => void {
  const folder = mkdtempSync(join(tmpdir(), 'hbk-certificate-'));
  const { status } = spawnSync('openssl', [...REQUEST.split(' '), '-addext', 'subjectAltName=DNS:localhost'], { cwd: folder });
  if (status === 0) {
    const trusted = [process.env.NODE_EXTRA_CA_CERTS, join(folder, 'cert.pem')].flatMap(path => (path ? readFileSync(path, 'utf8') : []));
    writeFileSync(join(folder, 'trusted.pem'), trusted.join('\n'));
    process.env.NODE_EXTRA_CA_CERTS = join(folder, 'trusted.pem');
    process.env.TEST_CERTIFICATE_FOLDER = folder;
  }
  return () => rmSync(folder, { recursive: true, force: true });
}

/** None on a machine without `openssl`. */
export function testCertificate(): { key: Buffer; cert: Buffer } | undefined {
  const folder = process.env.TEST_CERTIFICATE_FOLDER;
  return folder ? { key: readFileSync(join(folder, 'key.pem')), cert: readFileSync(join(folder, 'cert.pem')) } : undefined;
}
