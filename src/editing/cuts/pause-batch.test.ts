import { expect, test } from 'vitest';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { fillerDeletions } from '../script/filler-deletions.ts';
import { fillerCuts, speechKeeps, standaloneFillers } from '../script/fillers.ts';
import { simulateDeleteWordRange, wordPauses } from '../script/script-cuts.ts';
import { applyPauseRules, pauseBands, pauseCutsByLevels, planPauseCuts } from './pause-batch.ts';
import { quietLevel, widenCutToQuiet } from './quiet-levels.ts';

type Said = [text: string, start: number, end: number];
const script = (...said: Said[]): Transcript => ({
  language: 'ko',
  words: said.map(([text, start, end], index) => ({ index, text, start, end, p: 1 })),
  sentences: [
    { index: 0, text: '', start: said[0]![1], end: said.at(-1)![2], wordStart: 0, wordEnd: said.length - 1 },
  ],
});
/** Two pauses of 1.5 s, and one of 0.4 s. */
const transcript = script(['가나', 0.6, 1.5], ['다라', 3, 4], ['마바', 4.4, 5.5], ['사아', 7, 8]);
const { words } = transcript;
const project = edited(
  sampleProject,
  { type: 'set-transcript', transcript },
  {
    type: 'add-clip',
    clipId: 'talk',
    title: '',
    segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 8.5 }],
  },
);
const clip = project.clips[1]!;
const cuts = cutSpans(clip);
const rule = { overSeconds: 1, keepSeconds: 0.4 };
const ids = () => {
  let last = 0;
  return () => `new-${++last}`;
};
/** A loudness curve of 9 s: loud where the stretches are. */
const levels = (...loud: [from: number, to: number][]) =>
  Array.from({ length: 270 }, (_, bin) =>
    loud.some(([from, to]) => bin / 30 >= from - 1e-9 && bin / 30 < to - 1e-9) ? 0.8 : 0.05,
  );

test('pauses leave a breath on both sides', () => {
  expect(pauseBands(words, cuts, rule, null)).toEqual([
    { key: '0', from: 1.7, to: 2.8, pauseSeconds: 1.5, loud: false },
    { key: '2', from: 5.7, to: 6.8, pauseSeconds: 1.5, loud: false },
  ]);
  expect(wordPauses(words, cuts, { minSeconds: 1.5 })).toHaveLength(2);
  expect(wordPauses(words, cuts, { minSeconds: 1.501 })).toEqual([]);
  // The rest of the cut would be too short to stay, and somebody speaks in it.
  const short = [{ id: 'a', sourceStart: 1.3, sourceEnd: 3.5 }];
  expect(wordPauses([{ ...words[0]!, start: 1.4 }, ...words.slice(1)], short)).toEqual([]);
});

test.each([null, levels([0.6, 1.5], [3, 4], [4.4, 5.5], [7, 8])])(
  'a pause is found beside a cut as well, at both ends of the clip and where a sentence was taken out',
  (heard) => {
    const around = [
      { id: 'a', sourceStart: 0, sourceEnd: 2.9 },
      { id: 'b', sourceStart: 5.6, sourceEnd: 9 },
    ];
    const pauses = pauseBands(words, around, rule, heard);
    expect(pauses.map(({ key, from, to }) => [key, from, to])).toEqual([
      ['0', 1.9, 2.9],
      ['<3', 5.6, 6.6],
      ['3', 8.4, 9],
    ]);
    expect(planPauseCuts('talk', around, pauses, new Set(), ids(), words).removedSeconds).toBe(2.6);
  },
);

test('with the loudness of the source a pause is where it is quiet', () => {
  const [early, loud] = pauseBands(words, cuts, rule, levels([0.6, 1.2], [3, 5.5], [5.6, 6.7], [7, 8]));
  expect(early).toMatchObject({ from: 1.4, to: 2.8, pauseSeconds: 1.8, loud: false });
  expect(loud).toMatchObject({ loud: true, cut: null });
  expect(
    pauseBands(words, cuts, rule, levels([0.6, 1.5], [2.4, 5.5], [7, 8])).map((band) => band.key),
  ).toEqual(['2']);
  expect(quietLevel([], words)).toBe(0);
});

test('what the plan promises is what the edits leave', () => {
  const bands = pauseBands(words, cuts, rule, null);
  const plan = planPauseCuts('talk', cuts, bands, new Set(), ids(), words);
  expect(plan.removedSeconds).toBe(2.2);
  const after = plan.commands.reduce(applyCommand, project).clips[1]!;
  expect(cutSpans(after)).toEqual(plan.commands.reduce(simulateDeleteWordRange, cuts));
  expect(after.segments.map((cut) => [cut.sourceStart, cut.sourceEnd])).toEqual([
    [0, 1.7],
    [2.8, 5.7],
    [6.8, 8.5],
  ]);
  expect(planPauseCuts('talk', cuts, bands, new Set(['0', '2']), ids(), words).commands).toEqual([]);
  const counted = planPauseCuts('talk', cuts, bands, new Set(), () => 'x', words);
  expect([counted.cutKeys.size, counted.removedSeconds]).toEqual([2, 2.2]);
  // Cutting the pause would remove the word beside it with the rest of its cut.
  const tight = [{ id: 'cut', sourceStart: 2.6, sourceEnd: 9 }];
  const band = { ...bands[1]!, from: 3, to: 6.8 };
  expect(planPauseCuts('talk', tight, [band], new Set(), ids(), [{ start: 2.7 }]).cutKeys.size).toBe(0);
});

test('a pause rule runs once and notes what it did', () => {
  const ruled = edited(project, { type: 'set-design', clipId: 'talk', design: { pauseAuto: rule } });
  const quiet = levels([0.6, 1.5], [3, 5.5], [7, 8]);
  const run = applyPauseRules(ruled, ruled.clips, quiet, ids());
  expect(run.count).toBe(2);
  const cut = [...run.commands, ...run.facts].reduce(applyCommand, ruled).clips[1]!;
  expect(cut.segments).toHaveLength(3);
  expect(cut.design.pauseAuto).toEqual({ ...rule, ran: true, cut: 2 });
  const kept = edited(ruled, { type: 'set-pause-pick', clipId: 'talk', key: '0', cut: false });
  expect(applyPauseRules(kept, kept.clips, quiet, ids()).count).toBe(1);
  expect(applyPauseRules(project, project.clips, quiet, ids()).commands).toEqual([]);
  expect(applyPauseRules(ruled, ruled.clips, [], ids()).commands).toEqual([]);
});

test('fillers go only where they stand apart, and take the pause around them along', () => {
  const thinking = script(
    ['음', 0.2, 0.4],
    ['오늘은', 1, 2],
    ['음', 2.8, 3.2],
    ['바다에', 4, 5],
    ['어', 5.1, 5.3],
    ['왔어요', 5.4, 9],
  );
  const said = thinking.words;
  expect([...standaloneFillers(said, 0.3, 'ko')]).toEqual([0, 2]);
  expect(fillerCuts(cuts, said, 'ko')).toEqual([
    { start: 5.1, end: 5.3 },
    { start: 2.8, end: 3.2 },
  ]);
  expect(speechKeeps(said, 9, 'normal')).toEqual({
    keeps: [
      { start: 0.8, end: 2.2 },
      { start: 3.8, end: 9 },
    ],
    fillers: 2,
    pauses: 2,
  });
  const gaps = { clipId: 'talk', segments: cuts, words: said, rule, newId: ids() };
  const loud = levels([0.2, 0.4], [1, 2], [2.6, 3.4], [4, 9]);
  expect(pauseCutsByLevels({ ...gaps, levels: loud })?.count).toBe(0);
  expect(
    pauseCutsByLevels({ ...gaps, levels: loud, speechGaps: { fillers: true, language: 'ko' } })?.count,
  ).toBe(2);
  const widened = widenCutToQuiet({ from: 2.8, to: 3.2 }, said, levels([1, 2], [2.7, 3.3], [4, 9]), 'ko');
  expect(widened).toEqual({ from: 2.667, to: 3.333 });
  const apart = fillerDeletions(project.clips[1]!, thinking, levels([1, 2], [2.7, 3.3], [4, 9]), ids());
  expect(apart.at(-1)).toMatchObject({ fromSourceSeconds: 2.667, toSourceSeconds: 3.333 });
});
