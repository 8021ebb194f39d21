import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Os } from '../types.ts';

const CIPHER = 'aes-256-gcm';
const IV_BYTES = 12;
const TAG_BYTES = 16;

/** Where the one key lies that seals everything. Both calls throw when there is no such place. */
interface KeyStore {
  read(): Uint8Array | null;
  write(key: Uint8Array): void;
}

/** The system's own store for passwords. Loaded with the first call, since asking it may show the user a question. */
export function systemKeyStore(name: string): KeyStore {
  const entry = () => {
    const { Entry } = createRequire(import.meta.url)('@napi-rs/keyring') as typeof import('@napi-rs/keyring');
    // The kernel's key ring would forget the key with the next start of the machine.
    return new Entry(`${name} Safe Storage`, name, { linux: { store: 'secret-service' } });
  };
  return {
    read() {
      const text = entry().getPassword();
      return text === null ? null : Buffer.from(text, 'base64');
    },
    write: (key) => entry().setPassword(Buffer.from(key).toString('base64')),
  };
}

/** For isolated runs, which must not touch the user's own store. */
export function fileKeyStore(path: string): KeyStore {
  return {
    read() {
      try {
        return readFileSync(path);
      } catch {
        return null;
      }
    },
    write: (key) => writeFileSync(path, key, { mode: 0o600 }),
  };
}

/** Seals text with a key that the system keeps. Only the key lies there: its stores take no long entries. */
export function createSecrets(store: () => KeyStore): Os['secrets'] {
  let key: Uint8Array | null = null;

  function getKey(): Uint8Array {
    key ??= store().read();
    if (key) return key;
    const fresh = randomBytes(32);
    store().write(fresh);
    key = fresh;
    return fresh;
  }

  return {
    available() {
      try {
        return getKey().length === 32;
      } catch {
        return false;
      }
    },
    seal(text) {
      const iv = randomBytes(IV_BYTES);
      const cipher = createCipheriv(CIPHER, getKey(), iv);
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([iv, cipher.getAuthTag(), sealed]);
    },
    open(sealed) {
      const bytes = Buffer.from(sealed);
      const opener = createDecipheriv(CIPHER, getKey(), bytes.subarray(0, IV_BYTES), {
        authTagLength: TAG_BYTES,
      });
      opener.setAuthTag(bytes.subarray(IV_BYTES, IV_BYTES + TAG_BYTES));
      return Buffer.concat([opener.update(bytes.subarray(IV_BYTES + TAG_BYTES)), opener.final()]).toString(
        'utf8',
      );
    },
  };
}
