import { expect, test, vi } from 'vitest';
import type { LibraryItem } from '#exports/library/requests.ts';
import type { PublishRequest } from '#shared/social.ts';
import { publishFromLibrary } from './hand-off.ts';
import { publishNow } from './publish-run.ts';
import { publishing } from './publish-store.ts';

const answerRefusal = vi.hoisted(() => vi.fn());
vi.mock('#ui/account/sheets.ts', () => ({ answerRefusal }));

test('a sign-in that has ended is asked for again, and then the same post goes out', async () => {
  let signedIn = false;
  answerRefusal.mockImplementation(async () => {
    signedIn = true;
    return { next: 'retry' };
  });
  const publish = vi.fn(async () =>
    signedIn ? { ok: true, job: { id: 'job', status: 'queued' } } : { ok: false },
  );
  const none = async () => ({ ok: false });
  const social = { publish, jobs: none, ledger: none, seen: none };
  const auth = { getState: async () => ({ signedIn }) };
  vi.stubGlobal('qxDesktop', { shorts: { social, auth, library: { list: none } } });
  await publishFromLibrary([{ id: 'film', title: '바다', path: '/a.mp4' } as LibraryItem]);
  await vi.waitUntil(() => !publishing.get().isReadingMarks);
  await publishNow([{ item: 0, payload: { title: '바다', platform: 'youtube' } as PublishRequest }]);
  expect(answerRefusal.mock.calls).toEqual([['auth']]);
  expect(publishing.get().set?.results).toMatchObject([{ job: { id: 'job' } }]);
});
