import { readdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createRecipeStore } from './photo-recipes.ts';
import { testFolder } from './testing/folder.ts';

const media = [
  { kind: 'video', id: '/a.mp4' },
  { kind: 'photo', id: '/b.jpg' },
];
const RECIPE = JSON.stringify({ templateId: 'scrapbook', content: { media } });
const TODAY = Date.now() / 1000;

function setUp() {
  const dir = testFolder();
  function put(name: string, daysAgo: number, text = RECIPE) {
    writeFileSync(join(dir, name), text);
    utimesSync(join(dir, name), TODAY, TODAY - daysAgo * 86_400);
    return join(dir, name);
  }
  return { dir, put, store: createRecipeStore(dir) };
}

test('a recipe that is refused writes nothing, and no id leads out of the folder', async () => {
  const { dir, put, store } = setUp();
  for (const [id, text] of [
    ['../a', RECIPE],
    ['a'.repeat(81), RECIPE],
    ['a', '{'],
    ['a', `"${'가'.repeat(600_000)}"`],
  ]) {
    await expect(store.save(id, text, () => undefined)).rejects.toThrow();
  }
  expect(readdirSync(dir)).toEqual([]);
  put('a.json', 0);
  expect(await createRecipeStore(join(dir, 'deep')).load('../a')).toBeNull();
});

test('the cover is the first photo, and stays when that is not at hand', async () => {
  const { put, store } = setUp();
  async function coverAfter(thumb?: string) {
    await store.save('a', RECIPE, (photo) => (photo === '/b.jpg' ? thumb : undefined));
    return (await store.list())[0]!.cover;
  }
  expect(await coverAfter(put('thumb', 0, 'jpeg'))).toBe('data:image/jpeg;base64,anBlZw==');
  expect(await coverAfter()).toBe('data:image/jpeg;base64,anBlZw==');
  expect(await coverAfter(put('thumb', 0, 'x'.repeat(300_000)))).toBeNull();
  expect(await store.load('a')).toBe(RECIPE);
});

test('the five newest sound recipes are listed', async () => {
  const { put, store } = setUp();
  for (const [id, daysAgo] of Object.entries({ a: 6, b: 2, c: 2, d: 1, e: 4, f: 3 }))
    put(`${id}.json`, daysAgo);
  for (const name of ['x_y.json', '.a.json', 'a.json.bak']) put(name, 0);
  for (const [index, text] of ['{', '{"content":{"media":[]}}', RECIPE.padEnd(2 ** 20 + 1)].entries())
    put(`bad${index}.json`, 0, text);
  expect((await store.list()).map(({ projectId }) => projectId).join('')).toBe('dbcfe');
});

test('only old files without a project are swept', async () => {
  const { dir, put, store } = setUp();
  for (const name of ['A.json', 'A.cover.jpg', 'B.json', 'B.cover.jpg', '.A.json.tmp-0a1b2c', 'notes.txt'])
    put(name, 8);
  put('C.json', 6);
  await store.sweep(['A']);
  expect(readdirSync(dir)).toEqual(['A.cover.jpg', 'A.json', 'C.json', 'notes.txt']);
});
