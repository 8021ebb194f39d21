import { expect, test } from 'vitest';
import { writeKept } from '#ui/kit/state/page-storage.ts';
import { readChoices, rememberChoices } from './remembered-choices.ts';

test('of stored choices only the valid ones come back', () => {
  writeKept('qx.editor.choices', {
    howto: 'other',
    bgmAuto: false,
    lastAskNote: [' 웃긴 곳 ', '', 3, '웃긴 곳'],
  });
  expect(readChoices()).toEqual({ bgmAuto: false, lastAskNote: ['웃긴 곳'] });
  rememberChoices({ howto: 'ai' });
  expect(readChoices()).toEqual({ howto: 'ai', bgmAuto: false, lastAskNote: ['웃긴 곳'] });
});
