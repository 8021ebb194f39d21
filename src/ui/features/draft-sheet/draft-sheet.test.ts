import { expect, test, vi } from 'vitest';
import type { BatchAnswer } from '#exports/batch/requests.ts';
import type { PublishAnswer, SocialAccount } from '#shared/social.ts';
import { draftPublishGate, type SheetFacts, usableAccounts } from './draft-gate.ts';
import {
  type DraftPublishContext,
  type DraftScheduleRow,
  draftPublishSlots,
  retryDraftPublishRow,
  startDraftPublish,
} from './draft-publish.ts';

const PRESS = { isTrusted: true };
const NOW = new Date(2026, 2, 31, 23, 30).getTime();
const april = (day: number, hour: number) => new Date(2026, 3, day, hour).toISOString();
const clipsOf = (...ids: string[]) =>
  ids.map((clipId, rank) => ({ clipId, rank, title: clipId, credit: '출처' }));
const contextOf = (...ids: string[]): DraftPublishContext => ({
  projectId: 'p',
  clips: clipsOf(...ids),
  now: NOW,
  schedule: { hour: 9, perDay: 1 },
  account: { id: 'yt', platform: 'youtube' },
  privacy: 'unlisted',
});

/** A clip's id determines its outcome in the test. */
function core(left: number) {
  const rows: Record<string, DraftScheduleRow> = {};
  const stop = new AbortController();
  const answers: Record<string, PublishAnswer> = {
    refused: { ok: false, step: 'publish', status: 400 },
    lost: { ok: false, step: 'publish', status: 0, uncertain: true },
  };
  const deps = {
    take: vi.fn(async ({ count }) => ({
      ticket: left > 0 ? 't' : null,
      count: Math.min(count, left),
      left: 0,
    })),
    done: vi.fn(async () => null),
    prepare: vi.fn(async () => ({ unprepared: '인물을 찾지 못했어요' })),
    plan: async (clipIds: readonly string[]) => ({
      items: [],
      library: clipIds.map((clipId) => ({ clipId })),
    }),
    renderBatch: vi.fn(async ({ library }) => {
      const ids: string[] = library.map(({ clipId }: { clipId: string }) => clipId);
      const results = ids
        .filter((id) => id !== 'unmade')
        .map((id) => ({
          candidateId: id,
          outputPath: `/${id}.mp4`,
          aiLabel: id === 'ai' ? 'added' : undefined,
          warnings: ['outro-video-unavailable'],
        }));
      return { canceled: false, results } as BatchAnswer;
    }),
    markExported: vi.fn(),
    isCurrent: vi.fn(async () => true),
    publish: vi.fn(async ({ title }): Promise<PublishAnswer> => {
      if (title === 'thrown') throw new Error('gone');
      return (
        answers[title] ?? { ok: true, job: { id: `job-${title}`, platform: 'youtube', status: 'queued' } }
      );
    }),
    report: (row: DraftScheduleRow) => void Object.assign(rows, { [row.clipId]: row }),
    now: vi.fn(() => NOW),
    signal: stop.signal,
  };
  return { deps, rows, stop };
}

test('slots begin tomorrow, best clip first, and a second hour stays within its day', () => {
  const slots = (hour: number, perDay: 1 | 2) =>
    draftPublishSlots(clipsOf('a', 'b', 'c').reverse(), NOW, { hour, perDay }).map(({ clipId, at }) => [
      clipId,
      at,
    ]);
  expect(slots(17, 2)).toEqual([
    ['a', april(1, 17)],
    ['b', april(1, 23)],
    ['c', april(2, 17)],
  ]);
  expect(slots(18, 2).map(([, at]) => at)).toEqual([april(1, 12), april(1, 18), april(2, 12)]);
  expect(slots(0, 1).map(([, at]) => at)).toEqual([april(1, 0), april(2, 0), april(3, 0)]);
});

test('every clip gets its row, and only scheduled ones keep their slot', async () => {
  const { deps, rows } = core(7);
  const context = contextOf('good', 'unprepared', 'unmade', 'ai', 'refused', 'lost', 'thrown', 'eighth');
  expect(await startDraftPublish({ isTrusted: false }, context, deps)).toBe('no-press');
  expect(deps.take).not.toHaveBeenCalled();

  await startDraftPublish(PRESS, context, deps);
  expect(
    Object.values(rows)
      .map((row) => (row.state === 'failed' ? row.reason : row.jobId))
      .join(' '),
  ).toBe('job-good prep render ai refused uncertain uncertain cap');
  expect(deps.publish.mock.calls.map(([{ title }]) => title)).toEqual(['good', 'refused', 'lost', 'thrown']);
  expect(deps.publish.mock.calls[0]![0]).toMatchObject({ description: '출처', scheduledAt: april(1, 9) });
  expect(deps.markExported).toHaveBeenCalledWith('ai');
  expect(rows.good).toMatchObject({ warnings: ['outro-video-unavailable'] });
  expect(deps.done).toHaveBeenCalledExactlyOnceWith({ ticket: 't', jobIds: ['job-good'] });
  expect(await startDraftPublish(PRESS, context, core(0).deps)).toBe('cap');
});

test('again: a kept file is sent as it is, nothing is rendered unprepared, and nothing that may be out goes twice', async () => {
  const context = contextOf('refused', 'unprepared', 'lost', 'good');
  const first = core(4);
  await startDraftPublish(PRESS, context, first.deps);
  const { deps, rows } = core(4);
  const later = { ...context, now: Date.parse(april(1, 10)) };
  for (const row of Object.values(first.rows)) await retryDraftPublishRow(PRESS, row, later, deps);

  expect(Object.keys(rows)).toEqual(['refused', 'unprepared']);
  expect(rows.unprepared).toMatchObject({ reason: 'prep', line: '인물을 찾지 못했어요' });
  expect(deps.renderBatch).not.toHaveBeenCalled();
  expect(deps.publish.mock.calls).toMatchObject([[{ filePath: '/refused.mp4', scheduledAt: april(2, 9) }]]);
});

test('a stop ends the upload and all that would follow, and the finished films are sent when it is tried again', async () => {
  const { deps, rows, stop } = core(3);
  deps.publish.mockImplementationOnce(async () => {
    stop.abort();
    return { ok: false, reason: 'stopped' };
  });
  await startDraftPublish(PRESS, contextOf('a', 'b'), deps);
  expect(deps.publish).toHaveBeenCalledOnce();
  expect(rows).toMatchObject({
    a: { reason: 'stopped', filePath: '/a.mp4' },
    b: { reason: 'stopped', filePath: '/b.mp4' },
  });
  expect(deps.done).toHaveBeenCalledWith({ ticket: 't', jobIds: [] });

  const again = core(1);
  await retryDraftPublishRow(PRESS, rows.b!, contextOf('a', 'b'), again.deps);
  expect(again.rows.b).toMatchObject({ state: 'scheduled' });
  expect(again.deps.renderBatch).not.toHaveBeenCalled();
  const corrected = core(1);
  corrected.deps.isCurrent.mockResolvedValue(false);
  await retryDraftPublishRow(PRESS, rows.b!, contextOf('a', 'b'), corrected.deps);
  expect(corrected.deps.renderBatch).toHaveBeenCalledOnce();

  const early = core(2);
  early.deps.prepare.mockImplementation(async () => {
    early.stop.abort();
    return { unprepared: '' };
  });
  await startDraftPublish(PRESS, contextOf('a'), early.deps);
  expect(early.deps.renderBatch).not.toHaveBeenCalled();
  expect(early.rows.a).toMatchObject({ reason: 'stopped' });
});

test('a film that is finished after its slot waits for another one', async () => {
  const [first, again] = [core(1), core(1)];
  first.deps.now.mockReturnValue(Date.parse(april(1, 9)));
  await startDraftPublish(PRESS, contextOf('good'), first.deps);
  expect(first.deps.publish).not.toHaveBeenCalled();
  expect(first.rows.good).toMatchObject({ reason: 'late', filePath: '/good.mp4' });

  const context = { ...contextOf('good'), now: Date.parse(april(1, 9)) };
  await retryDraftPublishRow(PRESS, first.rows.good!, context, again.deps);
  expect(again.rows.good).toMatchObject({ state: 'scheduled', at: april(2, 9) });
});

const TIKTOK: SocialAccount = { id: 'tt', platform: 'tiktok' };
const BLUESKY: SocialAccount = { id: 'bs', platform: 'bluesky' };
const post = (title: string) => ({ title, description: '', tags: [] });

test.each<[Partial<SheetFacts> & { seconds?: number }, string | undefined]>([
  [{}, undefined],
  [{ connected: [TIKTOK] }, 'tiktokOnly'],
  [{ seconds: 181 }, 'tooLong'],
  [{ connected: null, isOffline: true }, 'offline'],
  [{ day: { used: 3, left: 0 } }, 'dayLeft'],
  [{ day: { used: 0, left: 0 } }, 'dayUnread'],
  [{ posts: [post('')] }, 'untitled'],
  [{ material: null }, 'waiting'],
  [{ material: true }, 'material'],
  [{ needs: ['translate'] }, 'prep'],
  [{ needs: ['translate', 'precision'] }, 'prep'],
  [{ needs: ['person', 'precision'] }, undefined],
  [{ account: { id: 'yt', platform: 'youtube' }, posts: [post('<제목>')] }, 'checks'],
  [{ privacy: null }, 'privacy'],
  [{ rights: false }, 'rights'],
])('the gate with %j', ({ connected = [TIKTOK, BLUESKY], seconds = 30, ...facts }, block) => {
  const gate = draftPublishGate({
    signedIn: true,
    connected,
    isOffline: false,
    accounts: usableAccounts(connected ?? [], seconds),
    day: { used: 0, left: 3 },
    posts: [post('제목')],
    needs: [],
    material: false,
    account: BLUESKY,
    privacy: 'public',
    rights: true,
    ...facts,
  });
  expect(gate?.block).toBe(block);
});
