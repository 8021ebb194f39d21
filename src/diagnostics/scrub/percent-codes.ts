// Decodes percent-encoded text, which could hide names and secrets from the other rules.
import { ROOT_NAMES } from './paths.ts';

const PERCENT_ROUNDS = 6;
const CODES = /(?:%[0-9a-f]{2})+/gi;
const CHARACTER =
  /%[0-7][0-9a-f]|%[cd][0-9a-f]%[89ab][0-9a-f]|%e[0-9a-f](?:%[89ab][0-9a-f]){2}|%f[0-7](?:%[89ab][0-9a-f]){3}/gi;
const ENCODED_PATH = new RegExp(`%(?:25)*(?:2F(?:${ROOT_NAMES})(?![a-z0-9])|5C)|^~%(?:25)*2F`, 'i');

/** Decodes a text; null when it isn't valid UTF-8. Decoded characters that would end a path are replaced. */
function decoded(codes: string): string | null {
  try {
    return decodeURIComponent(codes)
      .replace(/[^ -~\u0080-\uffff]/g, ' ')
      .replace(/["<>|]/g, '_');
  } catch {
    return null;
  }
}

const decodeOnce = (text: string) =>
  text.replace(CODES, (run) => decoded(run) ?? run.replace(CHARACTER, (codes) => decoded(codes) ?? codes));

export function decodePercents(encoded: string): { text: string; isSettled: boolean } {
  let text = encoded;
  for (let round = 0; ; round += 1) {
    const next = decodeOnce(text);
    if (next === text || round === PERCENT_ROUNDS) return { text, isSettled: next === text };
    text = next;
  }
}

export function wipeEncoded(text: string): string {
  return text.replace(/[^\s"<>|]+/g, (token) => {
    if (!/%[0-9a-f]{2}/i.test(token)) return token;
    return ENCODED_PATH.test(token) ? '<path>' : '<encoded>';
  });
}
