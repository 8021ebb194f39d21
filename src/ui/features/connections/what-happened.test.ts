import { afterEach, expect, test, vi } from 'vitest';
import { inbox } from '#ui/features/inbox/inbox-store.ts';
import { tellWhatHappened } from './what-happened.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  inbox.set({ notices: [], gone: [] });
});

test.each(['online', 'focus'])(
  'posts are read again at “%s”, until the server has answered',
  async (event) => {
    vi.useFakeTimers({ now: Date.parse('2026-03-01T09:00:00Z') });
    const window = new EventTarget();
    const done = { id: 'job', platform: 'youtube', status: 'done', updatedAt: '2026-03-01T08:00:00Z' };
    let isOnline = false;
    const jobs = vi.fn(async () => (isOnline ? { ok: true, jobs: [done] } : { ok: false }));
    const accounts = async () => (isOnline ? { ok: true, accounts: [] } : { ok: false });
    const social = { jobs, accounts, ledger: async () => ({ ok: true, entries: [], unsure: [] }) };
    vi.stubGlobal('window', window);
    vi.stubGlobal('qxDesktop', { shorts: { social, auth: { getState: async () => null } } });

    await tellWhatHappened();
    window.dispatchEvent(new Event('focus'));
    await vi.advanceTimersByTimeAsync(60_000);
    expect(jobs).toHaveBeenCalledOnce();
    isOnline = true;
    for (const calls of [2, 2]) {
      window.dispatchEvent(new Event(event));
      await vi.advanceTimersByTimeAsync(60_000);
      expect(jobs).toHaveBeenCalledTimes(calls);
    }
    expect(inbox.get().notices).toMatchObject([{ kind: 'upload-done' }]);
  },
);
