import { expect, test } from 'vitest';
import { toggleVideoCardOption } from './card-options.ts';

test.each([
  [{ round: true }, 'soft', { round: true, soft: true }],
  [{ soft: true }, 'phone', { soft: true }],
  [{ border: 'yellow' }, 'soft', { border: 'yellow' }],
  [{ frame: 'phone', titleRoom: true }, 'glass', { frame: 'glass', titleRoom: true }],
  [{ border: 'yellow' }, 'border', null],
  [{ border: 'auto', soft: true }, 'soft', { border: 'auto' }],
] as const)('%o with %s pressed', (card, option, after) => {
  expect(toggleVideoCardOption(card, option)).toEqual(after);
});
