import { expect, test } from 'vitest';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { RecommendCandidate } from '#shared/project/project-types.ts';
import { SENTENCES, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { transcriptFromLines } from '../script/transcript-tools.ts';
import {
  candidateCommands,
  candidateCuts,
  replaceCandidatePiece,
  restoreCandidatePiece,
  snapRangeToSpeech,
  sortCandidateRows,
} from './candidate-cuts.ts';
import { hookLineScore } from './hook-lines.ts';
import { projectFromSample, projectFromSource } from './new-project.ts';
import { candidateChips, candidateScriptLines } from './recommendation.ts';
import { searchTranscript } from './search/search.ts';
import { sampleSessionFromText } from './text-session.ts';

const candidate = (
  startSeconds: number,
  endSeconds: number,
  more: Partial<RecommendCandidate> = {},
): RecommendCandidate => ({
  id: `c-${startSeconds}`,
  title: '바다 여행',
  hook: '',
  reason: '',
  startSeconds,
  endSeconds,
  emphasisKeywords: [],
  ...more,
});
const pieces = (...times: [number, number][]) =>
  times.map(([startSeconds, endSeconds]) => ({ startSeconds, endSeconds }));
const ids = () => {
  let last = 0;
  return () => `id-${++last}`;
};

test('a range takes in whole sentences, with air that comes near to nobody else', () => {
  const sentences = [
    { start: 1, end: 3 },
    { start: 3.2, end: 6 },
    { start: 9, end: 10 },
  ];
  const snap = (start: number, end: number) => snapRangeToSpeech({ start, end }, sentences, 10.1);
  expect(snap(4, 5)).toEqual({ start: 3.05, end: 6.25 });
  expect(snap(6.5, 9.5)).toEqual({ start: 8.85, end: 10.1 });
  expect(snap(3.2, 8)).toEqual({ start: 3.05, end: 6.25 });
});

test('pieces that grew into each other meet halfway', () => {
  const sentences = [{ start: 0, end: 10 }];
  const cuts = candidateCuts(candidate(0, 9, { pieces: pieces([5, 7], [1, 3]) }), 20, sentences);
  expect(cuts).toEqual(pieces([4, 10.25], [0, 4]));
});

test('a proposal becomes a clip whose title, transitions and keywords are set once', () => {
  const bundle = candidate(0, 9, {
    hook: '파도 소리 들어 보세요',
    pieces: pieces([0, 2], [4, 6], [6, 8]),
    emphasisKeywords: [
      { text: '바다', color: 'yellow' },
      { text: '바다 ', color: 'yellow' },
      { text: '정말', color: 'pink' },
    ],
    score: 80.4,
    reason: ' 시원해요 ',
    imageQueries: ['Blue Sea', '바다'],
  });
  const context = { sourceDuration: 20, clipId: 'new', firstCutId: 'cut', newId: ids() };
  const clip = candidateCommands(bundle, context).reduce(applyCommand, sampleProject).clips[1]!;
  expect(clip.segments.map((cut) => [cut.id, cut.transitionIn, cut.transitionLength])).toEqual([
    ['cut', undefined, undefined],
    ['cut-2', 'dissolve', 'short'],
    ['cut-3', undefined, undefined],
  ]);
  expect(clip.design.title).toMatchObject({
    mode: 'fixed',
    line1: '바다 여행',
    line2: '파도 소리 들어 보세요',
  });
  expect(clip.design.emphasis).toEqual([{ id: 'id-1', text: '바다', color: 'yellow' }]);
  expect(clip.pick).toEqual({ score: 80, reason: '시원해요', imageQueries: [{ q: 'blue sea' }] });
  const same = candidateCommands({ ...bundle, hook: '바다 여행!' }, context).reduce(
    applyCommand,
    sampleProject,
  );
  expect(same.clips[1]!.design.title).not.toHaveProperty('line2');
  expect(candidateCommands(candidate(30, 40), context)).toEqual([]);
});

test('a piece can be replaced and brought back', () => {
  const bundle = candidate(0, 9, { pieces: pieces([0, 2], [4, 6], [8, 9]) });
  const changed = replaceCandidatePiece(bundle, 1, { from: 5, to: 7 })!;
  expect(changed.pieces?.[1]).toMatchObject({ startSeconds: 5, endSeconds: 7 });
  expect(restoreCandidatePiece(changed, bundle.pieces![1]!)).toBeNull();
  const less = { ...changed, pieces: changed.pieces!.toSpliced(1, 1) };
  expect(restoreCandidatePiece(less, bundle.pieces![1]!)?.pieces).toEqual(bundle.pieces);
  expect(replaceCandidatePiece(bundle, 1, { from: 1, to: 3 })).toBeNull();
});

test('what a search found comes first, then the best', () => {
  const rows = [
    candidate(5, 6, { score: 10 }),
    candidate(3, 9, { score: 90 }),
    candidate(7, 8, { id: 'sea-2', origin: 'search' }),
    candidate(1, 3, { id: 'dog-1', origin: 'search' }),
    candidate(2, 4, { id: 'sea-1', origin: 'search' }),
  ].map((candidate, index) => ({ candidate, index }));
  const order = (sort?: Parameters<typeof sortCandidateRows>[1]) =>
    sortCandidateRows(rows, sort).map(({ index }) => index);
  expect(order()).toEqual([2, 4, 3, 1, 0]);
  expect(order('time')).toEqual([3, 4, 1, 0, 2]);
  expect(order('length')).toEqual([0, 2, 3, 4, 1]);
});

test('a card tells what is said in its scene, as much as it can show, and where it comes from', () => {
  const transcript = transcriptOf(...SENTENCES);
  expect(candidateScriptLines(transcript, candidate(0, 9, { pieces: pieces([0, 2], [5, 7]) }))).toEqual([
    '0:00 오늘은 바다에 왔어요',
    '0:05 다음에 또 올게요',
  ]);
  const long = transcriptFromLines([{ text: '가'.repeat(900), start: 0, end: 9 }]);
  expect(candidateScriptLines(long, candidate(0, 9))[0]).toMatch(/^0:00 가{594}…$/);
  expect(
    candidateChips(candidate(0, 9, { origin: 'search' }), { hookScene: true }).map((chip) => chip.key),
  ).toEqual(['found', 'hook']);
});

/** Sentences of five seconds, half a second apart. */
const talk = (count: number, hooks: readonly number[] = []) =>
  transcriptFromLines(
    Array.from({ length: count }, (_, place) => ({
      text: hooks.includes(place)
        ? `${place}번 바다가 파란 이유가 무엇일까요?`
        : '그래서 이야기를 이어 갑니다.',
      start: place * 5.5,
      end: place * 5.5 + 5,
    })),
  );

test('without a server clips are whole sentences that begin with a strong line', () => {
  const hooks = [0, 7, 15, 22];
  const transcript = talk(30, hooks);
  const session = sampleSessionFromText(transcript, 165)!;
  for (const { startSeconds, endSeconds, title, hook } of session.candidates) {
    expect(endSeconds - startSeconds).toBeGreaterThan(15);
    expect(endSeconds - startSeconds).toBeLessThan(60);
    expect(transcript.sentences.map((sentence) => sentence.start)).toContain(startSeconds);
    expect(hook).toMatch(/바다가 파란 이유/);
    // The first sentence shows as a caption below the title, so the title uses another one.
    expect(title).toBe('이야기를 이어 갑니다');
  }
  expect(sampleSessionFromText(talk(3), 0)!.candidates).toHaveLength(1);
  expect(sampleSessionFromText(talk(0), 9)).toBeNull();
  // A long talk without a good scene still gets some cards.
  expect(sampleSessionFromText(talk(900, [400]), 4950)!.candidates).toHaveLength(8);
  expect(hookLineScore('세 가지만 기억하세요!')).toEqual({ score: 5, why: 'number' });
  expect(hookLineScore('바다에 갔습니다', '바다에 갔습니다')?.why).toBe('hook');
  expect(hookLineScore('그렇습니다')).toBeNull();
});

test.each(['.', ''])('titles are whole sentences, wherever a subtitle file breaks its lines (%j)', (mark) => {
  const texts = [
    `첫 달에 얼마 버셨어요${mark}`,
    '열 권을 보여 드리면 사진만',
    `찍고 가세요${mark}`,
    '네 맞아요',
  ];
  const lines = texts.map((text, at) => ({ text, start: at * 3, end: at * 3 + 3 }));
  const transcript = transcriptFromLines(lines);
  const title = '열 권을 보여 드리면 사진만 찍고 가세요';
  expect(sampleSessionFromText(transcript, 12)!.candidates[0]!.title).toBe(title);
  expect(searchTranscript(transcript.sentences, '사진', 12)[0]!.title).toBe(title);
});

test('a new project knows where its source comes from', () => {
  const file = {
    path: '/v/sea.final.mp4',
    name: 'sea.final.mp4',
    sizeBytes: 1,
    mediaInfo: null,
    playbackUrl: '',
    sourceType: 'local-file' as const,
  };
  const made = projectFromSource(
    { ...file, section: { from: 1, to: 9 }, sectionInFile: false },
    'print',
    'id',
    '',
  );
  expect(made).toMatchObject({
    name: 'sea.final',
    source: { durationSeconds: 0, width: 0, fingerprint: 'print', section: { from: 1, to: 9 } },
  });
  expect(made.source).not.toHaveProperty('sectionInFile');
  const origin = { channelName: '바다', originalTitle: '파도', license: 'cc-by' as const };
  expect(projectFromSource({ ...file, origin }, '', 'id', '')).toMatchObject({
    name: '파도',
    source: { channelName: '바다', credit: { license: 'cc-by' } },
  });
  const sample = {
    id: 'ko-talk',
    name: '면접',
    origin,
    credit: { license: 'cc-by' },
    genre: 'talk' as const,
  };
  const contents = { transcript: talk(3), session: { pending: true }, fingerprint: '' };
  const opened = projectFromSample(sample, file, contents, ids(), '');
  expect(opened).toMatchObject({ id: 'id-1', name: '면접', recommendations: { genre: 'talk' } });
  const silent = { ...contents, transcript: { language: 'ko', words: [], sentences: [] } };
  expect(projectFromSample(sample, file, silent, ids(), '')).not.toHaveProperty('recommendations');
});
