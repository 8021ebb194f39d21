import { RESULT_URL_HOSTNAMES } from '#shared/limits.ts';

/** Callers that build long links, such as mails, shorten their text to fit this limit. */
export const MAX_URL_LENGTH = 8192;
const MAX_RESULT_LINK_LENGTH = 2048;
/** Hosts of a sign-in service on this machine, used in tests. */
const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]'];

export type BlockCode = 'not-string' | 'too-long' | 'parse' | 'credentials' | 'http' | 'scheme';
type UrlVerdict = { ok: true; url: string } | { ok: false; code: BlockCode };

/** Whether an address may leave the application. It is judged as the system will parse it, not by its text. */
export function externalUrlVerdict(value: unknown): UrlVerdict {
  const blocked = (code: BlockCode): UrlVerdict => ({ ok: false, code });
  if (typeof value !== 'string' || value === '') return blocked('not-string');
  if (value.length > MAX_URL_LENGTH) return blocked('too-long');
  if (!URL.canParse(value)) return blocked('parse');
  const url = new URL(value);
  if (url.username || url.password) return blocked('credentials');
  if (url.protocol === 'http:' && !LOOPBACK_HOSTS.includes(url.hostname)) return blocked('http');
  return ['https:', 'mailto:', 'http:'].includes(url.protocol)
    ? { ok: true, url: url.href }
    : blocked('scheme');
}

/** Whether an address is the page of a published post. */
export function isResultUrl(value: unknown): value is string {
  if (typeof value !== 'string' || value.length > MAX_RESULT_LINK_LENGTH || !URL.canParse(value))
    return false;
  const { protocol, hostname } = new URL(value);
  return protocol === 'https:' && RESULT_URL_HOSTNAMES.includes(hostname);
}
