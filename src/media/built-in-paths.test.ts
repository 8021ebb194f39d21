/*
 * Checks that a stored JSON text gets the present location of a built-in picture, and that any
 * other string comes back as it was.
 */
import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { createBuiltInPathMender } from './built-in-paths.ts';

const mend = createBuiltInPathMender({
  getBackgroundsDir: () => resolve('assets/backgrounds'),
  getStickersDir: () => resolve('assets/stickers'),
});
const STICKER = resolve('assets/stickers/a002-like.png');
/**
 * The quotation marks become escapes in JSON, so the mender has to match across backslashes.
 */
const OLD_STICKER = '/home/민수/옛 "폴더"/resources/app/assets/stickers/a002-like.png';

test.each<[stored: string, mended?: string]>([
  [OLD_STICKER, STICKER],
  [createMediaProtocolUrl(OLD_STICKER), createMediaProtocolUrl(STICKER)],
  ['C:\\앱\\resources\\app\\assets\\backgrounds\\03-mint.png', resolve('assets/backgrounds/03-mint.png')],
  ['/home/민수/data/assets/backgrounds/0f3a9c.png'],
  ['/home/민수/Pictures/a002-like.png'],
  ['자막에 적은 "/app/assets/stickers/a002-like.png'],
])('%s is found in this installation only when it is built in', (stored, mended = stored) => {
  // The neighbours must survive: "/" starts like a path but lacks .png, and "b.png" ends like a
  // picture but has no root.
  const record = (path: string) => ({ before: '/', layers: [{ path }], after: 'b.png' });
  expect(JSON.parse(mend(JSON.stringify(record(stored))))).toEqual(record(mended));
});
