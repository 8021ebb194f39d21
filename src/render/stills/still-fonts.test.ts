import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { fontsDirFor } from './still-fonts.ts';

const FILES = [
  'GothicA1-Bold.ttf',
  'GothicA1-ExtraBold.ttf',
  'Jua-Regular.ttf',
  'NotoEmoji-Bold.ttf',
  'own.ttf',
];

test.skipIf(process.platform === 'win32').each([
  ['Style: A,Gothic A1,72\nStyle: B,Arial,1', ['GothicA1-Bold.ttf', 'GothicA1-ExtraBold.ttf', 'own.ttf']],
  ['Style: A,Jua,72\nDialogue: {\\fnNoto Emoji\\b1}x{\\fn}', FILES.slice(2)],
  ['Style: A,Jua,72\nDialogue: {\\fn주아}x', FILES],
])('a still keeps every font that %j can draw with', async (document, kept) => {
  const root = mkdtempSync(join(tmpdir(), 'still-fonts-'));
  onTestFinished(() => rm(root, { recursive: true, force: true, maxRetries: 9 }));
  const [whole, assPath] = [join(root, 'whole'), join(root, 'a.ass')];
  mkdirSync(whole);
  for (const name of FILES) writeFileSync(join(whole, name), '');
  writeFileSync(assPath, document);
  expect(readdirSync(await fontsDirFor(assPath, whole, root)).sort()).toEqual(kept);
});
