import { expect, test } from 'vitest';
import { rememberedChoices } from './remembered-choices.ts';

test('of stored choices only the valid ones come back', () => {
  const stored = {
    howto: 'other',
    bgmAuto: false,
    guestImport: false,
    exportPreset: 'hd',
    lastAskNote: [' 웃긴 곳 ', '', 3, '웃긴 곳'],
  };
  expect(rememberedChoices(JSON.stringify(stored))).toEqual({
    bgmAuto: false,
    exportPreset: 'hd',
    lastAskNote: ['웃긴 곳'],
  });
  for (const value of ['{', '[]', null]) expect(rememberedChoices(value)).toEqual({});
});
