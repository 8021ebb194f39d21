import { createSerialQueue } from '#kit/serial-queue.ts';
import { asRecord } from '#shared/record.ts';
import type { AuthClient } from '../account/auth-client.ts';
import {
  type ConsentFlags,
  type ConsentKind,
  type ConsentMeta,
  isStamp,
  mergeQxMeta,
  needsAdult,
  needsSns,
  needsTerms,
  qxOnly,
  TERMS_VERSION,
} from './consent-meta.ts';

export const NEEDS = { terms: needsTerms, adult: needsAdult, sns: needsSns };

/** The confirmations that the account doesn't have yet. Existing ones are never overwritten. */
function stillNeeded(
  { qx_terms, qx_age18_at, qx_sns_consent_at }: ConsentMeta,
  meta: ConsentMeta,
): ConsentMeta {
  return {
    ...(qx_terms && needsTerms(meta) && { qx_terms }),
    ...(qx_age18_at && needsAdult(meta) && { qx_age18_at }),
    ...(qx_sns_consent_at && needsSns(meta) && { qx_sns_consent_at }),
  };
}

function confirmationsOf({ terms, adult, sns }: ConsentFlags, at: string): ConsentMeta {
  return {
    ...(terms && { qx_terms: { v: TERMS_VERSION, at, age14: true } }),
    ...(adult && { qx_age18_at: at }),
    ...(sns && { qx_sns_consent_at: at }),
  };
}

function withFirstAgreement(patch: ConsentMeta, meta: ConsentMeta): ConsentMeta {
  if (!patch.qx_terms || isStamp(meta.qx_first_at)) return patch;
  const earlier = asRecord(meta.qx_terms)?.at;
  return { ...patch, qx_first_at: isStamp(earlier) ? earlier : patch.qx_terms.at };
}

const isEmpty = (record: object) => Object.keys(record).length === 0;

/** The known confirmations of one session. */
interface Known {
  /** The confirmations on the account, with the token that was used to read them. */
  cache: { token: string; meta: ConsentMeta } | null;
  /** Confirmations from this run that aren't stored on the account yet. */
  local: ConsentMeta;
}

const viewOf = ({ cache, local }: Known) => cache && { ...cache.meta, ...stillNeeded(local, cache.meta) };

interface AuthMetaOptions {
  authClient: Pick<AuthClient, 'getUser' | 'updateUser'>;
  /** The token of a real session, not that for development. */
  getAccessToken(): Promise<string | null>;
  hasSession(): boolean;
  rememberOnDevice(termsVersion: string): unknown;
  now?: () => number;
}

export type ConsentRecords = ReturnType<typeof createAuthMeta>;

/** Stores the user's confirmations on the account itself. */
export function createAuthMeta(options: AuthMetaOptions) {
  const { authClient, getAccessToken, hasSession, rememberOnDevice, now = Date.now } = options;
  const inTurn = createSerialQueue();
  // A new sign-in gets a new object. Requests that are still running for the previous user then can't change it.
  let current: Known = { cache: null, local: {} };

  function reset(): void {
    current = { cache: null, local: {} };
  }

  async function write(known: Known, flags: ConsentFlags) {
    const token = await getAccessToken();
    if (!token || known !== current) return { ok: false, meta: null };
    const confirmed = { ...known.local, ...confirmationsOf(flags, new Date(now()).toISOString()) };
    if (flags.terms) rememberOnDevice(TERMS_VERSION);

    // The stored confirmations are read again before each write.
    const user = await authClient.getUser(token);
    if (!user) {
      known.local = stillNeeded(confirmed, known.cache?.meta ?? {});
      return { ok: false, meta: viewOf(known) };
    }
    const meta = qxOnly(user.user_metadata);
    const patch = withFirstAgreement(stillNeeded(confirmed, meta), meta);
    const wrote = !isEmpty(patch);
    const updated = wrote ? await authClient.updateUser(token, patch) : user;
    if (!updated) {
      known.cache = { token, meta };
      known.local = patch;
      return { ok: false, meta: viewOf(known) };
    }
    known.cache = { token, meta: qxOnly(asRecord(updated.user_metadata) ?? mergeQxMeta(meta, patch)) };
    known.local = {};
    return { ok: true, meta: viewOf(known), wrote };
  }

  /** Stores confirmations. If they can't be written, they count for this run, and are written after the next read. */
  function confirm(flags: ConsentFlags): Promise<{ ok: boolean; meta: ConsentMeta | null; wrote?: boolean }> {
    const known = current;
    return inTurn(() => write(known, flags));
  }

  /** The user's confirmations; null for a guest and for an account that can't be read. */
  async function read({ fresh = false } = {}): Promise<ConsentMeta | null> {
    const token = await getAccessToken();
    if (!token) {
      reset();
      return null;
    }
    const known = current;
    const before = known.cache;
    if (!fresh && before?.token === token) return viewOf(known);
    const user = (await authClient.getUser(token)) ?? (await authClient.getUser(token));
    if (known !== current) return read();
    // If something was written during the request, the stored values are newer than this answer.
    if (!user || known.cache !== before) return viewOf(known);
    const meta = qxOnly(user.user_metadata);
    known.cache = { token, meta };
    known.local = stillNeeded(known.local, meta);
    return isEmpty(known.local) ? viewOf(known) : (await confirm({})).meta;
  }

  return {
    read,
    confirm,
    reset,
    hasSession,
    confirmedHere: (kind: ConsentKind | 'terms') => !NEEDS[kind](current.local),
  };
}
