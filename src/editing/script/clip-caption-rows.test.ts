import { expect, test } from 'vitest';
import type { Caption, Clip } from '#shared/project/project-types.ts';
import { createListStore } from '#ui/kit/state/list-store.ts';
import { clipCaptionRows } from './clip-caption-rows.ts';

const line = (captionId: string, text: string, more: Partial<Caption> = {}): Caption => ({
  captionId,
  text,
  fromSeconds: 1,
  toSeconds: 2,
  wordStart: null,
  wordEnd: null,
  ...more,
});
const cut = (id: string, sourceStart: number, captions: Caption[], speed?: number) => ({
  id,
  sourceStart,
  sourceEnd: sourceStart + 4,
  captions,
  boundaryEditedByUser: false,
  ...(speed && { speed }),
});

test('lists each caption once, with its times on the source and as played', () => {
  const clip: Clip = {
    id: 'clip',
    title: '',
    hook: '',
    design: { speed: 2 },
    segments: [
      cut('a', 10, [line('one', ' 바다에  왔어요 '), line('gone', '아', { excluded: true })]),
      cut(
        'b',
        50,
        [line('one', '또'), line('two', '안녕'), line('hidden', '쉿', { hidden: true }), line('empty', ' ')],
        1,
      ),
    ],
  };
  expect(clipCaptionRows(clip)).toEqual([
    { text: '바다에 왔어요', outStart: 0.5, outEnd: 1 },
    { text: '안녕', outStart: 3, outEnd: 4 },
  ]);
});

test('a list keeps what it had when a load fails, and loads once by itself', async () => {
  const answers: unknown[] = [['가', '나'], null, new Error('off')];
  let loads = 0;
  const store = createListStore<string>(() => ({
    async list() {
      loads += 1;
      const answer = answers.shift();
      if (answer instanceof Error) throw answer;
      return answer;
    },
  }));
  let told = 0;
  store.subscribe(() => {
    told += 1;
  });
  store.ensure();
  store.ensure();
  await Promise.resolve();
  await expect.poll(() => store.get()).toEqual(['가', '나']);
  expect([loads, await store.reload(), await store.reload()]).toEqual([1, ['가', '나'], ['가', '나']]);
  store.ensure();
  expect([loads, told]).toEqual([3, 3]);
});
