import fc from 'fast-check';
import { expect, test } from 'vitest';
import { hasWords, wordsBetween } from '#shared/project/captions/caption-builder.ts';
import { same } from '#shared/project/checks/fields.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { anyCommand } from '#shared/testing/any-command.ts';
import { sampleProject as start } from '#shared/testing/sample-project.ts';
import {
  type HistoryMeta,
  historyLabel,
  historySteps,
  jumpTo,
  pushHistory,
  redo,
  startHistory,
  undo,
} from './edit-history.ts';

function frozen<Value>(value: Value): Value {
  if (typeof value === 'object' && value !== null && !Object.isFrozen(value)) {
    Object.freeze(value);
    Object.values(value).forEach(frozen);
  }
  return value;
}

/** Every word in a cut must belong to exactly one caption line, and each line needs a unique id. */
function wordsWithoutTheirLine({ clips, transcript }: Project): unknown[] {
  return clips.flatMap(({ segments }) => {
    const ids = segments.flatMap(({ captions }) => captions.map((caption) => caption.captionId));
    const repeated = ids.filter((id, place) => ids.indexOf(id) !== place);
    const misplaced = segments.flatMap(({ sourceStart, sourceEnd, captions }) => {
      const heard = wordsBetween(transcript?.words ?? [], sourceStart, sourceEnd);
      const words = heard ? transcript!.words.slice(heard.from, heard.to + 1) : [];
      const lines = captions.filter(hasWords);
      const holds = (index: number) =>
        lines.filter((line) => line.wordStart <= index && index <= line.wordEnd);
      return words.filter((word) => holds(word.index).length !== 1);
    });
    return [...repeated, ...misplaced];
  });
}

test('a thousand random edits stay within the rules, change nothing in place, and can all be taken back', () => {
  const moves = fc.array(fc.oneof({ weight: 6, arbitrary: anyCommand }, fc.constantFrom('undo', 'redo')), {
    minLength: 300,
    maxLength: 300,
  });
  fc.assert(
    fc.property(moves, (moves) => {
      let history = startHistory(frozen(start));
      for (const move of moves) {
        if (move === 'undo') history = undo(history);
        else if (move === 'redo') history = redo(history);
        else history = pushHistory(history, move);
        frozen(history.present);
        const clean = normalizeProject(history.present);
        if (!same(clean, history.present)) expect(clean).toEqual(history.present);
        expect(wordsWithoutTheirLine(history.present)).toEqual([]);
      }
      while (history.future.length > 0) history = redo(history);
      const end = history.present;
      const steps = history.past.length;
      while (history.past.length > 0) history = undo(history);
      expect(history.present).toBe(start);
      expect(jumpTo(history, steps).present).toBe(end);
    }),
    { numRuns: 10 },
  );
});

const rename = (title: string): EditCommand => ({ type: 'rename-clip', clipId: 'clip', title });

test('edits with the same key that follow closely are one step', () => {
  let history = pushHistory(startHistory(start), rename('first'), 'drag', 1000);
  history = pushHistory(history, rename('1'), 'drag', 1700);
  history = pushHistory(history, rename('2'), 'drag', 2400);
  expect(history.past).toEqual([start]);
  expect(pushHistory(history, rename('2'), 'drag', 2500)).toBe(history);

  const cases: [key: string | null, now: number][] = [
    ['drag', 3300],
    ['drag', 2300],
    ['other', 2500],
    [null, 2500],
  ];
  for (const [key, now] of cases) expect(pushHistory(history, rename('3'), key, now).past).toHaveLength(2);
  expect(pushHistory(redo(undo(history)), rename('3'), 'drag', 2500).past).toHaveLength(2);
});

test('the list of steps counts on when the oldest are dropped', () => {
  let history = startHistory(start);
  const meta: HistoryMeta = new WeakMap();
  for (const title of ['1', '2', '3', '4']) {
    history = pushHistory(history, rename(title), null, null, { limit: 2 });
    meta.set(history.present, { label: `${title}번`, at: 0 });
  }
  expect(historySteps(undo(history), meta)).toMatchObject([
    { depth: 2, label: '2번', state: 'past' },
    { depth: 3, label: '3번', state: 'now' },
    { depth: 4, label: '4번', state: 'future' },
  ]);
  expect(jumpTo(history, 2).present.clips[0]?.title).toBe('2');
});

test('each edit has a name', () => {
  const cases: [EditCommand, string][] = [
    [{ type: 'set-segment-focus', clipId: '', segmentId: '', focus: null }, '컷 바꿈'],
    [{ type: 'set-caption-hidden', clipId: '', captionId: '', hidden: true }, '자막 바꿈'],
    [{ type: 'set-design', clipId: '', design: { captionColor: 'yellow' } }, '자막 모양 바꿈'],
    [{ type: 'set-design', clipId: '', design: { brand: null } }, '꾸밈 바꿈'],
  ];
  for (const [command, label] of cases) expect(historyLabel(command)).toBe(label);
});
