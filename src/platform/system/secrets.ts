import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Os } from '../types.ts';

const CIPHER = 'aes-256-gcm';
const IV_BYTES = 12;
const TAG_BYTES = 16;

/** Stores the key with which all secrets are encrypted. Both functions throw when no store is available. */
interface KeyStore {
  read(): Uint8Array | null;
  write(key: Uint8Array): void;
}

/** The system's password store. It is loaded at the first call, because opening it may ask the user for permission. */
export function systemKeyStore(name: string): KeyStore {
  const entry = () => {
    const { Entry } = createRequire(import.meta.url)('@napi-rs/keyring') as typeof import('@napi-rs/keyring');
    // The key ring of the Linux kernel would lose the key when the computer restarts, so the secret service is used.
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

/** Stores the key in a file, for isolated runs that must not change the user's password store. */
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

/**
 * Encrypts texts with a key from the system's store. Only the key is stored there, since the store accepts only short
 * entries.
 */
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
