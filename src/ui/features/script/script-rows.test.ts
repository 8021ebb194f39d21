/*
 * Checks that rows, cuts and played words agree when edit commands run on a fixture project. The
 * tests apply commands through the real reducer, build the rows from the result and compare them
 * as short texts. Each starts from the same unchanged project, so their order doesn't matter.
 * Positions are looked up by the text of a word instead of fixed numbers.
 */
import { expect, test } from 'vitest';
import { bringBack, cutWords } from '#editing/script/script-words.ts';
import { trackValueAt } from '#shared/project/cuts/face-rows.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Clip, Project, TranscriptWord } from '#shared/project/project-types.ts';
import { heardAt } from '#ui/editor/lines/played-lines.ts';
import { fixtureProject } from '#ui/editor-fixture.ts';
import { grownReach, type OutPart, type ScriptRow, scriptRows, tokensOf } from './script-rows.ts';

const project = fixtureProject('');
const words = project.transcript!.words;
const clipOf = ({ clips }: Project): Clip => clips[0]!;
/**
 * The reducer returns a new project for each command, and the shared one stays the starting point
 * of every test.
 */
const after = (...commands: EditCommand[]) => commands.reduce(applyCommand, project);
/**
 * Finds the first occurrence, so a text used here has to be one whose first occurrence is meant.
 */
const wordOf = (text: string) => words.findIndex((word: TranscriptWord) => word.text === text);
/**
 * The counter runs on through all tests. Expected values must therefore not contain a fixed new
 * id, but read it from the result.
 */
let ids = 0;
const newId = () => `new-${ids++}`;

/**
 * The reach is taken from the original project, not from the changed one. That keeps lines in the
 * rows after their cut was removed, instead of letting them disappear into a fold.
 */
const rowsOf = (now: Project, open: number[] = []) =>
  scriptRows(clipOf(now), now.transcript, {
    reach: grownReach(clipOf(project), project.transcript, null),
    isOpen: (sentence) => open.includes(sentence),
  });

/** Writes omitted words in brackets, and folded parts as their number of sentences. */
const textOf = (now: Project, rows: readonly ScriptRow[]) =>
  rows.map((row) => {
    // Both ends of a fold are inclusive, so a fold from sentence 9 to 19 is written as 11.
    if (row.kind === 'fold') return row.to - row.from + 1;
    const parts = row.parts.map((part) =>
      part.kind === 'said'
        ? tokensOf(part, now.transcript)
            .map(({ text }) => text)
            .join(' ')
        : `[${words
            .slice(part.words.from, part.words.to + 1)
            .map(({ text }) => text)
            .join(' ')}]`,
    );
    return parts.join(' ');
  });

const cut = (now: Project, from: string, to: string) => {
  const range = { from: wordOf(from), to: wordOf(to) };
  const time = words[range.from]!.start;
  // The end is exclusive, so a word that starts exactly on a border belongs to the later segment.
  const segment = clipOf(now).segments.find((each) => each.sourceStart <= time && time < each.sourceEnd)!;
  return cutWords(clipOf(now), words, [{ cut: segment, words: range }], newId);
};

// The numbers at both ends are folds: one sentence before the clip's lines and eleven after them.
// The cut splits a segment in two, yet the sentence stays one row with the omitted words in
// brackets.
test('what is cut out of a sentence stands struck in its row, and comes back as it was', () => {
  const { commands, also } = cut(project, '번째', '질문에서');
  expect(also).toBe(0);
  const without = after(...commands);
  expect(textOf(without, rowsOf(without))).toEqual([
    1,
    '제가 면접관으로 한 삼백 명쯤 봤는데요',
    '어 그러니까 음',
    '떨어지는 분들은 딱 하나가 똑같아요',
    '답을 외워서 오거든요',
    '외운 답은 두 [번째 질문에서] 바로 무너져요',
    '그래서 저는 꼭 이렇게 물어봅니다',
    '그때 왜 그렇게 하셨어요?',
    '겪어 본 사람은 여기서 눈이 달라집니다',
    11,
  ]);
  const out = rowsOf(without)
    .flatMap((row) => (row.kind === 'line' ? row.parts : []))
    .find((part): part is OutPart => part.kind === 'out')!;
  const back = bringBack(clipOf(without), words, out.gap, out.words, newId).reduce(applyCommand, without);
  // Only times and captions are compared. Equal lists also prove that the two halves became one
  // segment again, since a leftover split would add an entry.
  expect(
    clipOf(back).segments.map(({ sourceStart, sourceEnd, captions }) => [sourceStart, sourceEnd, captions]),
  ).toEqual(
    clipOf(project).segments.map(({ sourceStart, sourceEnd, captions }) => [
      sourceStart,
      sourceEnd,
      captions,
    ]),
  );
});

// Both points of the track hold the same three values, so any time between them must give these
// values too. The first half checks that the joined segment keeps them up to its end, the second
// that a layout set on the tail prevents the joining.
test('a cut that is whole again follows its face to the end, unless its second part got a look of its own', () => {
  const { id: segmentId, sourceStart, sourceEnd } = clipOf(project).segments[1]!;
  const at = { clipId: 'first', segmentId };
  const faceTrack = [sourceStart, sourceEnd - 0.1].map((time) => [time, 0.4, 0.3, 0.2]);
  const followed = after({ type: 'set-segment-track', ...at, faceTrack, faceTrackGaps: [] });
  const parted = cut(followed, '번째', '질문에서').commands.reduce(applyCommand, followed);
  const broughtBack = (now: Project) => {
    // The first segment is untouched. The cut turned the second into head and tail, and the gap
    // runs from the end of one to the start of the other.
    const [, head, tail] = clipOf(now).segments;
    const range = { from: wordOf('번째'), to: wordOf('질문에서') };
    const gap = { words: range, before: head!, after: tail!, from: head!.sourceEnd, to: tail!.sourceStart };
    return clipOf(bringBack(clipOf(now), words, gap, range, newId).reduce(applyCommand, now)).segments;
  };
  const [, whole, next] = broughtBack(parted);
  // The next segment is first-3 again, so the tail no longer stands between them.
  expect([whole!.sourceEnd, next!.id]).toEqual([sourceEnd, 'first-3']);
  expect(trackValueAt(whole!.faceTrack, sourceEnd - 0.3, whole!.faceTrackGaps)).toEqual([0.4, 0.3, 0.2]);
  const tail = { clipId: 'first', segmentId: clipOf(parted).segments[2]!.id };
  const own = applyCommand(parted, { type: 'set-segment-layout', ...tail, layout: 'square-title' });
  // With its own layout the tail is still the third segment and keeps its id.
  expect(broughtBack(own)[2]).toMatchObject({ id: tail.segmentId, layout: 'square-title' });
});

test('a word too short for a cut takes silence in with it, else it goes as well, and that is told', () => {
  const kept = cut(project, '외워서', '외워서');
  // Index 4 is the sentence with the cut word, after the fold and three whole lines. An also of 0
  // means that no other word was lost.
  expect([kept.also, textOf(after(...kept.commands), rowsOf(after(...kept.commands)))[4]]).toEqual([
    0,
    '답을 [외워서] 오거든요',
  ]);
  // Between two words without a pause, there is no silence to remove.
  const split = after({
    type: 'split-segment',
    clipId: 'first',
    segmentId: 'first-2',
    newSegmentId: 'tail',
    atSourceSeconds: words[wordOf('두')]!.start,
  });
  // The split makes '두' the only word before '번째' in its segment. Cutting '번째' then takes one more
  // word with it.
  expect(cut(split, '번째', '번째').also).toBe(1);
  // Only one segment is left, and the range covers its speech from the first word to the last, so
  // the cut is reported as removing everything.
  const alone = after(
    { type: 'remove-segment', clipId: 'first', segmentId: 'first-1' },
    { type: 'remove-segment', clipId: 'first', segmentId: 'first-3' },
  );
  expect(cut(alone, '답을', '무너져요').isAll).toBe(true);
});

test('a cut that went leaves its lines struck, the rest of the video is folded until it is opened', () => {
  const shorter = after({ type: 'remove-segment', clipId: 'first', segmentId: 'first-1' });
  // Sentences 9 and 10 are opened by their index. The three lines of the removed segment stand in
  // brackets without being opened, because they lie within the original reach.
  expect(textOf(shorter, rowsOf(shorter, [9, 10])).slice(0, 5)).toEqual([
    1,
    '[제가 면접관으로 한 삼백 명쯤 봤는데요]',
    '[어 그러니까 음]',
    '[떨어지는 분들은 딱 하나가 똑같아요]',
    '답을 외워서 오거든요',
  ]);
  // The fold at the end had eleven sentences. Two of them are open now, so nine remain.
  expect(textOf(shorter, rowsOf(shorter, [9, 10])).slice(-3)).toEqual([
    '[그럼 무엇을 준비하면 될까요]',
    '[자기 이야기 세 개만 깊게 준비하세요]',
    9,
  ]);
  // A hidden sentence is added as a new cut, after the speech before it.
  const out = rowsOf(shorter, [10]).find((row) => row.key === `out-${wordOf('자기')}`);
  const part = out?.kind === 'line' ? (out.parts[0] as OutPart) : null;
  const more = bringBack(clipOf(shorter), words, part!.gap, part!.words, newId).reduce(applyCommand, shorter);
  // Sentence 9 stays left out, so the last segment must hold the caption of sentence 10 alone.
  expect(
    clipOf(more)
      .segments.at(-1)!
      .captions.map(({ text }) => text),
  ).toEqual(['자기 이야기 세 개만 깊게 준비하세요']);
});

// The heard line has three words. Three corrected words give three tokens, while two that match
// none of the heard ones give a single token. In the last case the outer words are as heard, so '다
// 외워' between them becomes one token in place of '외워서'.
test('a corrected line is picked by those words that are as they were heard', () => {
  const [line] = clipOf(project).segments[1]!.captions;
  const edit = (text: string): EditCommand => ({
    type: 'edit-caption-text',
    clipId: 'first',
    captionId: line!.captionId,
    text,
  });
  const tokens = (change: EditCommand) => {
    const row = rowsOf(after(change)).find(({ key }) => key === line!.captionId);
    const part = row?.kind === 'line' ? row.parts[0] : null;
    return part?.kind === 'said' ? tokensOf(part, project.transcript).map((token) => token.text) : null;
  };
  expect(tokens(edit('정답을 다 외워'))).toEqual(['정답을', '다', '외워']);
  expect(tokens(edit('외워 와요'))).toEqual(['외워 와요']);
  // This command takes the index of a sentence instead of a caption id, so the sentence is found
  // by the word it shares with the caption.
  const index = project.transcript!.sentences.findIndex(({ wordStart }) => wordStart === line!.wordStart);
  expect(tokens({ type: 'set-sentence-text', index, text: '답을 다 외워 오거든요' })).toEqual([
    '답을',
    '다 외워',
    '오거든요',
  ]);
});

// The speed of a cut replaces that of the clip and is not multiplied with it, so the second cut is
// divided by 2 and not by 3. If the first cut lasted 6 seconds, it would play for 4, and a word 1
// second into the second cut would be heard at 4.5.
test('the word that is heard follows the speed of clip and cut', () => {
  const fast = after(
    { type: 'set-design', clipId: 'first', design: { speed: 1.5 } },
    { type: 'set-segment-speed', clipId: 'first', segmentId: 'first-2', speed: 2 },
  );
  const [first, second] = clipOf(fast).segments;
  const before = (first!.sourceEnd - first!.sourceStart) / 1.5;
  const word = wordOf('외워서');
  // The extra 0.05 seconds put the time inside the word instead of on its border, where rounding
  // could pick the word before.
  const at = before + (words[word]!.start + 0.05 - second!.sourceStart) / 2;
  expect(heardAt(clipOf(fast), fast.transcript, at)).toEqual({
    captionId: second!.captions[0]!.captionId,
    word,
  });
});
