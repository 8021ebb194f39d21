/*
 * Runs the timing logic and an editor store against a fake core, and checks which calls start,
 * when a waiting film is let go and which word times reach the project. `talk` builds the project;
 * `open` opens and follows it and returns the handles that a test steers with. A call to the core
 * stays open until the test answers it by name, so the order of answers decides the course. Timers
 * are faked too, so pauses and time limits pass only when a test advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Project, Transcript } from '#shared/project/project-types.ts';
import { edited, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { createEditor } from '../project/editor-store.ts';
import type { TimingBridge } from './passes.ts';
import { createTiming } from './timing.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());
/**
 * Even with 0 ms this lets pending promise callbacks run, so that the effects of an answer are in
 * place before the next check.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

/** Twenty sentences of two words each. Clip "one" contains the second, clip "two" the eleventh. */
function talk(more: Partial<Transcript> = {}): Project {
  const transcript = { ...transcriptOf(...Array<string>(20).fill('가나 다라')), ...more };
  // Word n starts at second n and a sentence takes two seconds, so 1.9 seconds end before the next
  // sentence: "one" holds words 2 and 3, "two" holds 20 and 21.
  const clip = (clipId: string, sourceStart: number) => ({
    type: 'add-clip' as const,
    clipId,
    title: clipId,
    segments: [{ id: clipId, sourceStart, sourceEnd: sourceStart + 1.9 }],
  });
  const source = { ...sampleProject.source!, durationSeconds: 41 };
  return edited({ ...sampleProject, source, transcript, clips: [] }, clip('one', 2), clip('two', 20));
}

interface Asked {
  words: { index?: number; wordIndex?: number; text: string }[];
  sentences?: { wordStart: number; wordEnd: number }[];
  background?: boolean;
}

/** A fake core whose calls wait until the test responds. */
async function open(project: Project, hasAligner = true) {
  // Holds only unanswered calls, oldest first, so `running` lists exactly what is still open.
  const calls: { name: string; asked: Asked; answer(answer: object): void }[] = [];
  const call = (name: string) => (asked: Asked) =>
    new Promise((answer) => calls.push({ name: asked.background ? 'rest' : name, asked, answer }));
  // Both halves of the bridge share this mock, so its call count is the sum of their
  // cancellations.
  const cancel = vi.fn(async () => true);
  const onState = () => () => {};
  let tell: (state: object) => void;
  const onAlignState = (listener: typeof tell) => {
    tell = listener;
    return () => {};
  };
  // With the model missing, a test sees the second transcription alone, without alignment calls.
  const getState = async () => ({
    deviceSupported: true,
    model: { status: hasAligner ? 'ready' : 'missing' },
  });
  const bridge = {
    transcribe: { retime: call('retime'), retimeAhead: call('ahead'), cancel, onState },
    shorts: {
      speed: async () => {},
      precisionAlign: { align: call('clip'), getState, cancel, onState: onAlignState },
    },
  } as unknown as TimingBridge;
  const editor = createEditor();
  const timing = createTiming(editor, () => bridge);
  editor.open(project);
  const leave = timing.follow();
  await pass();

  /** With a number, every word is found this many seconds later; with a text, the call fails. */
  async function answer(name: string, outcome: number | string) {
    // Takes the oldest call of that name, which matters when two projects have each asked for one.
    const at = calls.findIndex((each) => each.name === name);
    expect(at, `no call ${name}`).toBeGreaterThanOrEqual(0);
    const [{ asked, answer: send }] = calls.splice(at, 1) as [(typeof calls)[number]];
    const words = asked.words.map((word) => {
      // Counts from the word's number, not its current start, so shifts don't add up: word 20
      // answered with 0.25 and later 0.375 starts at 20.375.
      const start = (word.index ?? word.wordIndex!) + Number(outcome);
      return { ...word, start, end: start + 0.3, confidence: 1 };
    });
    const covered = asked.sentences?.map(({ wordStart, wordEnd }) => ({ from: wordStart, to: wordEnd }));
    send(typeof outcome === 'string' ? { ok: false, reason: outcome } : { ok: true, words, covered });
    await pass();
  }
  // `settled` registers the film and starts passes synchronously, so `running` can be checked
  // right after this.
  const wait = (clipId: string) => {
    const done = vi.fn();
    void timing.settled(project.id, [clipId]).then(done);
    return done;
  };
  const running = () => calls.map(({ name }) => name).join();
  // One word from clip "one", one from clip "two", and word 30, which is in neither.
  const starts = () => [2, 20, 30].map((index) => editor.get().project.transcript!.words[index]!.start);
  const progress = async (done: number) =>
    tell({ ...(await getState()), alignProgress: { done, total: 10 } });
  return { editor, timing, leave, cancel, answer, wait, running, starts, progress };
}

test('a film waits only for its own clip: that is heard ahead and aligned while the whole pass goes on', async () => {
  const { editor, timing, answer, wait, running, starts } = await open(talk({ provider: 'gemini' }));
  editor.dispatch({ type: 'rename-clip', clipId: 'one', title: '먼저 고침' });
  const film = wait('two');
  expect(running()).toBe('retime,ahead');
  await answer('ahead', 0.25);
  expect([running(), starts()]).toEqual(['retime,clip', [2, 20.25, 30]]);
  expect(film).not.toHaveBeenCalled();
  await answer('clip', 0.375);
  expect(film).toHaveBeenCalled();
  expect([running(), timing.pendingFor('project', 'one')]).toEqual(['retime', true]);

  await answer('retime', 0.125);
  await answer('clip', 0.25);
  await pass(60_000);
  // Word 20 keeps 20.375 from its alignment although the complete pass answered later with 20.125;
  // word 30 has only the complete pass's 30.125.
  expect([running(), starts()]).toEqual(['', [2.25, 20.375, 30.125]]);

  // The measured times are no undo step, and they remain when the previous edit is undone.
  editor.amend({ type: 'set-clip-exported', clipId: 'two', exportedAt: '2026-01-02T00:00:00.000Z' });
  editor.undo();
  expect([editor.get().clip?.title, starts()]).toEqual(['one', [2.25, 20.375, 30.125]]);
  editor.redo();
  expect([editor.get().clip?.title, starts()]).toEqual(['먼저 고침', [2.25, 20.375, 30.125]]);
});

test.each([
  ['is nearly done', 9, 0, 'rest'],
  ['has far to go', 1, 0, 'rest,clip'],
  ['seemed nearly done and hangs', 9, 20_000, 'rest,clip'],
])('a clip whose words are in a background pass that %s', async (_, done, waitedMs, expected) => {
  const { answer, wait, running, progress, starts } = await open(talk({ timing: 'aligned' }));
  await answer('clip', 0.25);
  // At an even pace, 9 of 10 after ten seconds leaves about 1 second and 1 of 10 leaves 90, on
  // either side of the waiter's 20-second limit.
  await pass(10_000);
  await progress(done);
  const film = wait('two');
  await pass(waitedMs);
  expect([running(), film.mock.calls]).toEqual([expected, []]);
  // The background answer alone releases the film, even in the rows where a clip call is still
  // open.
  await answer('rest', 0.125);
  expect([film.mock.calls.length, starts()[1]]).toEqual([1, 20.125]);
});

test.each([
  ['model-not-ready', undefined, null],
  ['busy', undefined, null],
  ['audio-failed', undefined, { isFinal: false }],
  ['mismatch', 'kept', { isFinal: true }],
])(
  'a hearing that ends with %s holds no film and leaves the transcript %s',
  async (reason, mark, failure) => {
    const { editor, timing, answer, wait, running } = await open(talk(), false);
    const film = wait('one');
    await answer('ahead', reason);
    await answer('retime', reason);
    expect(film).toHaveBeenCalled();
    expect(editor.get().project.transcript!.timing).toBe(mark);
    expect(timing.get()).toMatchObject({ failure });
    // The edit makes the passes start again after the rest time. Only "busy" asks anew, because it
    // sets a retry and doesn't mark the transcript as tried.
    editor.dispatch({ type: 'rename-clip', clipId: 'one', title: '고침' });
    await pass(60_000);
    expect(running()).toBe(reason === 'busy' ? 'retime' : '');
  },
);

// For a failed run, `precisionCommand` returns an edit only if the times are estimated. It then
// records the asked range, here words 2 to 3, without any new times.
test.each([
  [undefined, undefined],
  ['gemini', [{ from: 2, to: 3 }]],
])('a failed alignment of a transcript by %s is not started again', async (provider, attempted) => {
  const { editor, timing, answer, wait, running } = await open(talk({ provider, timing: 'aligned' }));
  const film = wait('one');
  await answer('clip', 'worker-failed');
  await pass(60_000);
  expect(film).toHaveBeenCalled();
  expect(editor.get().project.transcript!.precisionAttemptedRanges).toEqual(attempted);
  expect([running(), timing.get().failure?.reason]).toEqual([provider ? 'rest' : '', 'worker-failed']);
});

test('a stop lets films go and drops what was running; no film waits for the pass in the background', async () => {
  const { timing, cancel, answer, wait, running, starts } = await open(talk({ timing: 'aligned' }));
  const film = wait('one');
  timing.stop();
  // The core still answers after the stop, but the run is no longer alive, so the starts stay as
  // they were.
  await answer('clip', 0.25);
  expect([film.mock.calls.length, cancel.mock.calls.length, running(), starts()]).toEqual([
    1,
    1,
    '',
    [2, 20, 30],
  ]);

  // No failure is set, so `resume` doesn't clear the tried passes; the new clip call shows that a
  // stopped run doesn't count as tried.
  timing.resume();
  await answer('clip', 0.25);
  expect([running(), timing.pendingFor('project', 'one')]).toEqual(['rest', false]);
  const other = wait('two');
  await answer('clip', 0.25);
  expect([other.mock.calls.length, running()]).toEqual([1, 'rest']);
  await answer('rest', 0.25);
  expect([running(), starts()]).toEqual(['', [2.25, 20.25, 30.25]]);
});

test('an answer that comes between two screens reaches its project, and never another one', async () => {
  const { editor, timing, leave, cancel, answer, wait, starts } = await open(talk(), false);
  const film = wait('one');
  leave();
  editor.close();
  // The clock hasn't reached the five-second leave limit, so the result is held and the film keeps
  // waiting until the same project is followed again.
  await answer('ahead', 0.25);
  expect(film).not.toHaveBeenCalled();
  editor.open(talk());
  const leaveAgain = timing.follow();
  await pass();
  expect([film.mock.calls.length, starts()]).toEqual([1, [2.25, 20, 30]]);

  leaveAgain();
  editor.open({ ...talk(), id: 'next' });
  timing.follow();
  // This answers the first project's call, which is older than the one "next" has just made. Its
  // run was stopped by the switch, so nothing lands.
  await answer('retime', 0.125);
  expect([cancel.mock.calls.length, starts()]).toEqual([1, [2, 20, 30]]);
});
