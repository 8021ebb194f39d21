import { afterAll, expect, test } from 'vitest';
import { candidateCommands, replaceCandidatePiece } from '#editing/proposals/candidate-cuts.ts';
import { fixFlavor } from '#shared/edition.ts';
import { answeredCandidates, cleanSession } from '#shared/project/checks/recommendation.ts';
import type { RecommendCandidate } from '#shared/project/project-types.ts';
import { requestExtras } from './recommend-shape.ts';

fixFlavor('church');
afterAll(() => fixFlavor('pomka'));

const candidateOf = (pieces: number, extra: object = {}): RecommendCandidate => ({
  id: 'one',
  title: '제목',
  hook: '',
  reason: '',
  startSeconds: 0,
  endSeconds: pieces * 10,
  emphasisKeywords: [{ text: '은혜', color: 'blue' }],
  pieces: Array.from({ length: pieces }, (_, at) => ({ startSeconds: at * 10, endSeconds: at * 10 + 7 })),
  church: {
    kind: 'sentence',
    titleLines: ['끝을 몰라도', '은혜는 일합니다'],
    emphasisKeywords: [{ text: '은혜', color: 'orange' }],
    tone: 'warm',
    ...extra,
  },
});

test.each([
  [22, {}, true],
  [23, {}, false],
  [6, { kind: 'section' }, false],
  [5, { summary: '가'.repeat(121) }, true],
  [6, { emphasisKeywords: [{ text: '은혜', color: 'red' }] }, false],
])('a proposal of %i pieces with %j', (pieces, extra, passes) => {
  expect(answeredCandidates({ candidates: [candidateOf(pieces, extra)] })).toHaveLength(passes ? 1 : 0);
});

test('a changed proposal of 22 pieces and 150 s is kept, and becomes 22 cuts under its own title', () => {
  const candidate = replaceCandidatePiece(candidateOf(22), 0, { from: 1, to: 5 })!;
  expect(cleanSession({ id: 's', transcriptKey: '', candidates: [candidate] })?.candidates).toEqual([
    candidate,
  ]);
  const context = { sourceDuration: 300, clipId: 'clip', firstCutId: 'cut', newId: () => 'word' };
  const commands = candidateCommands(candidate, context);
  expect(commands[0]).toHaveProperty('segments.length', 22);
  expect(commands.slice(-2)).toMatchObject([
    { title: { line1: '끝을 몰라도', line2: '은혜는 일합니다' } },
    { text: '은혜', color: 'orange' },
  ]);
});

test('a request carries only what is known of the sermon', () => {
  const sermon = { title: '  ', scripture: ' 시편 23편 ', content: '가'.repeat(7000), id: 'x' };
  expect(requestExtras({ sermon, sermonRange: { startSeconds: 0, endSeconds: 20, label: 'x' } })).toEqual({
    sermon: { scripture: '시편 23편', content: '가'.repeat(6000) },
    sermonRange: { startSeconds: 0, endSeconds: 20 },
  });
  expect(requestExtras({ sermon: {}, sermonRange: { startSeconds: 10, endSeconds: '20' } })).toEqual({});
});
