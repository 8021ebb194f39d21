import { expect, test } from 'vitest';
import { stickerName } from './sticker-name.ts';

test.each([
  ['/app/assets/stickers/a001-subscribe.png', '구독'],
  ['C:\\app\\assets\\stickers\\e047-2764.png', '❤️'],
  ['/data/emoji/2d/128/emoji_u1f44d_1f3fd.png', '👍🏽'],
  ['/data/emoji/3d/128/emoji_u2764_200d_1f525.png', '❤️‍🔥'],
  ['/data/emoji/anim/emoji_uqx-heart-pop.png', '하트 뿅'],
  ['/data/library/layers/3f2a001b.png', undefined],
])('%s', (path, name) => {
  expect(stickerName(path)).toBe(name);
});
