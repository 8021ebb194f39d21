/*
 * Checks that corrected lines lead to a new reel and that no reel is asked for needlessly. A
 * stubbed core answers the requests of followCards and renewCards, and fake timers step over the
 * pause that followCards leaves after an edit. The stub uses the first line as the new reel's
 * fingerprint, so print() shows which words the film's cards were last made with. The map of
 * latest requests in scene-cards.ts outlives a test, and all tests open the same project id.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { SWAP_TEXTS } from '#editing/scratch/made/ko-swap.ts';
import type { Caption } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { cardWork } from './card-work.ts';
import { followCards, renewCards } from './scene-cards.ts';
import { followSwaps, swapView } from './swap-flow.ts';

const [first] = sampleProject.clips[0]!.segments;
const [{ captionId }, { text: rest }] = first!.captions as [Caption, Caption];
/**
 * The scene's line as filmLines gives it before a correction: both captions joined by a space.
 */
const LINE = `${first!.captions[0]!.text} ${rest}`;
const rewrite = (text: string) =>
  editor.dispatch({ type: 'edit-caption-text', clipId: 'clip', captionId, text });
const print = () => editor.get().project.source!.fingerprint;

beforeEach(() => void vi.useFakeTimers());

/** The core makes a reel for each line. It answers "same" when the cards were made for that line. */
function open() {
  // said is empty until a reel was put in, so LINE stands in for the words on the first cards.
  const cards = vi.fn(async ({ lines, said }: { lines: string[]; said: string[] }) =>
    lines[0] === (said[0] || LINE)
      ? { ok: false, reason: 'same' }
      : {
          ok: true,
          build: { file: { path: '/new.mp4', name: '', mediaInfo: null }, fingerprint: lines[0], words: [] },
        },
  );
  vi.stubGlobal('qxDesktop', { shorts: { scratch: { cards } } });
  const scenes = [{ start: first!.sourceStart, end: first!.sourceEnd, pick: 'card' }];
  const source = { ...sampleProject.source!, fingerprint: 'old' };
  editor.open({ ...sampleProject, source: { ...source, scratch: { template: 'news', ai: false, scenes } } });
  onTestFinished(followCards(sampleProject.id));
  return cards;
}

test('cards follow a correction and its undo, without a step of their own', async () => {
  open();
  // Two seconds are more than the 1.5 that followCards waits, so its look has run by then.
  await vi.advanceTimersByTimeAsync(2000);
  expect(print()).toBe('old');
  rewrite('저녁 8시에 만나요');
  // Notices are collected as they come, because a later one may replace the one that is looked
  // for.
  const told: (string | undefined)[] = [];
  editor.subscribe(() => void told.push(editor.get().notice?.text));
  await vi.advanceTimersByTimeAsync(2000);
  expect(print()).toBe(`저녁 8시에 만나요 ${rest}`);
  expect(told).toContain(SWAP_TEXTS.cardsNew);
  editor.undo();
  await vi.advanceTimersByTimeAsync(2000);
  // Undo brings back the old caption but not the old reel. The cards now say the corrected line,
  // so a further reel is made for LINE.
  expect(print()).toBe(LINE);
  // The correction was the sole step and it was undone; a new reel put in by amendProject adds
  // none.
  expect(editor.get().history.past).toEqual([]);
});

test('a film that is made right after the correction waits for the same reel', async () => {
  const cards = open();
  rewrite('저녁 8시에 만나요');
  // Asks before the pause is over. The later look builds the same wish and gets the stored
  // promise, hence a single call below.
  const { measured } = await renewCards({ project: editor.get().project, clipIds: ['clip'] });
  expect(measured).toMatchObject([{ base: 'old', source: { path: '/new.mp4' } }]);
  await vi.advanceTimersByTimeAsync(2000);
  expect([cards.mock.calls.length, print()]).toEqual([1, `저녁 8시에 만나요 ${rest}`]);
});

test('a second correction waits for the reel of the first, so that none is made in vain', async () => {
  const cards = open();
  const answer = cards.getMockImplementation()!;
  let reels = 0;
  cards.mockImplementation(async (asked) => {
    const told = await answer(asked);
    // An answer of "same" takes no time and isn't counted as a reel.
    if (!told.ok) return told;
    reels += 1;
    await new Promise((made) => setTimeout(made, 30_000));
    return told;
  });
  rewrite('저녁 10시에 만나요');
  await vi.advanceTimersByTimeAsync(5000);
  // The first reel runs from 1.5 to 31.5 seconds. The look at 6.5 returns because of isMaking, and
  // the second reel starts at 33, after the first was put in.
  rewrite('저녁 11시에 만나요');
  await vi.advanceTimersByTimeAsync(90_000);
  expect([reels, print()]).toEqual([2, `저녁 11시에 만나요 ${rest}`]);
});

test('the card of a scene that was cut out stays as it is', async () => {
  open();
  rewrite('저녁 8시에 만나요');
  await vi.advanceTimersByTimeAsync(2000);
  const made = print();
  // With its segment gone the scene has no line of its own, so the request repeats what the card
  // already says and the core answers "same".
  editor.dispatch({ type: 'remove-segment', clipId: 'clip', segmentId: first!.id });
  await vi.advanceTimersByTimeAsync(2000);
  expect(print()).toBe(made);
});

test('a reel that can’t be made isn’t tried again after each edit', async () => {
  const cards = open();
  cards.mockResolvedValue({ ok: false, reason: 'changed' });
  rewrite('저녁 9시에 만나요');
  await vi.advanceTimersByTimeAsync(2000);
  // A new title changes the project but neither a line nor the source, so the look stops before it
  // asks the core again.
  editor.dispatch({ type: 'set-title', clipId: 'clip', title: { line1: '바다' } });
  await vi.advanceTimersByTimeAsync(2000);
  expect([cards.mock.calls.length, editor.get().notice?.text]).toEqual([1, SWAP_TEXTS.cardsOld]);
});

test('the editor tells that a card still has its old words, until it is made anew', async () => {
  const cards = open();
  let tell = (_progress: object) => {};
  const core = {
    cards,
    scenes: async () => ({ ok: false }),
    onSwapProgress: (listener: typeof tell) => {
      tell = listener;
      return () => {};
    },
  };
  // This has to be in place before followSwaps, which registers its progress listener at once.
  vi.stubGlobal('qxDesktop', { shorts: { scratch: core } });
  onTestFinished(followSwaps(sampleProject.id));
  cards.mockImplementation(async () => {
    await new Promise((made) => setTimeout(made, 30_000));
    return { ok: false, reason: 'same' };
  });
  rewrite('저녁 8시에 만나요');
  await vi.advanceTimersByTimeAsync(2000);
  tell({ projectId: sampleProject.id, phase: 'cards', percent: 40 });
  // Progress of the cards stays out of swapView.work, since followCards makes no reel while a swap
  // is at work.
  expect([cardWork.get().percent, swapView.get().work]).toEqual([40, null]);
  // The request began at 1.5 seconds and ends at 31.5; the clock now reaches 32.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(cardWork.get().percent).toBeNull();
});
