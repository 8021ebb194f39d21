/*
 * Runs the draft queue, its handlers and the daily limit for posts against real files in a
 * temporary folder, with a clock that the tests move by hand. Most tests start from `queued`,
 * which joins a store and handlers and fills the queue. They then change `world`, whose values the
 * handlers read anew at each call, and follow the tickets that `take` returns. The stops run in
 * the background, so a test waits for `idle` before it looks at their result.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createAutoDraft } from './auto-draft.ts';
import { type DraftConsent, makeAutoDraftHandlers } from './draft-handlers.ts';
import { createDraftPublish } from './draft-publish.ts';

const HOUR = 3_600_000;
const [ME, OTHER] = ['aaaaaaaa', 'bbbbbbbb'];
/**
 * Pads the title to the 11 characters of a video id, so equal titles mean the same video. All
 * videos share one channel, so a single switch covers them.
 */
const video = (title: string) => ({
  videoId: title.padEnd(11, '_'),
  channelId: `UC${'a'.repeat(22)}`,
  title,
  channelTitle: '채널',
  publishedAt: '',
});

function folderAndClock() {
  const dir = mkdtempSync(join(tmpdir(), 'drafts-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  // Nine in the morning, local time, so a step of 15 hours reaches the next local day.
  const clock = { now: new Date(2026, 2, 4, 9).getTime() };
  return { dir, clock, now: () => clock.now };
}

async function queued(...titles: string[]) {
  const { dir, clock, now } = folderAndClock();
  const store = createAutoDraft({ dir, now });
  const world = {
    acct: ME as string | null,
    consent: 'ok' as DraftConsent,
    busy: false,
    isOn: true,
    leave: () => {},
  };
  // Collects each fallen draft as its title and reason; a missing reason shows as "null".
  const fell: string[] = [];
  const cancelWork = vi.fn();
  const handlers = makeAutoDraftHandlers({
    store,
    cancelWork,
    switchedOn: async () => (world.isOn ? [video('').channelId] : []),
    acctNow: () => world.acct,
    readConsent: async () => world.consent,
    busyNow: () => world.busy,
    onFell: async (rows) => void fell.push(...rows.map(({ title, reason }) => `${title} ${reason}`)),
    onMade() {},
    push() {},
    latestVideo: async () => ({ ok: true, item: video('a') }),
  });
  await store.enqueue(titles.map(video), ME);

  /** Returns the ticket of the next draft, or the reason why there is none. */
  async function take(projectId = 'p') {
    // Keeps the callback, so that a test can play a closing page with world.leave(). Each call
    // must return a new function, because the handlers compare it to tell whether the callback
    // belongs to the current draft.
    const answer = await handlers.take(projectId, (onGone) => {
      world.leave = onGone;
      return () => {};
    });
    return 'item' in answer ? answer.item.ticket : answer.wait;
  }
  // Takes the next draft and reports it as saved. It works only when one can start, since
  // otherwise the ticket is just a waiting reason.
  const make = async (projectId: string) =>
    handlers.finish({ ticket: await take(projectId), ok: true, projectId, clips: 3 });
  return { dir, clock, store, world, fell, cancelWork, handlers, take, make };
}

test('three drafts a day; one that failed frees its place, and no video is drafted twice', async () => {
  const { store, handlers, take, make, fell, clock } = await queued('a', 'a', 'b', 'c', 'd', 'e');
  const ticket = await take();
  expect(await take()).toBe('working');
  // The draft fails when another project is reported than the one it was started with.
  expect(await handlers.finish({ ticket, ok: true, projectId: 'other' })).toEqual({ ok: true });
  // `ok` tells that this call ended a draft, not that the draft was made. The failed end above
  // gave true; now nothing is in progress.
  expect(await handlers.finish({ ticket, ok: true, projectId: 'p' })).toEqual({ ok: false });
  // The failed first draft doesn't count, so b, c and d fill the three places and e is skipped.
  for (const id of ['pb', 'pc', 'pd']) await make(id);
  expect(await take()).toBe('cap');
  expect(fell).toEqual(['a failed', 'e cap']);

  await store.viewed(ME, 'pc');
  expect(await store.stateOf(ME)).toMatchObject({
    ready: ['pd', 'pb'],
    drafts: ['pb', 'pc', 'pd'],
    note: { reason: 'cap', title: 'e' },
  });
  expect((await store.runs(ME)).map(({ video: title, clips }) => title + clips).join()).toBe(
    'e0,d3,c3,b3,a0',
  );
  expect(await store.runs(OTHER)).toEqual([]);

  // Midnight has passed and the limit starts again. Of the four videos only f is new, so the queue
  // holds one.
  clock.now += 15 * HOUR;
  await store.enqueue(['a', 'b', 'e', 'f'].map(video), ME);
  expect(await store.stateOf(ME)).toMatchObject({ queued: 1 });
  expect(await make('pf')).toEqual({ ok: true });
});

test('a consent that cannot be read defers, a missing one skips, and so does a day of waiting', async () => {
  const { store, world, take, fell, clock } = await queued('a');
  world.consent = 'unknown';
  // One millisecond short of a day, so the video still waits. After the next step it is too old,
  // while b, added here, is skipped for the consent.
  clock.now += 24 * HOUR - 1;
  expect(await take()).toBe('busy');
  await store.enqueue([video('b')], ME);
  world.consent = 'blocked';
  clock.now += 1;
  expect(await take()).toBe('blocked');
  expect(fell).toEqual(['a late', 'b consent']);
});

test('a draft gives way until it has asked the server, and is the next one taken', async () => {
  const { store, world, handlers, take, fell, cancelWork } = await queued('a', 'b');
  const first = await take();
  world.busy = true;
  handlers.checkYield();
  // The ticket is still the current one, but a draft that gives way may take no further step.
  expect([handlers.mayRun(first), handlers.mayAsk(first)]).toEqual([false, false]);
  expect(await handlers.finish({ ticket: first, ok: false })).toEqual({ ok: true, requeued: true });
  // The limit is whole again, so the interrupted draft has given its place back.
  expect([await take(), await store.todayLeft(ME)]).toEqual(['busy', 3]);

  world.busy = false;
  const ticket = await take();
  // mayAsk marks the draft as asked. The second checkYield therefore does nothing, and cancelWork
  // stays at the one call from before.
  expect([handlers.mayRun(first), handlers.mayAsk(ticket)]).toEqual([false, true]);
  world.busy = true;
  handlers.checkYield();
  await handlers.finish({ ticket, ok: true, projectId: 'p' });
  expect(cancelWork).toHaveBeenCalledOnce();
  expect([fell, await store.runs(ME)]).toMatchObject([[], [{ video: 'a', result: 'made' }]]);
});

test('a draft stops with its page, its account, after three hours, and at the next start', async () => {
  const { dir, world, handlers, take, fell, clock, cancelWork } = await queued('a', 'b', 'c', 'd', 'e');
  handlers.mayAsk(await take());
  world.leave();
  await handlers.idle();
  // What has been ordered from the server is paid for.
  expect(cancelWork).not.toHaveBeenCalled();

  const leftEarly = take();
  // The page closes while take is still waiting. The watch is set before the first await, so
  // world.leave already belongs to this draft, which is stopped as soon as it has its ticket.
  world.leave();
  await leftEarly;
  await handlers.idle();

  const ticket = await take();
  // Stopping the draft before this one called cancelWork, which would spoil the count below.
  cancelWork.mockClear();
  // Signing out leaves the draft running; only another account ends it and cancels its steps.
  for (const [acct, mayRun] of [
    [null, true],
    [OTHER, false],
  ] as const) {
    world.acct = acct;
    handlers.checkAccount();
    expect([handlers.mayRun(ticket), cancelWork.mock.calls.length === 0]).toEqual([mayRun, mayRun]);
  }
  await handlers.idle();
  world.acct = ME;

  const stale = await take('old');
  // After three hours the next take ends the stale draft and starts e in its place. The old ticket
  // and project then no longer count.
  clock.now += 3 * HOUR;
  await take();
  expect([handlers.mayRun(stale), handlers.isQuiet('old'), handlers.isQuiet('p')]).toEqual([
    false,
    false,
    true,
  ]);
  expect(fell).toEqual(['a stopped', 'b stopped', 'c stopped', 'd stopped']);
  // A new store on the same folder stands for the next start. It finds e still in progress without
  // a saved project and ends it as stopped.
  expect(await createAutoDraft({ dir }).recover(async () => false)).toMatchObject([
    { title: 'e', reason: 'stopped' },
  ]);
});

test('a draft whose project is saved counts as made, even if the disk refuses to note it', async () => {
  const { dir, store, handlers, take } = await queued('a', 'b');
  const ticket = await take('pa');
  // Fails a single time. The handlers keep the refused end and write it at the next take, before b
  // can start.
  vi.spyOn(store, 'finish').mockRejectedValueOnce(new Error('no space left'));
  expect(await handlers.finish({ ticket, ok: true, projectId: 'pa' })).toEqual({ ok: false });
  await take('pb');
  expect(await store.stateOf(ME)).toMatchObject({ ready: ['pa'], working: true });

  // The application is killed before the second end is noted.
  const next = createAutoDraft({ dir });
  // The new store knows only what is on disk, so the answer that pb is saved decides that it was
  // made.
  await next.recover(async (id) => id === 'pb');
  expect(await next.stateOf(ME)).toMatchObject({ ready: ['pb', 'pa'], working: false, note: null });
});

test('the video of a draft is in use until the draft has ended', async () => {
  const { handlers, take } = await queued('a');
  const ticket = await take();
  handlers.noteSource('/library/a.mp4');
  expect(await handlers.usedSources()).toEqual(['/library/a.mp4']);
  await handlers.finish({ ticket, ok: true, projectId: 'p', clips: 1 });
  expect(await handlers.usedSources()).toEqual([]);
});

test('a channel that is switched off leaves its waiting videos, except the one that the user asked for', async () => {
  const { store, world, handlers, take, fell } = await queued('a', 'b');
  // The newest video is a, which is already waiting. The request succeeds all the same, and a
  // survives the switch below while b falls.
  expect(await handlers.runNow()).toEqual({ ok: true });
  Object.assign(world, { isOn: false, busy: true });
  expect([await take(), fell]).toEqual(['busy', ['b null']]);
  expect(await store.stateOf(ME)).toMatchObject({ queued: 1, note: null });
  world.busy = false;
  await handlers.finish({ ticket: await take(), ok: true, projectId: 'p' });
  expect(await store.runs(ME)).toMatchObject([{ video: 'a', result: 'made' }, { video: 'b' }]);
});

test('run now queues a fallen video again, and says why it does not', async () => {
  const { dir, store, world, handlers, take, make } = await queued('a');
  // An accepted request has no reason, so the default "queued" stays; a refusal overwrites it.
  const reason = async () => ({ reason: 'queued', ...(await handlers.runNow()) }).reason;
  const ticket = await take();
  expect(await reason()).toBe('working');
  await handlers.finish({ ticket, ok: false, reason: 'download' });
  expect(await reason()).toBe('queued');
  await make('pa');
  expect(await reason()).toBe('same');
  await store.enqueue(['b', 'c'].map(video), ME);
  // One of three drafts is used up, so 2 are left, and the two waiting videos already claim them.
  expect(await reason()).toBe('waiting');
  world.consent = 'unknown';
  // The consent is checked before the queue, so it hides the reason from the line above.
  expect(await reason()).toBe('consent');

  // A queue that can't be read must not count as empty, or the daily limit would start again.
  world.consent = 'ok';
  rmSync(join(dir, 'auto-draft.json'));
  // A folder in the place of the file makes reading fail, unlike a missing file.
  mkdirSync(join(dir, 'auto-draft.json'));
  expect(await reason()).toBe('failed');
});

test('the day gate counts what was scheduled, and what is reserved for two hours', async () => {
  const { dir, clock, now } = folderAndClock();
  const gate = createDraftPublish({ dir, now });
  expect(await gate.take(ME, 'word')).toEqual({ ticket: null, count: 0, left: 3 });
  const [first, second] = await Promise.all([gate.take(ME, 2.7), gate.take(ME, 5)]);
  // The first call gets 2 and the second the remaining 1, so the third gets no ticket.
  expect([first.count, second.count, (await gate.take(ME, 1)).ticket]).toEqual([2, 1, null]);
  expect(await gate.list(OTHER)).toMatchObject({ left: 3 });

  // Only one id is valid, so one of the two reserved places is free again.
  expect(await gate.done(first.ticket, ['no id', 'job-1'])).toEqual({ count: 1 });
  expect(await gate.done(first.ticket, [])).toBeNull();
  const usedAfter = async (ms: number) => {
    clock.now += ms;
    return (await gate.list(ME)).used;
  };
  // At two hours, one done and one pending post count. A millisecond later only the done one does,
  // and 13 hours after that a new day has begun.
  expect([await usedAfter(2 * HOUR), await usedAfter(1), await usedAfter(13 * HOUR)]).toEqual([2, 1, 0]);
});
