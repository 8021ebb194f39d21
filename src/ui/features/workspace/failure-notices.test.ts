import { afterEach, expect, test, vi } from 'vitest';
import { inbox } from '#ui/features/inbox/inbox-store.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { noticeCutOffFilms } from './failure-notices.ts';

const before = inbox.get();
afterEach(() => {
  inbox.set(before);
  vi.unstubAllGlobals();
  jobs.set({ rows: [] });
});

test('a film that a quit has cut off is told at the next start, one that goes on or has ended is not', () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: kept.set.bind(kept),
  });
  const film = (projectId: string, endedAt: number | null = null) =>
    ({ id: projectId, kind: 'render', projectId, endedAt }) as never;
  noticeCutOffFilms();
  jobs.set({ rows: [film('cut'), film('goes-on'), film('ended')] });
  jobs.set({ rows: [film('cut'), film('goes-on'), film('ended', 1)] });

  const atQuit = new Map(kept);
  jobs.set({ rows: [film('goes-on')] });
  for (const [key, value] of atQuit) kept.set(key, value);
  noticeCutOffFilms();
  const told = inbox.get().notices.filter(({ kind }) => kind === 'render-fail');
  expect(told.map(({ target }) => target?.id)).toEqual(['cut']);
});
