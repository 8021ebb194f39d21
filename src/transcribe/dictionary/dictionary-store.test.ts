/*
 * Checks the dictionary store against real files in a temporary folder. Every test gets a new
 * folder and store, and several write the file directly to imitate damage or edits by hand. They
 * cover the order and limits of entries, the backup of damaged content, and the rule that a file
 * which can't be read or backed up is not overwritten.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createDictionaryStore } from './dictionary-store.ts';

/**
 * The fixed date makes entries with the same words equal, so whole lists can be compared.
 */
const entry = (from: string, to = '카카오톡') => ({ from, to, addedAt: '2026-01-01T00:00:00.000Z' });

let dir: string;
let filePath: string;
let store: ReturnType<typeof createDictionaryStore>;
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), 'dictionary-'));
  // The folder "new" doesn't exist yet, so the first write has to create it.
  filePath = join(dir, 'new', 'dictionary.json');
  store = createDictionaryStore({ filePath });
});
afterEach(() => rm(dir, { recursive: true }));

const wrongWords = async () => {
  const answer = await store.list();
  return answer.ok && answer.entries.map(({ from }) => from);
};

test('entries are kept in order, one for each wrong word, also when they come together', async () => {
  expect(await store.list()).toEqual({ ok: true, entries: [] });
  // The three additions start without waiting for each other. Each one reads and rewrites the
  // whole file, so entries would get lost if the store didn't run them in turn.
  await Promise.all(['가', '나', ' 다 '].map((from) => store.add(entry(from))));
  // A replacement removes the old entry and appends the new one. The count stays at 3, and the
  // word moves to the end.
  expect(await store.add(entry('가', '각'))).toMatchObject({ entries: { length: 3 } });
  expect(await wrongWords()).toEqual(['나', ' 다 ', '가']);
  // Removing an unknown word succeeds and changes nothing in the list.
  expect(await store.remove('없음')).toMatchObject({ ok: true, entries: { length: 3 } });
  await store.remove('나');
  expect(JSON.parse(await readFile(filePath, 'utf8'))).toEqual({
    version: 1,
    entries: [entry(' 다 '), entry('가', '각')],
  });
  // Neither a temporary file nor a backup may remain after ordinary changes.
  expect(await readdir(join(dir, 'new'))).toEqual(['dictionary.json']);
});

test('useless entries are refused, and a full dictionary takes only replacements', async () => {
  // In order: a word replaced by itself, 65 characters where 64 are allowed, a tab, an empty word,
  // and an entry without a date.
  const useless = [
    entry('같다', '같다'),
    entry('가'.repeat(65)),
    entry('가\t나'),
    entry(''),
    { from: '가', to: '나' },
  ];
  for (const value of [...useless, null])
    expect(await store.add(value)).toEqual({ ok: false, reason: 'invalid' });
  expect(await store.remove(undefined)).toEqual({ ok: false, reason: 'invalid' });
  // A word of exactly 64 characters is accepted. This write also creates the folder that
  // `writeFile` needs below.
  await store.add(entry('가'.repeat(64)));
  const entries = Array.from({ length: 500 }, (_, index) => entry(`${index}`));
  await writeFile(filePath, JSON.stringify({ version: 2, entries }));
  // A new word leaves 500 others, which reaches the limit. Replacing "7" leaves 499 others, so the
  // list is back at 500.
  expect(await store.add(entry('새말'))).toEqual({ ok: false, reason: 'limit' });
  expect(await store.add(entry('7', '칠'))).toMatchObject({ ok: true, entries: { length: 500 } });
});

test('what could not be read survives the next change', async () => {
  await store.add(entry('가'));
  // Each case pairs a file's text with the words that are still readable: broken JSON, JSON
  // without a list of entries, and a list in which one entry has a number as its date.
  const damaged = [
    ['{"entries": [', []],
    ['[1, 2]', []],
    [JSON.stringify({ entries: [entry('나'), { ...entry('다'), addedAt: 7 }] }), ['나']],
  ] as const;
  for (const [text, readable] of damaged) {
    await writeFile(filePath, text);
    expect(await wrongWords()).toEqual(readable);
    await store.add(entry('라'));
    expect(await wrongWords()).toEqual([...readable, '라']);
    // The backup holds the exact text from this round and has replaced the one from the round
    // before.
    expect(await readFile(`${filePath}.bak`, 'utf8')).toBe(text);
  }
  await writeFile(filePath, damaged[2][0]);
  const first = await store.list();
  expect(first).toMatchObject({ dropped: 1, droppedKey: expect.stringMatching(/^[0-9a-f]{16}$/) });
  // Reading the unchanged file again must give the same key, since it is computed from the text.
  expect(await store.list()).toEqual(first);
});

test('a file that can be neither read nor put aside is left as it is', async () => {
  await store.add(entry('가'));
  await writeFile(filePath, 'mine');
  // A file can't replace this folder.
  await mkdir(join(`${filePath}.bak`, 'full'), { recursive: true });
  await expect(store.add(entry('나'))).rejects.toThrow();
  expect(await readFile(filePath, 'utf8')).toBe('mine');
});

// A link to itself can't be read, like a file that another program holds. On Windows it counts as missing.
test.skipIf(process.platform === 'win32')("a file that can't be read now is not written over", async () => {
  await mkdir(dirname(filePath), { recursive: true });
  await symlink('dictionary.json', filePath);
  // Only a missing file counts as an empty dictionary. Any other read error rejects the change
  // before anything is written.
  await expect(store.add(entry('나'))).rejects.toThrow('ELOOP');
  expect(await readdir(join(dir, 'new'))).toEqual(['dictionary.json']);
});
