// The feed file of a release: written by `npm run pack`, read by the updater.
import { createPublicKey, type KeyObject, sign, verify } from 'node:crypto';

export interface Release {
  /** With `target`, keeps a release from being passed off as one of another edition or system. */
  appId: string;
  /** Platform and processor, as in "linux-x64". */
  target: string;
  version: string;
  notes: string;
  /** The archive, which lies beside the feed file. */
  file: string;
  size: number;
  /** Of the archive, in lower-case hexadecimal digits. */
  sha512: string;
}

export const feedFileName = (channel: string, target: string) => `${channel}-${target}.json`;

/** Takes a PEM text, or only its line of base64. */
export const publicKeyOf = (text: string): KeyObject =>
  createPublicKey({
    key: Buffer.from(text.replace(/-----.*?-----/g, ''), 'base64'),
    format: 'der',
    type: 'spki',
  });

/** The Ed25519 signature covers all other fields, as compact JSON in the order of the file. */
export function feedText(release: Release, privateKey: KeyObject | null): string {
  const signature = privateKey && sign(null, Buffer.from(JSON.stringify(release)), privateKey);
  return `${JSON.stringify({ ...release, signature: signature?.toString('base64') ?? null }, null, 2)}\n`;
}

/** Throws unless the holder of the key made this very release, for this edition and system. */
export function readFeed(
  text: string,
  { publicKey, appId, target }: { publicKey: string; appId: string; target: string },
): Release {
  const { signature, ...release } = JSON.parse(text) as Release & { signature: unknown };
  const signed = Buffer.from(JSON.stringify(release));
  const holds = verify(null, signed, publicKeyOf(publicKey), Buffer.from(String(signature), 'base64'));
  if (!holds || release.appId !== appId || release.target !== target) {
    throw new Error("the feed's signature doesn't hold for this application");
  }
  return release;
}

/** A prerelease is never an update, and is itself older than the release with its numbers. */
export function isUpdate(offered: string, running: string): boolean {
  if (!/^\d+\.\d+\.\d+$/.test(offered)) return false;
  const [numbers = '', prerelease] = running.split('-');
  const order = offered.localeCompare(numbers, 'en', { numeric: true });
  return order > 0 || (order === 0 && prerelease !== undefined);
}
