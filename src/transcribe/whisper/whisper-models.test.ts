import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { writeToyModel } from '../../../test/fixtures/toy-whisper-model.mjs';
import { pickModelForDevice } from './whisper-models.ts';
import { countWhisperTokens, promptTokenCount } from './whisper-prompt-tokens.ts';

test('each machine gets the best model that it can bear', () => {
  const GIB = 2 ** 30;
  const cases: [platform: string, arch: string, memory: number, id: string][] = [
    ['darwin', 'arm64', 8 * GIB, 'large-v3-turbo'],
    ['darwin', 'x64', 8 * GIB, 'large-v3-turbo-q5_0'],
    ['win32', 'x64', 32 * GIB, 'large-v3-turbo'],
    ['win32', 'x64', 15.9 * GIB, 'large-v3-turbo-q5_0'],
    ['win32', 'x64', 4 * GIB, 'small'],
    ['linux', 'x64', Number.NaN, 'small'],
  ];
  for (const [platform, arch, totalMemoryBytes, id] of cases) {
    expect(pickModelForDevice({ platform, arch, totalMemoryBytes }).id).toBe(id);
  }
});

test('tokens are counted as whisper does: by the longest known piece, never across words', () => {
  const bytes = (text: string) => Buffer.from(text).toString('latin1');
  const vocabulary = new Set(['a', 'b', 'ab', ' ab', ' ', '1', ' 카카오', '톡', "'s"].map(bytes));
  const counts = ['ab ab', 'ab  ab', "ab's", 'ab11', ' 카카오톡', '카'].map((text) =>
    countWhisperTokens(vocabulary, text),
  );
  expect(counts).toEqual([2, 3, 2, 3, 2, 0]);
});

test('the vocabulary comes from the head of the model file', async () => {
  const dir = await mkdtemp(join(tmpdir(), 'models-'));
  try {
    const model = join(dir, 'model.bin');
    writeToyModel(model, ['안녕하세요.']);
    // Seven tokens: one for each syllable, one more for the syllable that is split in two, and one for the full stop.
    expect(promptTokenCount(model, ' 안녕하세요.')).toBe(7);

    // A file that was unreadable once counts as unreadable until the application restarts.
    const broken = join(dir, 'broken.bin');
    await writeFile(broken, 'no model at all');
    expect(promptTokenCount(broken, 'a')).toBeNull();
    writeToyModel(broken, ['안녕하세요.']);
    expect(promptTokenCount(broken, 'a')).toBeNull();
    expect(promptTokenCount(broken, '')).toBe(0);
  } finally {
    await rm(dir, { recursive: true });
  }
});
