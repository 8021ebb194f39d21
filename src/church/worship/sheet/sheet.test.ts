import { expect, test } from 'vitest';
import { buildPayload } from '#shared/project/build-payload.ts';
import { lyricLinesOf } from '#shared/project/captions/lyric-captions.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { LyricLine, Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import type { FocusMoment } from '../requests.ts';
import { focusCommands } from './focus-cuts.ts';
import { beginLine, lyricsFromAnswer, nudgeLine, withLyricText } from './lyric-lines.ts';

const line = (text: string, start?: number, end = 0): LyricLine => ({
  id: text.replaceAll(' ', ''),
  text,
  ...(start !== undefined && { time: { start, end } }),
});
const shown = (lines: readonly LyricLine[] | null) =>
  lines?.map(
    ({ text, time, unsure }) => `${text}${time ? ` ${time.start}-${time.end}` : ''}${unsure ? '?' : ''}`,
  );
const words = [
  ...['아침', '햇살', '같은', '은혜'].map((text, at) => ({ text, start: 1 + at, end: 2 + at })),
  ...['내', '마음에', '내리네'].map((text, at) => ({ text, start: 6 + at, end: 7 + at })),
];

test('heard words become lines, and edited lyrics find their times in them again', () => {
  const heard = lyricsFromAnswer({ lines: [] }, [], { words });
  expect(shown(heard.lines)).toEqual(['아침 햇살 같은 은혜 1-5', '내 마음에 내리네 6-9']);
  expect(shown(withLyricText(heard, '아침햇살\n 같은  은혜!\n\n내 마음에 내리네\n할렐루야').lines)).toEqual([
    '아침햇살 1-3',
    '같은 은혜! 3-5',
    '내 마음에 내리네 6-9',
    '할렐루야',
  ]);
  expect(shown(withLyricText(heard, '아침 햇살 같은\n은혜 내 마음에 내리네').lines)).toEqual([
    '아침 햇살 같은 1-4',
    '은혜 내 마음에 내리네 4-9',
  ]);
  const fit = { words, starts: [0], split: null, title: null, focus: null, focusAsked: false };
  const written = [line('아침 햇살 같은 은혜'), line('내 영혼을 적시네')];
  expect(shown(lyricsFromAnswer({ lines: [] }, written, fit).lines)?.[1]).toBe('내 영혼을 적시네 6-9?');
});

const verse = [
  line('주의 은혜 놀라와', 10, 14),
  line('나 같은 죄인 살리신', 14, 18),
  line('잃었던 생명 찾았고', 20, 24),
];
const hallelujah = [line('할렐루야 할렐루야', 0, 4), line('할렐루야', 4, 6)];
test.each<[string, LyricLine[], string[]]>([
  [
    'beside mended and added lines',
    verse,
    ['처음', '주의 은혜 놀라워 10-14', '아멘', '나 같은 죄인 살리신 14-18', '잃었던 생명 찾았고 20-24'],
  ],
  [
    'when lines are divided, joined and mended at once',
    verse,
    ['주의 은혜 10-12.286', '고마워 12.286-14', '나같은 죄인을 살리신 잃었던 14-21.5', '생명 찾았고 21.5-24'],
  ],
  ['among equal lines', hallelujah, ['할렐루야 0-2', '할렐루야 2-4', '할렐루야 4-6', '할렐루야']],
  ['into another language', verse, ['Amazing grace 10-14', 'that saved a wretch 14-18', 'I was lost 20-24']],
  [
    'when a part is very short',
    [line('오 주여 나를 도우소서', 1, 2)],
    ['오 1-1.3', '주여 나를 도우소서 1.3-2'],
  ],
])('the times follow the text %s', (_name, lines, expected) => {
  const text = expected.map((each) => each.replace(/ [\d.]+-[\d.]+$/, '')).join('\n');
  expect(shown(withLyricText({ lines }, text).lines)).toEqual(expected);
});

test('a line is divided where its next word was heard, unless it has other times by now', () => {
  const heard = [
    { text: '아침', start: 1, end: 2 },
    { text: '햇살', start: 5, end: 6, unsure: true as const, heard: '햅쌀' },
  ];
  const whole = { words: heard, lines: [{ ...line('아침 햇살', 1, 6), unsure: true as const }] };
  expect(withLyricText(whole, '아침\n햇살').lines).toMatchObject([
    { time: { start: 1, end: 5 } },
    { time: { start: 5, end: 6 }, heard: '햅쌀' },
  ]);
  const moved = { words: heard, lines: [line('아침 햇살', 11, 13)] };
  expect(shown(withLyricText(moved, '아침\n햇살').lines)).toEqual(['아침 11-12', '햇살 12-13']);
});

test('an answer finds the lines that were divided, joined or mended since they were sent', () => {
  const sent = [line('아침 햇쌀 같은 은혜'), line('내 마음에'), line('내리네')];
  const lines = [line('아침 햇살'), line('같은 은혜'), line('내 마음에 내리네')];
  const times = [1, 5, 7].map((start) => ({ start, end: start + 2, sure: start > 1 }));
  const found = ['아침 햇살 1-2?', '같은 은혜 2-3?', '내 마음에 내리네 5-9'];
  expect(shown(lyricsFromAnswer({ lines }, sent, { lines: times }).lines)).toEqual(found);
  // The order was about other lines than those of this press.
  const earlier = times.map((time, at) => ({ ...time, text: sent[at]!.text }));
  expect(shown(lyricsFromAnswer({ lines }, lines, { lines: earlier }).lines)).toEqual(found);
});

test('a press begins a line and ends the one before', () => {
  const lines = [line('하나', 1, 3), line('둘', 3, 5), line('셋', 5, 7), line('넷', 8, 9)];
  expect(shown(beginLine(lines, 1, 6, true))).toEqual(['하나 1-6', '둘 6-8', '셋', '넷 8-9']);
  expect(shown(beginLine(lines, 3, 40, false))?.slice(2)).toEqual(['셋 5-7', '넷 40-55']);
  expect(beginLine(lines, 1, 1.1, true)).toBeNull();
  expect(shown(nudgeLine(lines, 1, 0.1))?.slice(0, 2)).toEqual(['하나 1-3.1', '둘 3.1-5']);
  expect(nudgeLine(lines, 1, -1.9)).toBe(lines);
});

const clipId = 'song';
const setLines = (...lines: LyricLine[]): EditCommand => ({
  type: 'set-caption-lyrics',
  clipId,
  lyrics: { lines },
});
const split = (atSourceSeconds: number): EditCommand => ({
  type: 'split-segment',
  clipId,
  segmentId: 'cut',
  atSourceSeconds,
  newSegmentId: 'tail',
});
const song = edited(
  { ...sampleProject, transcript: undefined, clips: [] },
  { type: 'add-clip', clipId, title: '', segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 10 }] },
);
const captionsOf = ({ clips }: Project) =>
  clips[0]!.segments.map(({ captions }) => captions.map(({ text }) => text));

test('a line that is sung over a cut stays one caption in the film, also after a restart', () => {
  const lines = setLines(line('하나 둘', 1, 6), line('셋'));
  const made = edited(song, split(4), lines);
  const project = normalizeProject(JSON.parse(JSON.stringify(made)))!;
  expect(project.clips[0]!.lyrics).toEqual(made.clips[0]!.lyrics);
  expect(captionsOf(edited(song, lines, split(4)))).toEqual(captionsOf(made));
  expect(buildPayload(project, clipId)).toMatchObject({
    candidate: {
      segments: [
        { captions: [{ endSeconds: 4 }] },
        { captions: [{ text: '하나 둘', endSeconds: 2, continues: true }] },
      ],
    },
  });
});

test('a refrain that is sung again after a cut stays a line of its own', () => {
  const again = { ...line('할렐루야', 4, 7), id: 'again' };
  const lines = setLines(line('할렐루야', 1, 4), again);
  const next = { clipId, segmentId: 'tail', atSourceSeconds: 4, newSegmentId: 'end' };
  const project = edited(song, lines, split(2.5), { type: 'split-segment', ...next });
  expect(shown(lyricLinesOf(project.clips[0]!))).toEqual(['할렐루야 1-4', '할렐루야 4-7']);
});

test('the sheet follows an edit of its caption, and changes only the captions of changed lines', () => {
  const timed = edited(song, setLines(line('하나', 1, 2), line('둘 셋', 3, 6)), split(4.5));
  const { captionId } = timed.clips[0]!.segments[0]!.captions[0]!;
  const project = edited(timed, { type: 'edit-caption-text', clipId, captionId, text: '하나님' });
  const [first, second] = lyricLinesOf(project.clips[0]!);
  expect(shown([first!, second!])).toEqual(['하나님 1-2', '둘 셋 3-6']);
  const range = { sourceStart: 1.5, sourceEnd: 4.5 };
  const trimmed = edited(project, { type: 'trim-segment', clipId, segmentId: 'cut', ...range });
  expect(lyricLinesOf(trimmed.clips[0]!)[0]!.text).toBe('하나님');
  expect(captionsOf(edited(project, setLines(first!, second!, line('넷', 7, 8))))).toEqual([
    ['하나님', '둘 셋'],
    ['둘 셋', '넷'],
  ]);
  expect(captionsOf(edited(project, setLines(first!)))).toEqual([['하나님'], []]);

  const entries = [{ captionId, language: 'en', text: 'Lord' }];
  const translated = edited(project, { type: 'set-caption-translations', clipId, entries });
  const [moved] = edited(translated, setLines(line('하나님', 1.1, 2))).clips[0]!.segments[0]!.captions;
  expect(moved).toMatchObject({ fromSeconds: 1.1, translation: { text: 'Lord' } });
});

test.each([
  [{}, { zoom: 2, alignX: 90, alignY: 10 }],
  [{ mirror: true as const }, { zoom: 2, alignX: 10, alignY: 10 }],
])('a focus moment is framed on its box under %j', (design, frame) => {
  const moment: FocusMoment = {
    start: 2,
    end: 6,
    who: 'solo',
    shot: 'person',
    part: '',
    box: [100, 600, 500, 800],
    confidence: 1,
  };
  const clip = { ...song.clips[0]!, design: { ...song.clips[0]!.design, ...design } };
  const { segments } = edited(song, ...focusCommands(clip, [moment], 16 / 9)).clips[0]!;
  expect(segments.map((cut) => [cut.sourceStart, cut.frame])).toEqual([
    [0, undefined],
    [2, frame],
    [6, undefined],
  ]);
});
