import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createOnboardingStore, type OnboardingStore } from './onboarding-store.ts';

let dir: string;
let file: string;
let store: OnboardingStore;
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), 'onboarding-'));
  file = join(dir, 'onboarding.json');
  store = createOnboardingStore(file, () => 0);
});
afterEach(() => rm(dir, { recursive: true }));
const stored = async () => JSON.parse(await readFile(file, 'utf8'));
const NOT_SEEN = { ok: true, seenTour: false, seenAt: null, tourVersion: null };

test('marks that arrive together all reach the file', async () => {
  expect(await store.get()).toEqual(NOT_SEEN);
  expect(await store.coach()).toEqual({ ok: true, seen: [], off: false });
  expect(await readdir(dir)).toEqual([]);
  await Promise.all([
    store.coach({ panel: 'cut-list' }),
    store.set(true, 3),
    store.coach({ panel: 'captions' }),
    store.coach({ panel: 'captions', off: true }),
    store.coach({ panel: 'Bad1' }),
  ]);
  expect(await stored()).toEqual({
    version: 1,
    seenTour: true,
    seenAt: '1970-01-01T00:00:00.000Z',
    tourVersion: 3,
    coach: ['cut-list', 'captions'],
    coachOff: true,
  });
  await store.set(false);
  expect(await stored()).toEqual({ version: 1, seenTour: false, seenAt: null });
  expect(await readdir(dir)).toEqual(['onboarding.json']);
});

test('only sound values are taken, from callers and from old files', async () => {
  const invalid = { ok: false, reason: 'invalid' };
  expect(await store.set('yes')).toEqual(invalid);
  for (const version of [0, 100, 2.5, null]) expect(await store.set(true, version)).toEqual(invalid);
  await writeFile(file, '[1]');
  expect(await store.get()).toEqual(NOT_SEEN);
  const panels = Array.from({ length: 60 }, (_, n) => 'p'.repeat((n % 32) + 1) + (n > 31 ? '-' : ''));
  await writeFile(file, JSON.stringify({ seenTour: true, coach: ['a', 'a', 7, 'B', ...panels] }));
  expect(await store.get()).toMatchObject({ seenTour: true, tourVersion: 1 });
  const { seen } = (await store.coach({ panel: 'one-more' })) as { seen: string[] };
  expect(seen).toHaveLength(50);
  expect(seen).not.toContain('one-more');
});

test('a file that cannot be read now is not written over', async () => {
  await mkdir(file);
  expect(await store.get()).toEqual(NOT_SEEN);
  expect(await store.set(true)).toEqual({ ok: false, reason: 'unreadable' });
  expect(await store.coach({ panel: 'captions' })).toEqual({ ok: false });
  expect(await readdir(dir)).toEqual(['onboarding.json']);
});
