import { expect, test } from 'vitest';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Caption, Project } from '#shared/project/project-types.ts';
import { edited, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { editNoticeFor } from '#ui/editor/project/edit-notices.ts';
import { type CaptionEdit, captionEditCommands, captionEditNotice } from './caption-inline.ts';
import { nextSpot, noteCorrection, readHintState, replaceOccurrence, wordSpots } from './dictionary-hints.ts';

const at = { clipId: 'clip' };
const linesOf = (project: Project) => project.clips[0]!.segments.flatMap((cut) => cut.captions);
const edit = (text: string, project = sampleProject, line = 0): CaptionEdit => ({
  hit: { caption: linesOf(project)[line]! },
  text,
});
const typed = (text: string, project = sampleProject) =>
  captionEditCommands(project, 'clip', [edit(text, project)])[0]!;

test('typing into a line corrects words as long as they are still its words', () => {
  const kinds = (text: string, project?: Project) => typed(text, project).commands.map(({ type }) => type);
  expect(typed('오늘은 산에 왔어요').commands).toEqual([{ type: 'set-word-text', index: 1, text: '산에' }]);
  expect(kinds('오늘은  바다에 왔어요 ')).toEqual([]);
  expect(kinds('오늘은 드디어 바다에 왔어요')).toEqual(['edit-caption-text']);
  expect(kinds('')).toEqual(['set-caption-hidden']);
  const rewritten = edited(sampleProject, ...typed('드디어 바다!').commands);
  expect(kinds('드디어 산!', rewritten)).toEqual(['edit-caption-text']);
  for (const text of ['오늘은 산에 왔어요', '산이다', '오늘은 드디어 바다에 왔어요'])
    expect(linesOf(edited(sampleProject, ...typed(text).commands))[0]?.text).toBe(text);
});

test('a price of more or fewer words is corrected wherever its words are shown', () => {
  const sold = edited(
    sampleProject,
    { type: 'set-transcript', transcript: transcriptOf('수업은 3만 5천 원이에요', '다음에 또 올게요') },
    { type: 'duplicate-clip', ...at, newClipId: 'copy', title: '' },
    { type: 'trim-segment', clipId: 'copy', segmentId: 'copy-1', sourceStart: 1, sourceEnd: 4 },
    { type: 'add-segment', ...at, segmentId: 'again', sourceStart: 0, sourceEnd: 4, repeat: true },
    { type: 'set-caption-times', ...at, captionId: 'again-w0', times: { from: 0.2, to: 3 } },
  );
  const linesIn = ({ clips }: Project) =>
    clips.flatMap(({ segments }) => segments.map(({ captions }) => captions[0]!.text));
  const corrected = edited(sold, ...typed('수업은 4만 원이에요', sold).commands);
  expect(linesIn(sold).filter((line) => line.includes('5천'))).toHaveLength(3);
  expect(linesIn(corrected)).toEqual(linesIn(sold).map((line) => line.replace('3만 5천', '4만')));

  const trim = (sourceStart: number, sourceEnd: number): EditCommand => ({
    type: 'trim-segment',
    ...at,
    segmentId: 'a',
    sourceStart,
    sourceEnd,
  });
  // Through the price, and past the whole line.
  for (const cut of [trim(0, 2), trim(4, 8)]) {
    const short = edited(corrected, cut);
    expect(linesOf(short).map(({ text }) => text)).not.toContain('3만');
    expect(linesOf(edited(short, trim(0, 4)))[0]?.text).toBe('수업은 4만 원이에요');
  }
  const renamed = edited(corrected, { type: 'set-word-text', index: 0, text: '강의는' });
  const anew: EditCommand = { type: 'add-segment', ...at, segmentId: 'new', sourceStart: 0, sourceEnd: 4 };
  expect(linesIn(edited(renamed, anew))[2]).toBe('강의는 4만 원이에요');
});

test('an edit of a line that has changed meanwhile is not put on other words', () => {
  const cut: EditCommand = { type: 'trim-segment', ...at, segmentId: 'a', sourceStart: 0, sourceEnd: 2 };
  const later = applyCommand(sampleProject, cut);
  const now = (text: string, project = later) => captionEditCommands(project, 'clip', [edit(text)]);
  expect(captionEditNotice(now('오늘은 산에 왔어요'))).toMatchObject({
    kind: 'retimed',
    count: 1,
    undo: false,
  });
  expect(now('오늘은 드디어 산에 왔어요')[0]).toMatchObject({ lost: false });
  const gone = edited(sampleProject, { type: 'remove-segment', ...at, segmentId: 'a' });
  expect(captionEditNotice(now('드디어!', gone))?.kind).toBe('retimed');
  expect(captionEditNotice(now('', gone))?.kind).toBe('shown');
  expect(captionEditNotice(now(''))).toMatchObject({ kind: 'hidden', undo: true });
  expect(captionEditNotice(now('오늘은 바다에 왔어요'))).toBeNull();
});

test('lines that lose what was set by hand are counted once', () => {
  const own = edited(
    sampleProject,
    { type: 'edit-caption-text', ...at, captionId: 'a-w0', text: '드디어 바다!' },
    { type: 'set-caption-hidden', ...at, captionId: 'b-w5', hidden: true },
    { type: 'set-caption-times', ...at, captionId: 'b-w8', times: { from: 8.2, to: 9.6 } },
  );
  const noticeAfter = (...commands: EditCommand[]) => {
    const notice = editNoticeFor(own, edited(own, ...commands));
    return notice && [notice.kind, notice.count, notice.undo];
  };
  const trim = (segmentId: string, sourceStart: number, sourceEnd: number): EditCommand => ({
    type: 'trim-segment',
    ...at,
    segmentId,
    sourceStart,
    sourceEnd,
  });
  expect(noticeAfter(trim('a', 1, 5))).toEqual(['reverted', 1, true]);
  expect(noticeAfter(trim('b', 5, 8))).toEqual(['handLost', 1, true]);
  const hidden = edited(sampleProject, trim('b', 6, 10), {
    type: 'set-caption-hidden',
    ...at,
    captionId: 'b-w6',
    hidden: true,
  });
  expect(editNoticeFor(hidden, edited(hidden, trim('b', 5, 10)))?.kind).toBe('unhidden');
  expect(noticeAfter({ type: 'set-caption-hidden', ...at, captionId: 'b-w5', hidden: false })).toBeNull();
  expect(noticeAfter({ type: 'remove-segment', ...at, segmentId: 'a' })).toBeNull();
  expect(noticeAfter({ type: 'set-word-text', index: 3, text: '참' })).toBeNull();
  const other = transcriptOf('전혀 다른 이야기를 이제 시작합니다');
  expect(noticeAfter({ type: 'set-transcript', transcript: other })).toEqual(['reverted', 1, true]);
  const aligned: EditCommand = {
    type: 'precision-transcript',
    words: [{ index: 0, text: '오늘은', start: 2.9, end: 3, confidence: 1, unknownChars: '' }],
    ranges: [{ from: 0, to: 0 }],
    wordCount: 10,
  };
  const moved = edited(own, trim('a', 0, 2), aligned);
  expect(editNoticeFor(edited(own, trim('a', 0, 2)), moved)?.undo ?? false).toBe(false);
  expect(editNoticeFor(own, { ...edited(own, trim('a', 1, 5)), id: 'other' })).toBeNull();
});

test('a word that is corrected the same way in another video is learned once', () => {
  const once = noteCorrection(readHintState(null), '유투브', '유튜브', 'sea');
  const again = noteCorrection(once.state, '유투브', '유튜브', 'sea');
  expect([once.ready, again.ready]).toEqual([null, null]);
  const stored = readHintState(JSON.parse(JSON.stringify(again.state)));
  const twice = noteCorrection(stored, ' 유투브', '유튜브', 'hill');
  expect(twice.ready).toEqual({ wrong: '유투브', right: '유튜브' });
  expect(noteCorrection(twice.state, '유투브', '유튜브', 'lake')).toEqual({
    state: twice.state,
    ready: null,
  });
  for (const [wrong, right, known] of [
    ['가', '나', []],
    ['바다', '바다', []],
    ['27,900원이에요', '24,900원이에요', []],
    ['만원이에요', '2만원이에요', []],
    ['3만원', '3천원', []],
    ['월요일에', '화요일에', []],
    ['유투브', '유튜브', ['유투브']],
  ] as const)
    expect(noteCorrection(once.state, wrong, right, 'hill', known).state).toBe(once.state);
  expect(readHintState({ seen: [{ wrong: '가', right: '나' }], ready: 1 })).toEqual(readHintState(null));
});

test('a word is found in all lines and replaced in one place', () => {
  const project = edited(sampleProject, {
    type: 'edit-caption-text',
    ...at,
    captionId: 'b-w5',
    text: '바다 또 바다',
  });
  const spots = wordSpots(project.clips, '바다');
  expect(spots.map(({ captionId, at, occurrence }) => [captionId, at, occurrence])).toEqual([
    ['a-w0', 4, 0],
    ['b-w5', 0, 0],
    ['b-w5', 5, 1],
  ]);
  const next = (from: number) => nextSpot(project, spots, { ...at, captionId: 'b-w5', at: from });
  expect([next(1), next(6)]).toEqual([2, 0]);

  const line: Caption = {
    ...linesOf(project)[2]!,
    cues: [
      { text: '바다 또', from: 0, to: 1 },
      { text: '바다', from: 1, to: 2 },
    ],
  };
  const replaced = replaceOccurrence(line, '바다', '산', 1);
  expect(replaced).toMatchObject({ text: '바다 또 산', cues: [{ text: '바다 또' }, { text: '산' }] });
  expect(replaceOccurrence({ ...line, cues: [line.cues![0]!] }, '바다', '산', 1)).not.toHaveProperty('cues');
  expect(replaceOccurrence(line, '바다', '산', 2)).toBe(line);
});
