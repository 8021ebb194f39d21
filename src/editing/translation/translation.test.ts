import { expect, test, vi } from 'vitest';
import { buildRenderCaptionsFromSegments, linesWithin } from '#captions/segment-captions.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Caption, Clip } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { isTranslateRequest } from '#shared/translation.ts';
import { shownWords } from '../copy/shown-words.ts';
import { outdatedNote } from '../script/follow-words.ts';
import { dubLines, dubLinesLeftOut } from './dub-lines.ts';
import {
  captionsOf,
  fillClipTranslations,
  translateCaptions,
  translatedScript,
} from './translate-captions.ts';
import { splitLongLine, type Translate, translateLines } from './translate-lines.ts';

const shout: Translate = async (request) =>
  isTranslateRequest(request)
    ? { ok: true, lines: request.lines.map(({ id, text }) => ({ id, text: text.toUpperCase() })) }
    : { ok: false };

const caption = (captionId: string, text: string, more?: Partial<Caption>): Caption => ({
  captionId,
  text,
  fromSeconds: 1,
  toSeconds: 2,
  wordStart: null,
  wordEnd: null,
  ...more,
});
const clipOf = (id: string, ...cuts: Caption[][]): Clip => {
  const model = sampleProject.clips[0]!;
  const segments = cuts.map((captions, at) => ({
    ...model.segments[0]!,
    id: `${id}${at}`,
    sourceStart: 10,
    sourceEnd: 14,
    captions,
  }));
  return { ...model, id, segments };
};
const english = (text: string) => ({ translation: { language: 'en', text } });

test.each([
  ['ab. cd ef gh', ['ab.', ' cd ef ', 'gh']],
  ['1.5 abcdefgh', ['1.5 ', 'abcdefgh']],
  ['abcdefg。hij', ['abcdefg。', 'hij']],
  ['abcdefg😀ij', ['abcdefg', '😀ij']],
  ['abcdefgh   ', ['abcdefgh']],
])('%s is cut where it hurts least', (text, pieces) => expect(splitLongLine(text, 8)).toEqual(pieces));

test('free lines keep their clocks, and come whole or not at all', async () => {
  const translate = vi.fn(shout);
  const work = { lines: ['1:05 sea', '', 'go. '.repeat(50)], language: 'en', translate };
  const lines = ['1:05 SEA', '', 'GO. '.repeat(50).trim()];
  expect(await translateLines(work)).toEqual({ ok: true, lines });
  expect(translate.mock.calls.map(([sent]) => sent.lines.map(({ id }) => id))).toEqual([
    ['s0', 's2.0', 's2.1'],
  ]);
  translate.mockResolvedValue({ ok: true, lines: [{ id: 's0', text: 'A' }] });
  expect(await translateLines({ ...work, lines: ['a', 'b'] })).toEqual({ ok: false });
});

test('captions go in batches that split none of them, after the font; a failure or a missing line is told', async () => {
  const captions = Array.from({ length: 201 }, (_, at) =>
    caption(`c${at}`, at === 199 ? 'long '.repeat(59).trim() : 'sea'),
  );
  const run = async (translate: Translate) => {
    const seen: unknown[] = [];
    const result = await translateCaptions({
      translate,
      captions,
      language: 'en',
      alive: () => true,
      beforeFirst: () => new Promise((done) => setTimeout(() => done(seen.push('font')))),
      onEntries: (entries) => seen.push([entries.length, entries[0]?.text.length]),
    });
    return { ...result, seen };
  };
  expect(await run(shout)).toEqual({ ok: true, partial: false, seen: ['font', [199, 3], [2, 294]] });
  expect(await run(vi.fn(shout).mockImplementationOnce(shout).mockRejectedValueOnce(new Error()))).toEqual({
    ok: false,
    partial: true,
    seen: ['font', [199, 3]],
  });
  const withoutPiece: Translate = (request) =>
    shout({ ...request, lines: request.lines.filter(({ id }) => id !== 'c199.1') });
  expect(await run(withoutPiece)).toEqual({ ok: false, partial: true, seen: ['font', [199, 3], [1, 3]] });
});

test('filling asks only for what is missing, and drops a line that was edited meanwhile', async () => {
  const first = clipOf('a', [
    caption('done', 'x', english('kept')),
    caption('hidden', 'x', { hidden: true }),
    caption('figure', '100%'),
    caption('new', 'sea'),
    caption('edited', 'old'),
  ]);
  let project = { ...sampleProject, clips: [first, clipOf('b', [caption('b', 'sea')])] };
  const translate = vi
    .fn<Translate>(async () => ({ ok: false, reason: 'age' }))
    .mockImplementationOnce((request) => {
      project = applyCommand(project, {
        type: 'edit-caption-text',
        clipId: 'a',
        captionId: 'edited',
        text: 'other',
      });
      return shout(request);
    });
  const fill = (clipId: string) =>
    fillClipTranslations({
      clipId,
      language: 'en',
      project: () => project,
      translate,
      onCommand(command) {
        project = applyCommand(project, command);
      },
    });
  expect(await fill('a')).toMatchObject({ ok: true });
  expect(await fill('b')).toMatchObject({ ok: false, reason: 'age' });
  expect(translate.mock.calls[0]![0].lines.map(({ id }) => id)).toEqual(['new', 'edited']);
  expect(captionsOf(project.clips[0]!).map(({ translation }) => translation?.text)).toEqual([
    'kept',
    undefined,
    '100%',
    'SEA',
    undefined,
  ]);
});

test('a stretch that plays twice is dubbed at both of its places, and what is too much is counted', () => {
  const clip = clipOf(
    'a',
    [caption('a', 'x', english(' one\n two '))],
    [caption('b', 'x', english('again')), caption('c', 'x', { ...english('cut'), excluded: true })],
  );
  expect(dubLines({ ...clip, design: { speed: 2 } }, 'en')).toEqual([
    { start: 0.5, end: 1, text: 'one two' },
    { start: 2.5, end: 3, text: 'again' },
  ]);
  expect(dubLines(clip, 'ja')).toEqual([]);

  // A line is spoken in pieces of up to 200 letters, which share its time and cut no word.
  const wordy = clipOf('a', [caption('a', 'x', english('long '.repeat(60)))]);
  expect(dubLines(wordy, 'en')).toEqual([
    { start: 1, end: expect.closeTo(1.67, 2), text: 'long '.repeat(40).trim() },
    { start: expect.closeTo(1.67, 2), end: 2, text: 'long '.repeat(20).trim() },
  ]);
  const endless = clipOf('a', [caption('a', 'x', english('longer '.repeat(80)))]);
  expect(translatedScript(endless, 'en')).toMatch(/ longer$/);

  const long = clipOf(
    'a',
    ...Array.from({ length: 83 }, (_, at) => [caption(`${at}`, 'x', english('nine char'))]),
  );
  expect([
    dubLines(long, 'en').length,
    dubLinesLeftOut(long, 'en'),
    translatedScript(long, 'en').length,
  ]).toEqual([80, 3, 830]);
});

test('a corrected clip says that its dubbing is old, until it is dubbed anew', () => {
  const clipId = 'a';
  const dub = (text: string): EditCommand => {
    const recording = { path: '/dub.wav', lang: 'en', lines: [{ text, from: 0, seconds: 1 }] };
    const narration = { path: '/dub.wav', from: 0 as never, volume: 1, recording };
    return { type: 'set-design', clipId, design: { narration, translation: { language: 'en' } } };
  };
  const entries = [{ captionId: 'a', language: 'en', text: '28,000 won' }];
  const edits: EditCommand[] = [
    dub('25,000 won'),
    { type: 'edit-caption-text', clipId, captionId: 'a', text: '2만 8천 원' },
    { type: 'set-caption-translations', clipId, entries },
    dub('28,000 won'),
  ];
  const clips = [clipOf(clipId, [caption('a', '2만 5천 원', english('25,000 won'))])];
  const isOld = edits.map((_, at) => {
    const now = edited({ ...sampleProject, clips }, ...edits.slice(0, at + 1));
    return outdatedNote(now.clips[0]!) !== undefined;
  });
  expect(isOld).toEqual([false, true, true, false]);
});

test.each([
  ['en', 'We came to the sea today'],
  ['ja', '今日は海に来ました'],
])('a sentence without its pauses is read and spoken once in another language (%s)', (language, text) => {
  const clipId = 'clip';
  const project = edited(
    sampleProject,
    { type: 'set-caption-translations', clipId, entries: [{ captionId: 'a-w0', language, text }] },
    { type: 'set-design', clipId, design: { captionBilingual: 'only', translation: { language } } },
    ...[0.6, 1.6].map(
      (from): EditCommand => ({
        type: 'delete-word-range',
        clipId,
        segmentId: from < 1 ? 'a' : 'a2',
        fromSourceSeconds: from,
        toSourceSeconds: from + 0.3,
        newSegmentId: from < 1 ? 'a2' : 'a3',
      }),
    ),
  );
  const [clip] = project.clips;
  expect(clip!.segments.flatMap(({ captions }) => captions).map((line) => line.text)).toContain('바다에');
  const cuts = buildPayload(project, clipId)!.candidate!.segments!.map((cut) => {
    const durationSeconds = cut.sourceEndSeconds - cut.sourceStartSeconds;
    return {
      id: cut.id!,
      startSeconds: cut.sourceStartSeconds,
      endSeconds: cut.sourceEndSeconds,
      durationSeconds,
      captions: linesWithin(cut.captions, durationSeconds),
    };
  });
  const [first, second] = buildRenderCaptionsFromSegments(cuts);
  expect([first, second]).toMatchObject([{ text, startSeconds: 0 }, { text: '정말 좋네요' }]);
  expect(dubLines(clip!, language)).toEqual([{ start: 0, end: expect.closeTo(1.9), text }]);
  expect(translatedScript(clip!, language)).toBe(text);
  expect(captionsOf(shownWords(project, clip!).clip)[1]!.text).toBe('정말 좋네요');
});
