import { afterEach, expect, test, vi } from 'vitest';
import { scheduleText } from '#channel/publish/rules/calendar-days.ts';
import type { SocialJob } from '#shared/social.ts';
import { inbox } from '#ui/features/inbox/inbox-store.ts';
import { refreshPosts } from './post-store.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  inbox.set({ notices: [], gone: [] });
});

test.each([
  ['sent when it was due', {}],
  [
    'held by the platform until then',
    { status: 'done', preUploaded: true, updatedAt: '2026-03-01T08:00:00Z' },
  ],
] as const)('the inbox tells how a scheduled post ended while no screen showed it: %s', async (_, held) => {
  vi.useFakeTimers({ now: Date.parse('2026-03-01T09:00:00Z') });
  const post: SocialJob = {
    id: 'job',
    platform: 'youtube',
    status: 'queued',
    title: '면접',
    scheduledAt: '2026-03-03T09:00:00Z',
    ...held,
  };
  const jobs = vi.fn(async () => {
    const isOver = Date.now() >= Date.parse(post.scheduledAt!);
    const ended = { status: 'done', updatedAt: new Date().toISOString(), ...held } as const;
    return { ok: true, jobs: [isOver ? { ...post, ...ended } : post] };
  });
  vi.stubGlobal('qxDesktop', { shorts: { social: { jobs, ledger: async () => ({ ok: false }) } } });
  await refreshPosts();
  expect(inbox.get().notices).toEqual([]);
  await vi.advanceTimersByTimeAsync(3 * 86_400_000);
  expect(inbox.get().notices).toMatchObject([
    { id: 'upload-done:job', kind: 'upload-done', read: undefined },
  ]);
  // One check per day, one at the due time, and none afterwards.
  expect(jobs.mock.calls.length).toBeLessThan(6);
});

test('the inbox follows a scheduled post that is moved, and forgets one that is withdrawn', async () => {
  const notice = {
    id: 'upload-scheduled:job',
    kind: 'upload-scheduled',
    at: '2026-03-01T09:00:00Z',
  } as const;
  inbox.set({ notices: [{ ...notice, text: '3월 3일에 올려요' }], gone: [] });
  const job = { id: 'job', platform: 'youtube', status: 'queued', title: '면접' };
  const answerWith = (change: object) =>
    vi.stubGlobal('qxDesktop', {
      shorts: {
        social: {
          jobs: async () => ({ ok: true, jobs: [{ ...job, ...change }] }),
          ledger: async () => ({ ok: false }),
        },
      },
    });
  const scheduledAt = '2099-03-05T09:00:00Z';
  answerWith({ scheduledAt });
  await refreshPosts();
  expect(inbox.get().notices).toMatchObject([{ text: expect.stringContaining(scheduleText(scheduledAt)) }]);
  answerWith({ scheduledAt, status: 'canceled' });
  await refreshPosts();
  expect(inbox.get().notices).toEqual([]);
});
