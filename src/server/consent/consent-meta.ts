// The confirmations that are stored on the user's account. Page and core read them by these rules.
import { asRecord } from '#shared/record.ts';

/** The date of the current terms. Dates are compared as text, so agreeing to this version or a later one counts. */
export const TERMS_VERSION = '2026-11-17';

/**
 * The application's fields on the account. Other services use the account, too, so only fields that begin with "qx_"
 * are ours. Times are ISO texts.
 */
export interface ConsentMeta {
  qx_terms?: { v: string; at: string; age14: true };
  qx_age18_at?: string;
  qx_sns_consent_at?: string;
  /** When the user first agreed to any version of the terms. It never changes. */
  qx_first_at?: string;
}

export type ConsentKind = 'adult' | 'sns';
export type ConsentFlags = Partial<Record<'terms' | ConsentKind, boolean>>;

export const isStamp = (value: unknown): value is string => typeof value === 'string' && value !== '';
export const isOwnKey = (key: string) => key.startsWith('qx_');

export const deviceAgreed = (version: unknown) => typeof version === 'string' && version >= TERMS_VERSION;

// Whether the user must agree to the terms. False for a guest, and for an account that can't be read.
export function needsTerms(meta: ConsentMeta | null): boolean {
  const { v, at, age14 } = asRecord(meta?.qx_terms) ?? {};
  return meta !== null && !(deviceAgreed(v) && isStamp(at) && age14 === true);
}
export const needsAdult = (meta: ConsentMeta | null) => meta !== null && !isStamp(meta.qx_age18_at);
export const needsSns = (meta: ConsentMeta | null) => meta !== null && !isStamp(meta.qx_sns_consent_at);

export function qxOnly(metadata: unknown): ConsentMeta {
  return Object.fromEntries(Object.entries(asRecord(metadata) ?? {}).filter(([key]) => isOwnKey(key)));
}

/** Combines stored fields with new ones as the service does: a field without a value is removed. */
export function mergeQxMeta(meta: ConsentMeta, patch: ConsentMeta): ConsentMeta {
  if (!Object.keys(patch).every(isOwnKey)) throw new Error('auth-meta: only qx_ keys');
  const merged = Object.entries({ ...meta, ...patch });
  return Object.fromEntries(merged.filter(([key, value]) => !(key in patch) || (value ?? null) !== null));
}

/** The confirmations that the user gave on the sign-in form. Null when the terms weren't accepted. */
export function loginConsentOf(request: unknown): ConsentFlags | null {
  const { terms, adult } = asRecord(asRecord(request)?.consent) ?? {};
  return terms === true ? { terms, adult: adult === true } : null;
}
