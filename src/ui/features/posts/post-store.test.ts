import { afterEach, expect, test, vi } from 'vitest';
import { scheduleText } from '#channel/publish/rules/calendar-days.ts';
import type { SocialJob } from '#shared/social.ts';
import { inbox } from '#ui/features/inbox/inbox-store.ts';
import { noticeConnections } from './post-notices.ts';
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
  // Timers stand still while the computer sleeps.
  vi.setSystemTime(Date.parse(post.scheduledAt!));
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  expect(inbox.get().notices).toMatchObject([
    { id: 'upload-done:job', kind: 'upload-done', read: undefined },
  ]);
  await vi.advanceTimersByTimeAsync(86_400_000);
  expect(jobs).toHaveBeenCalledTimes(2);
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

test('a failure is news until its post was sent again, however old it is; an old success is none', async () => {
  const job = { platform: 'youtube', title: '면접', updatedAt: '2026-01-01T09:00:00Z' };
  const ledger = { ok: true, entries: [] as object[], unsure: [] };
  let jobs: object[] = [
    { ...job, id: 'failed', status: 'failed', errorCode: 'yt_media' },
    { ...job, id: 'done', status: 'done' },
  ];
  const social = { jobs: async () => ({ ok: true, jobs }), ledger: async () => ledger };
  vi.stubGlobal('qxDesktop', { shorts: { social } });
  const unread = async () => {
    await refreshPosts();
    return inbox.get().notices.flatMap(({ id, read }) => (read ? [] : id));
  };
  expect(await unread()).toEqual(['upload-fail:failed']);
  ledger.entries = [{ jobId: 'again', repeats: ['failed'] }];
  expect(await unread()).toEqual([]);
  // Some servers repeat the job itself, which may fail once more.
  ledger.entries = [];
  expect(await unread()).toEqual(['upload-fail:failed']);
  jobs = [{ ...job, id: 'failed', status: 'queued' }];
  expect(await unread()).toEqual([]);
});

test('the inbox asks for a new connection until there is one', () => {
  const now = Date.parse('2026-03-01T09:00:00Z');
  const account = { id: 'a', platform: 'youtube', expiresAt: '2026-02-28T00:00:00Z' } as const;
  noticeConnections([account], now);
  expect(inbox.get().notices).toMatchObject([{ kind: 'connection-lost' }]);
  noticeConnections([{ ...account, expiresAt: '2026-06-01T00:00:00Z' }], now);
  expect(inbox.get().notices).toEqual([]);
});
