/*
 * Reads and deletes the user's account through the given server object, and reduces each reply to
 * a few checked fields. Failures come back as values with flags that say how much may already have
 * happened. Deletion and the check for its support share the server's kept health answer: when
 * deletion turns out to be missing, that answer is forgotten.
 */
import { createCoalescer } from '#kit/coalescer.ts';
import { asRecord } from '#shared/record.ts';
import type { OwnServer } from '../own-server.ts';
import type { DeletionFailure, RevokedAccess } from '../requests.ts';

/** This is long because the server also revokes the account's access to each social platform. */
const DELETE_TIMEOUT_MS = 65_000;
const READ_TIMEOUT_MS = 15_000;
const HEALTH_KEEP = { keepMs: 300_000, failKeepMs: 60_000 };
const MAX_REVOKED = 20;
const MAX_REVOKED_TEXT = 20;

const isShortText = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_REVOKED_TEXT;

/**
 * Rows with an overlong or non-text value are dropped, not shortened. This happens before the cut,
 * so they use up no places: 1 bad row and 25 good ones give 20. Copying two fields keeps
 * everything else in a row from the caller.
 */
function revokedOf(list: unknown[]): RevokedAccess[] {
  const rows = list.flatMap((item) => {
    const { platform, result } = asRecord(item) ?? {};
    return isShortText(platform) && isShortText(result) ? { platform, result } : [];
  });
  return rows.slice(0, MAX_REVOKED);
}

export type AccountClient = ReturnType<typeof createAccountClient>;

/** Requests about the user's account on the server. */
export function createAccountClient(server: OwnServer) {
  return {
    async getAccount(): Promise<{ ok: true; account: { invited?: boolean } } | { ok: false }> {
      const answer = await server.call({
        path: '/api/account',
        bearer: 'required',
        timeoutMs: READ_TIMEOUT_MS,
      });
      const account = answer.kind === 'ok' ? asRecord(answer.body) : null;
      if (!account) return { ok: false };
      const { invited } = account;
      // Left out unless it is a boolean, so that callers can tell "unknown" from "not invited".
      return { ok: true, account: typeof invited === 'boolean' ? { invited } : {} };
    },

    deleteSupported: async () => (await server.health(HEALTH_KEEP))?.accountDelete === true,

    /** Combines calls, so that a double click sends only one request. */
    deleteAccount: createCoalescer(
      async (): Promise<{ ok: true; revoked?: RevokedAccess[] } | DeletionFailure> => {
        const answer = await server.call({
          path: '/api/account-delete',
          json: { confirm: 'delete' },
          bearer: 'required',
          timeoutMs: DELETE_TIMEOUT_MS,
        });
        if (answer.kind === 'ok') {
          const { ok, revoked } = asRecord(answer.body) ?? {};
          if (ok !== true) return { ok: false };
          return Array.isArray(revoked) ? { ok, revoked: revokedOf(revoked) } : { ok };
        }
        const status = answer.kind === 'refused' ? answer.status : 0;
        // Must come before the check for 500 and above, which would report a 502 as unsure.
        if (status === 502) return { ok: false, partial: true };
        if (status === 404) {
          // Without this, deleteSupported could go on answering true from the kept health answer.
          server.forgetHealth();
          return { ok: false, off: true };
        }
        return status >= 500 || answer.kind === 'unanswered' ? { ok: false, unsure: true } : { ok: false };
      },
    ),
  };
}
