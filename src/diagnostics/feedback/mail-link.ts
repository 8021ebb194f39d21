import { type FeedbackKind, KIND_SUBJECT } from './formats.ts';

const MAIL_TEXT_MAX = 1500;
/** How many characters one Korean syllable needs in an encoded link. */
const ENCODED_SYLLABLE = 9;

interface Mail {
  kind: FeedbackKind;
  text: string;
  appVersion: string;
  platform: string;
}

/** Makes an e-mail link. The text is shortened until the link has at most `maxLength` characters. */
export function mailtoOf(
  address: string,
  { kind, text, appVersion, platform }: Mail,
  maxLength: number,
): string {
  const at = address.lastIndexOf('@');
  const to = encodeURIComponent(address.slice(0, at)) + address.slice(at);
  const subject = encodeURIComponent(`문의·의견 — ${KIND_SUBJECT[kind]}`);
  const letters = Array.from(text);
  let count = Math.min(letters.length, MAIL_TEXT_MAX);
  for (;;) {
    const shown = letters.slice(0, count).join('') + (count < letters.length ? '…' : '');
    const body = encodeURIComponent(`${shown}\n\n— 앱 판 ${appVersion} · ${platform}`);
    const link = `mailto:${to}?subject=${subject}&body=${body}`;
    if (link.length <= maxLength || count === 0) return link;
    count = Math.max(0, count - Math.ceil((link.length - maxLength) / ENCODED_SYLLABLE));
  }
}
