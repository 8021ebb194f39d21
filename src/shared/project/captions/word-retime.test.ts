import { expect, test } from 'vitest';
import { edited, sampleProject } from '../../testing/sample-project.ts';
import type { AlignedWord, CommandOf, WordTiming } from '../edit-commands.ts';
import type { Clip, Project, TranscriptWord } from '../project-types.ts';
import { aheadPlan, precisionSentences } from './retime-plan.ts';
import {
  clampToScenes,
  needsRetime,
  RETIME_TIMING_VERSION,
  retimeProject,
  widenOnlyBounds,
} from './word-retime.ts';

const word = (index: number, text: string, start: number, confidence = 0.9): AlignedWord => ({
  index,
  text,
  start,
  end: start + 0.4,
  confidence,
  unknownChars: '',
});
const command = (...words: AlignedWord[]): CommandOf<'precision-transcript'> => ({
  type: 'precision-transcript',
  words,
  ranges: [{ from: 5, to: 9 }],
  wordCount: 10,
});

test('measured word times move the words, the cuts around them and their captions', () => {
  const own = edited(sampleProject, {
    type: 'trim-segment',
    clipId: 'clip',
    segmentId: 'a',
    sourceStart: 0,
    sourceEnd: 4.9,
  });
  const next = edited(
    own,
    command(word(5, '다음에,', 5.2), word(6, '도', 6.2), word(7, '올게요', 7.2, 0.3), word(2, '왔어요', 2.2)),
  );
  expect(next.transcript?.words.map((word) => word.start)).toEqual([0, 1, 2, 3, 4, 5.2, 6, 7, 8, 9]);
  expect(next.transcript).toMatchObject({ timing: 'aligned', precisionRanges: [{ from: 5, to: 9 }] });
  const [first, second] = next.clips[0]!.segments;
  expect(first).toBe(own.clips[0]!.segments[0]);
  expect(second).toMatchObject({ sourceStart: 5.05, sourceEnd: 9.75 });
  expect(second?.captions[0]).toMatchObject({ fromSeconds: 0.15 });
});

test('times for another transcript are not used, and a failed run is remembered where it counts', () => {
  expect(edited(sampleProject, { ...command(word(5, '다음에', 5.2)), wordCount: 9 })).toBe(sampleProject);
  expect(edited(sampleProject, command())).toBe(sampleProject);
  const server = { ...sampleProject, transcript: { ...sampleProject.transcript!, provider: 'gemini' } };
  expect(edited(server, command()).transcript).toMatchObject({
    precisionAttemptedRanges: [{ from: 5, to: 9 }],
  });
});

const timings = (move: (start: number, index: number) => number): WordTiming[] =>
  sampleProject.transcript!.words.map(({ index, start }) => {
    const at = move(start, index);
    return { index, start: at, end: at + 0.5 };
  });
const later = timings((start, index) => (index >= 5 ? start + 0.2 : start));

test('a second hearing moves all words, and the cuts that nobody has touched', () => {
  const next = retimeProject(sampleProject, later);
  expect(next.transcript).toMatchObject({ timing: 'aligned', timingVersion: RETIME_TIMING_VERSION });
  expect(next.clips[0]!.segments.map((cut) => [cut.sourceStart, cut.sourceEnd])).toEqual([
    [0, 5],
    [5.05, 9.95],
  ]);
  expect(retimeProject(next, later)).toBe(next);

  const misheard = later.map((timing, index) => ({ ...timing, text: index < 7 ? '다른' : '또' }));
  expect(retimeProject(sampleProject, later.slice(1))).toBe(sampleProject);
  expect(retimeProject(sampleProject, misheard)).toBe(sampleProject);
  const exact = { ...sampleProject, transcript: { ...sampleProject.transcript!, provider: 'scribe' } };
  expect(retimeProject(exact, later)).toBe(exact);
  const given = retimeProject(sampleProject, null);
  expect(given.transcript?.timing).toBe('kept');
  expect(retimeProject(given, null)).toBe(given);
});

test('times of single windows move only the words in them, and leave the rest to be heard', () => {
  const onlyRanges = [{ from: 8, to: 9 }];
  const ahead = retimeProject(sampleProject, later, { ahead: true, onlyRanges });
  expect(ahead.transcript!.words.map((word) => word.start)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8.2, 9.2]);
  expect(needsRetime(ahead.transcript!)).toBe(true);
  const whole = retimeProject(ahead, later);
  expect(retimeProject(whole, later, { ahead: true, onlyRanges })).toBe(whole);
});

test('words of a made-up source stay in the scene that was made for them', () => {
  const scene = (start: number, end: number) => ({ start, end, pick: '' });
  const scratch = { template: 'story', ai: false, scenes: [scene(0, 5), scene(5, 10)] };
  const project = { ...sampleProject, source: { ...sampleProject.source!, scratch } };
  const early = timings((start, index) => (index === 5 ? 4.8 : start));
  expect(clampToScenes(project, project.transcript!, early)[5]).toMatchObject({ start: 5.05, end: 5.3 });
  expect(clampToScenes(sampleProject, project.transcript!, early)).toBe(early);
});

test('a cut that may only grow keeps its words as far as the cuts beside it allow', () => {
  const { transcript, clips } = sampleProject;
  const moved = (index: number, start: number) =>
    transcript!.words.with(index, { ...transcript!.words[index]!, start, end: start + 0.5 });
  const clip = clips[0]!;
  const cut = { ...clip.segments[1]!, sourceStart: 5.5, sourceEnd: 9 };
  const alone = { ...clip, segments: [cut] };
  const bounds = (clip: Clip, words: TranscriptWord[]) => widenOnlyBounds(clip, cut, transcript!, words);
  expect(bounds(alone, moved(6, 5.4))).toEqual({ sourceStart: 5.4, sourceEnd: 9, blocked: [] });
  expect(bounds(alone, moved(6, 6.3))).toEqual({ sourceStart: 5.5, sourceEnd: 9, blocked: [] });
  const neighbour = { ...clip.segments[0]!, sourceEnd: 5.5 };
  expect(bounds({ ...clip, segments: [neighbour, cut] }, moved(6, 5.4)).blocked).toEqual([6]);
});

test('what is still to be listened to follows from what was heard', () => {
  const estimated: Project = {
    ...sampleProject,
    transcript: { ...sampleProject.transcript!, provider: 'gemini', timing: 'estimated' },
  };
  const plan = (project: Project) => precisionSentences(project, 'clip')!;
  expect(plan(estimated).first).toHaveLength(4);

  const heard = edited(estimated, command(word(5, '다음에', 5.2)));
  expect(plan(heard).first.map((sentence) => sentence.wordStart)).toEqual([0, 3]);
  expect(heard.transcript).toMatchObject({ retimeRanges: [{ from: 0, to: 4 }] });
  expect(heard.transcript).not.toHaveProperty('timing');

  const short = { ...estimated, source: { ...estimated.source!, durationSeconds: 60 } };
  expect(aheadPlan(short, ['clip'])).toMatchObject({
    windows: [{ start: 0, end: 11.5 }],
    ranges: [{ from: 0, to: 9 }],
  });
  expect(aheadPlan(estimated, ['clip'])).toBeNull();
  expect(aheadPlan(short, ['gone'])).toBeNull();
});
