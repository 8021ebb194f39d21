import { expect, test, vi } from 'vitest';
import type { CopyRequest } from '#shared/copy-types.ts';
import { dropOutdatedDraft, readUploadDrafts, saveUploadDraft } from './upload-drafts.ts';
import { prefill } from './upload-texts.ts';

const kept = new Map<string, string>();
vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });

const MINE = { title: '내 글', description: '', tags: [] };
const result = { uploads: [{ title: 'AI', description: '설명', hashtags: ['#쇼츠'] }] };

test('a lost request is sent again under its id, and what the user wrote meanwhile stays', async () => {
  const ids: unknown[] = [];
  const copyClient = {
    prefillSupported: async () => true,
    async generate({ requestId, text }: CopyRequest) {
      if (ids.push(requestId) === 1) throw new Error('lost');
      if (text === 'b') saveUploadDraft('b', { all: MINE });
      return { ok: true, result } as const;
    },
  };
  await Promise.all(
    ['a', 'b', 'a'].map((text) => prefill({ clipKey: text, text, title: '' }, copyClient, 0)),
  );
  expect(ids).toEqual([
    expect.stringMatching(/^.{8}-.{4}-5.{3}-[89ab].{3}-.{12}$/),
    ids[0],
    expect.anything(),
  ]);
  expect(Object.fromEntries(readUploadDrafts())).toMatchObject({
    a: { all: { title: 'AI', tags: ['쇼츠'], prefilled: true } },
    b: { all: MINE },
  });

  // A text about words that were corrected since is written anew, but not the user's.
  const { of } = readUploadDrafts().get('a')!.all!;
  const isKept = (clipKey: string, now: string) => {
    dropOutdatedDraft(clipKey, now);
    return readUploadDrafts().has(clipKey);
  };
  expect([isKept('a', of!), isKept('a', 'other'), isKept('b', 'other')]).toEqual([true, false, true]);
  await prefill({ clipKey: 'a', text: 'a', title: '' }, copyClient, 0);
  expect(readUploadDrafts().get('a')?.all?.of).toBe(of);

  // Full storage drops AI texts before older texts of the user.
  saveUploadDraft('a', readUploadDrafts().get('a')!);
  for (let at = 0; at < 99; at += 1) saveUploadDraft(`${at}`, { all: MINE });
  expect(['a', 'b'].map((key) => readUploadDrafts().has(key))).toEqual([false, true]);
});
