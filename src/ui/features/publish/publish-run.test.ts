import { expect, test, vi } from 'vitest';
import { REASON_LABELS } from '#channel/publish/rules/ko-jobs.ts';
import { namesOldNumber } from '#exports/library/old-numbers.ts';
import type { LibraryItem, SeenMark } from '#exports/library/requests.ts';
import type { PublishRequest } from '#shared/social.ts';
import { inbox } from '#ui/features/inbox/inbox-store.ts';
import { publishFromLibrary } from './hand-off.ts';
import { publishNow, refreshSeen, retryResults } from './publish-run.ts';
import { changeSet, publishing } from './publish-store.ts';

const answerRefusal = vi.hoisted(() => vi.fn());
vi.mock('#ui/account/sheets.ts', () => ({ answerRefusal }));

test('a sign-in that has ended is asked for again, and then the same post goes out', async () => {
  let signedIn = false;
  const scheduledAt = '2099-05-01T00:00:00Z';
  answerRefusal.mockImplementation(async () => {
    signedIn = true;
    return { next: 'retry' };
  });
  const publish = vi.fn(async () =>
    signedIn ? { ok: true, job: { id: 'job', status: 'queued', scheduledAt } } : { ok: false },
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
  // He knows what he has scheduled himself.
  expect(inbox.get().notices).toMatchObject([{ kind: 'upload-scheduled', read: true }]);
});

test('after a stop, the next press sends each film only where it hasn’t been sent', async () => {
  const marks: Record<string, SeenMark[]> = {};
  const publish = vi.fn(async ({ filePath, accountId, platform }: PublishRequest) => {
    if (publish.mock.calls.length === 2) return { ok: false, reason: 'stopped' };
    const id = `job ${filePath} ${accountId}`;
    marks[filePath] = [{ platform, accountId, jobId: id, at: '2026-01-01', state: 'ok' } as SeenMark];
    return { ok: true, job: { id, status: 'queued' } };
  });
  const none = async () => ({ ok: false });
  const social = { publish, jobs: none, ledger: none, seen: async () => ({ ok: true, marks }) };
  vi.stubGlobal('qxDesktop', { shorts: { social, library: { list: none } } });
  const films = ['/a.mp4', '/b.mp4'];
  await publishFromLibrary(films.map((path) => ({ id: path, title: '바다', path }) as LibraryItem));
  const settled = () => vi.waitUntil(() => !publishing.get().isReadingMarks);
  await refreshSeen();
  changeSet({ chosen: ['insta'] });
  const press = async () => {
    const sends = films.flatMap((filePath, item) =>
      publishing.get().set!.chosen!.map((accountId) => ({
        item,
        payload: { filePath, accountId, platform: 'instagram' } as PublishRequest,
      })),
    );
    await publishNow(sends);
    await settled();
  };
  await press();
  expect(publishing.get().set).toMatchObject({ results: null, chosen: ['insta'] });
  await press();
  expect(publish.mock.calls.map(([{ filePath }]) => filePath)).toEqual(['/a.mp4', '/b.mp4', '/b.mp4']);
  expect(publishing.get().set?.results).toHaveLength(2);
});

test('whoever stops after a post has failed learns why, and not that it was sent', async () => {
  const publish = vi.fn(async () => ({ ok: false, reason: 'stopped' }) as object);
  publish.mockResolvedValueOnce({ ok: false, status: 429 });
  const none = async () => ({ ok: false });
  const auth = { getState: async () => ({ signedIn: true }) };
  const social = { publish, jobs: none, ledger: none, seen: none };
  vi.stubGlobal('qxDesktop', { shorts: { auth, social, library: { list: none } } });
  await publishFromLibrary([{ id: 'film', title: '바다', path: '/a.mp4' } as LibraryItem]);
  await vi.waitUntil(() => !publishing.get().isReadingMarks);
  const payload = { filePath: '/a.mp4', platform: 'youtube' } as PublishRequest;
  await publishNow([
    { item: 0, payload },
    { item: 0, payload: { ...payload, accountId: 'other' } },
  ]);
  const { note } = publishing.get().set!;
  expect(note).toContain(REASON_LABELS.refused);
  expect(note).not.toContain('이미 보낸 것');
});

test('the bell forgets a post that failed once its repeat has gone out', async () => {
  const publish = vi.fn(async () => ({ ok: true, job: { id: 'again', status: 'queued' } }) as object);
  publish.mockResolvedValueOnce({ ok: false, status: 500 });
  const none = async () => ({ ok: false });
  const auth = { getState: async () => ({ signedIn: true }) };
  const social = { publish, jobs: none, ledger: none, seen: none };
  vi.stubGlobal('qxDesktop', { shorts: { auth, social, library: { list: none } } });
  await publishFromLibrary([{ id: 'film', title: '바다', path: '/a.mp4' } as LibraryItem]);
  await vi.waitUntil(() => !publishing.get().isReadingMarks);
  const failures = () => inbox.get().notices.filter(({ kind }) => kind === 'upload-fail').length;
  const before = failures();
  await publishNow([{ item: 0, payload: { filePath: '/a.mp4', platform: 'youtube' } as PublishRequest }]);
  expect(failures()).toBe(before + 1);
  await retryResults(publishing.get().set!.results!);
  expect(failures()).toBe(before);
});

test('a price that only an earlier film of the clip said is known before its new film is posted', async () => {
  const filmOf = (version: number, text: string) =>
    ({
      id: text,
      fileState: 'ok',
      path: `/${version}.mp4`,
      title: '',
      group: 'c',
      version,
      text,
      marks: [],
    }) as never as LibraryItem;
  const [earlier, film] = [filmOf(1, '딸기라떼 4,500원'), filmOf(2, '딸기라떼 5,000원')];
  const none = async () => ({ ok: false });
  const list = async () => ({ ok: true, items: [film, earlier] });
  const social = { jobs: none, ledger: none, seen: none };
  vi.stubGlobal('qxDesktop', { shorts: { social, library: { list } } });
  await publishFromLibrary([film]);
  await refreshSeen();
  const old = publishing.get().set!.oldNumbers['/2.mp4']!;
  const isOld = (description: string) => namesOldNumber({ title: '새 메뉴', description }, old);
  expect([isOld('딸기라떼가 4500원!'), isOld('딸기라떼가 5000원!')]).toEqual([true, false]);
});
