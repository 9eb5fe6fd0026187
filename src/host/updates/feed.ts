import { createHash, createPublicKey, verify } from 'node:crypto';
import { createReadStream } from 'node:fs';

/** The newest release, as described by the update feed. */
export interface Feed {
  version: string;
  /** The installer's file name. */
  path: string;
  /** Of the installer, in base64. */
  sha512: string;
  releaseDate: string | null;
  size: number | null;
  signature: string | null;
}

const INSTALLER = /^[\w.-]+\.exe$/i;
/** Domain separation: a signature made with the same key for another purpose is not valid for a release. */
const SIGNED_FOR = 'tessaline-update-v1';
/** The DER prefix of an Ed25519 public key. */
const ED25519 = Buffer.from('302a300506032b6570032100', 'hex');

export function parseLatestYml(text: string): Feed {
  const read = (key: string) => new RegExp(`^${key}: *'?([^'\\r\\n]*)'?\\s*$`, 'm').exec(text)?.[1]?.trim() || null;
  const [version, path, sha512] = [read('version'), read('path'), read('sha512')];
  if (!version || !path || !sha512) throw new Error('Update feed is missing version/path/sha512');
  if (!INSTALLER.test(path)) throw new Error('Update feed points at an unexpected file');
  const size = /^[ \t]+size: *(\d+)/m.exec(text)?.[1];
  return { version, path, sha512, releaseDate: read('releaseDate'), size: size ? Number(size) : null, signature: read('signature') };
}

export const signedMessage = ({ version, path, sha512 }: Pick<Feed, 'version' | 'path' | 'sha512'>): Buffer =>
  Buffer.from([SIGNED_FOR, version, path, sha512].join('\n'));

export function verifyFeedSignature(feed: Feed, publicKeyB64: string): boolean {
  if (!feed.signature || !publicKeyB64) return false;
  try {
    const key = createPublicKey({ key: Buffer.concat([ED25519, Buffer.from(publicKeyB64, 'base64')]), format: 'der', type: 'spki' });
    return verify(null, signedMessage(feed), key, Buffer.from(feed.signature, 'base64'));
  } catch {
    return false;
  }
}

/** Compares major, minor and patch; a pre-release suffix is ignored. */
export function isNewer(a: string | undefined, b: string | undefined): boolean {
  const numbers = (version = '0') =>
    version
      .split('-')[0]!
      .split('.')
      .map(part => Number.parseInt(part, 10) || 0);
  const [first, second] = [numbers(a), numbers(b)];
  for (const index of [0, 1, 2]) {
    const difference = (first[index] ?? 0) - (second[index] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return false;
}

export async function sha512File(path: string): Promise<string> {
  const hash = createHash('sha512');
  for await (const part of createReadStream(path)) hash.update(part);
  return hash.digest('base64');
}
