import { ANIMATED_STICKERS, stickerIdOf } from '#media/emoji/own-stickers.ts';
import { DRAWN_NAMES } from './ko-sticker-names.ts';

const DRAWN_FILE = /[/\\]stickers[/\\]a\d+-([a-z-]+)\.png$/;
const EMOJI_FILE = /[/\\](?:stickers[/\\]e\d+-|emoji_u)([\w-]+)\.png$/;
const CODES = /^[\da-f]{2,5}(?:_[\da-f]{2,5})*$/;
/** Code points that join or frame the characters before them. */
const JOINERS = ['200d', '20e3'];

/** Emoji with short codes, such as ❤, are letters unless this code point follows. */
const signOf = (code: string) =>
  String.fromCodePoint(Number.parseInt(code, 16)) +
  (code.length < 5 && !JOINERS.includes(code) ? '\uFE0F' : '');

/** Returns a sticker's name or an emoji's character for a file. Undefined for the user's own pictures. */
export function stickerName(path: string): string | undefined {
  const drawn = DRAWN_FILE.exec(path)?.[1];
  if (drawn) return DRAWN_NAMES[drawn]?.[0];
  const code = EMOJI_FILE.exec(path)?.[1];
  const own = stickerIdOf(code);
  if (own) return ANIMATED_STICKERS.find(({ id }) => id === own)!.name;
  return code && CODES.test(code) ? code.split('_').map(signOf).join('') : undefined;
}
