import { replacePrivateFileSync } from '#kit/atomic-file.ts';
import { rmSync } from '#kit/patient-files.ts';
import type { Os } from '#platform/types.ts';
import { asRecord } from '#shared/record.ts';
import { jsonOf } from '../http-call.ts';
import type { VaultState } from '../requests.ts';
import { readSmallFile } from '../small-files.ts';
import type { AuthSession } from './server-token.ts';

const REFRESH_MARGIN_SECONDS = 60;
const MAX_REASON = 180;

function isSession(value: unknown): value is AuthSession {
  const { accessToken, refreshToken, expiresAtMs, email } = asRecord(value) ?? {};
  const hasTokens = [accessToken, refreshToken].every((token) => typeof token === 'string' && token !== '');
  return hasTokens && Number.isFinite(expiresAtMs) && (email === null || typeof email === 'string');
}

interface AuthStoreOptions {
  file: string;
  secrets: Os['secrets'];
  /** Called with one line for the log, which contains nothing of the session. */
  onSealError(line: string): void;
  now?: () => number;
}

export type AuthStore = ReturnType<typeof createAuthStore>;

/** Stores the user's tokens; no other code does. They are written to the disk only in encrypted form. */
export function createAuthStore({ file, secrets, onSealError, now = Date.now }: AuthStoreOptions) {
  let held: AuthSession | null = null;
  let unreadable = false;

  function report(kind: 'available' | 'decrypt' | 'encrypt', error: unknown): void {
    const reason = error instanceof Error ? error.message : String(error);
    try {
      onSealError(`${kind}: ${reason.replace(/\s+/g, ' ').slice(0, MAX_REASON)}`);
    } catch {
      // A failure to write the log must not affect the sign-in.
    }
  }

  function isSealable(): boolean {
    try {
      return secrets.available();
    } catch (error) {
      report('available', error);
      return false;
    }
  }

  function removeFile(): void {
    try {
      rmSync(file, { force: true });
    } catch {
      // The error is ignored, because nothing else can be done about it.
    }
  }

  function load(): AuthSession | null {
    if (held) return held;
    unreadable = false;
    // The file is checked first. Opening the system's password store may show a question, and guests have nothing
    // there.
    const sealed = readSmallFile(file);
    if (!sealed?.length || !isSealable()) return null;
    try {
      const value = jsonOf(secrets.open(sealed));
      // The JSON parser's own error would contain parts of the text.
      if (value === undefined) throw new Error('the unsealed text is no JSON');
      held = isSession(value) ? value : null;
    } catch (error) {
      unreadable = true;
      report('decrypt', error);
    }
    return held;
  }

  return {
    load,

    /** Stores a session. Returns whether it is on the disk; if not, it lasts only for this run. */
    save(session: AuthSession): boolean {
      if (!isSession(session)) return false;
      const { accessToken, refreshToken, expiresAtMs, email } = session;
      held = { accessToken, refreshToken, expiresAtMs, email };
      try {
        if (isSealable()) {
          replacePrivateFileSync(file, secrets.seal(JSON.stringify(held)), `${file}.tmp`);
          return true;
        }
      } catch (error) {
        report('encrypt', error);
      }
      // Removes the old file. Otherwise the next start would use the previous user's session.
      removeFile();
      return false;
    },

    clear(): void {
      held = null;
      removeFile();
    },

    needsRefresh: (session = load()) =>
      session !== null && session.expiresAtMs - REFRESH_MARGIN_SECONDS * 1000 <= now(),

    publicState(): VaultState {
      const session = load();
      if (session) return { signedIn: true, email: session.email };
      return { signedIn: false, email: null, ...(unreadable && { unreadable }) };
    },
  };
}
