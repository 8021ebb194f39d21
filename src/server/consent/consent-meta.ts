// What a user has confirmed, as the account keeps it. Page and core both read it by these rules.
import { asRecord } from '#shared/record.ts';

/** Compared as text: an agreement to this version or a later one counts. */
export const TERMS_VERSION = '2026-11-17';

/** The account is shared with other services: only keys that begin with "qx_" are ours. Times are ISO texts. */
export interface ConsentMeta {
  qx_terms?: { v: string; at: string; age14: true };
  qx_age18_at?: string;
  qx_sns_consent_at?: string;
  /** The first agreement to any terms; never changed. */
  qx_first_at?: string;
}

export type ConsentKind = 'adult' | 'sns';
export type ConsentFlags = Partial<Record<'terms' | ConsentKind, boolean>>;

export const isStamp = (value: unknown): value is string => typeof value === 'string' && value !== '';
export const isOwnKey = (key: string) => key.startsWith('qx_');

export const deviceAgreed = (version: unknown) => typeof version === 'string' && version >= TERMS_VERSION;

// Nothing is needed of a guest, or of an account that can't be read.
export function needsTerms(meta: ConsentMeta | null): boolean {
  const { v, at, age14 } = asRecord(meta?.qx_terms) ?? {};
  return meta !== null && !(deviceAgreed(v) && isStamp(at) && age14 === true);
}
export const needsAdult = (meta: ConsentMeta | null) => meta !== null && !isStamp(meta.qx_age18_at);
export const needsSns = (meta: ConsentMeta | null) => meta !== null && !isStamp(meta.qx_sns_consent_at);

export function qxOnly(metadata: unknown): ConsentMeta {
  return Object.fromEntries(Object.entries(asRecord(metadata) ?? {}).filter(([key]) => isOwnKey(key)));
}

/** As the service merges: a key without a value is removed. */
export function mergeQxMeta(meta: ConsentMeta, patch: ConsentMeta): ConsentMeta {
  if (!Object.keys(patch).every(isOwnKey)) throw new Error('auth-meta: only qx_ keys');
  const merged = Object.entries({ ...meta, ...patch });
  return Object.fromEntries(merged.filter(([key, value]) => !(key in patch) || (value ?? null) !== null));
}

/** What the user ticked on the sign-in form. Without the terms it is nothing. */
export function loginConsentOf(request: unknown): ConsentFlags | null {
  const { terms, adult } = asRecord(asRecord(request)?.consent) ?? {};
  return terms === true ? { terms, adult: adult === true } : null;
}
