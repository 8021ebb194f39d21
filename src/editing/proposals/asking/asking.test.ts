import { expect, test, vi } from 'vitest';
import type { RecommendAnswer, RecommendBody } from '#ai/recommend/requests.ts';
import { cleanSession } from '#shared/project/checks/recommendation.ts';
import type { RecommendCandidate, RecommendSession } from '#shared/project/project-types.ts';
import { edited, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { type Arrival, askCandidates, hasOrders, type RecommendAsk, sessionWith, shownKeyOf } from './ask.ts';
import { avoidRangesOf, moreButtonState } from './avoid-ranges.ts';
import { foldLengthRuns } from './candidate-sets.ts';
import { genreSpots, isQuestionLine } from './genre-spots.ts';
import { isShown, withEarlier } from './session-scenes.ts';

const scene = (id: string, startSeconds: number, fields: object = {}): RecommendCandidate => ({
  id,
  title: '',
  hook: '',
  reason: '',
  startSeconds,
  endSeconds: startSeconds + 2,
  emphasisKeywords: [],
  ...fields,
});
const scenes = (count: number, from: number, fields?: object) =>
  Array.from({ length: count }, (_, at) => scene('c', from + at * 10, fields));
const good = (candidates: RecommendCandidate[]): RecommendAnswer => ({ ok: true, candidates });
const ASK: RecommendAsk = {
  genre: 'talk',
  lengths: ['30s'],
  instructions: '가'.repeat(500),
  range: { from: 0, to: 99 },
};

async function arrivalOf(
  candidates: RecommendCandidate[],
  ask: Partial<RecommendAsk> = {},
): Promise<Arrival> {
  const answer = await askCandidates(
    async () => good(candidates),
    sampleProject,
    { ...ASK, ...ask },
    () => 'session',
  );
  if (!answer.ok) throw new Error('no answer');
  return answer.arrival;
}
const keeping = (session: RecommendSession) =>
  edited(sampleProject, { type: 'set-recommendations', session });
const startsOf = (list: readonly RecommendCandidate[] = []) => list.map(({ startSeconds }) => startSeconds);

test('whatever ids, moods and marks the server gives, the session can be kept, with a long wish too', async () => {
  const odd = [
    scene('a', 0, { mood: 7, origin: 'ai' }),
    scene('a', 5, { hookAt: { start: 3 } }),
    scene('b', 9),
  ];
  const session = sessionWith(sampleProject, await arrivalOf(odd, { lengths: ['15s', '30s'] }))!;
  expect(cleanSession(session)).toEqual(session);
  expect([session.candidates.length, session.lengths, session.instructions]).toEqual([
    6,
    ['15s', '30s'],
    ASK.instructions,
  ]);
});

test('only the range is sent, and a foreign talk gets Korean titles', async () => {
  const recommend = vi.fn((_: RecommendBody) => Promise.reject(new Error('gone')));
  const transcript = { ...sampleProject.transcript!, language: 'en' };
  const { text, start, end } = transcript.sentences[1]!;
  const ask = { ...ASK, range: { from: start, to: end } };
  expect(await askCandidates(recommend, { id: 'p', transcript }, ask, () => '')).toEqual({ ok: false });
  expect(recommend.mock.calls).toMatchObject([
    [{ transcript: { sentences: [{ text, start, end }] }, writeLanguage: 'ko' }],
  ]);
});

test('of two lengths the weaker keeps its best, and one that fails makes the answer partial', () => {
  const both = foldLengthRuns(
    ['15s', '60s'],
    [good(scenes(15, 0, { score: 90 })), good(scenes(5, 0, { score: 10 }))],
  );
  expect(both.ok && both.candidates.map(({ score }) => score)).toEqual([...Array(9).fill(90), 10, 10, 10]);
  const refused = { ok: false, reason: 'too-long' } as const;
  expect(foldLengthRuns(['15s', '60s'], [refused, good(scenes(1, 0))])).toMatchObject({
    length: '60s',
    partial: true,
    partialReason: 'too-long',
  });
});

test('an answer keeps what the user chose, adds nothing twice, and is for its own transcript only', async () => {
  const first = sessionWith(sampleProject, await arrivalOf(scenes(3, 0)))!;
  const view = { picked: ['c-1'], sort: 'time' as const, length: 'all' as const };
  const project = keeping({ ...first, clipIds: { 'c-0': 'clip' }, view, hook: { kind: 'move' } });

  const anew = sessionWith(project, await arrivalOf(scenes(15, 100)))!;
  expect(anew).toMatchObject({ clipIds: { 'c-0': 'clip' }, view, hook: { kind: 'move' } });
  expect(anew.candidates.slice(-2)).toEqual(first.candidates.slice(0, 2));

  const more = await arrivalOf(scenes(4, 0), { avoid: [] });
  const grown = sessionWith(project, more)!;
  expect(grown.candidates.map(({ startSeconds }) => startSeconds)).toEqual([0, 10, 20, 30]);
  expect(sessionWith(keeping(grown), more)).toEqual(grown);
  expect(sessionWith({ ...project, transcript: transcriptOf('다른 말') }, more)).toBeNull();
  expect(sessionWith(project, 'broken')).toBeNull();
});

test('every scene that was paid for can be seen again, whatever came after it and had no room', async () => {
  let session = sessionWith(sampleProject, await arrivalOf(scenes(6, 0), { lengths: ['15s', '30s'] }))!;
  const made = session.candidates.slice(0, 2).map(({ id }) => id);
  session = { ...session, clipIds: Object.fromEntries(made.map((id) => [id, `clip of ${id}`])) };
  const ask = async (from: number, more: Partial<RecommendAsk> = {}) => {
    session = sessionWith(keeping(session), await arrivalOf(scenes(12, from), more))!;
  };
  await ask(200);
  await ask(400);
  await ask(600, { avoid: [] });

  const seen = new Set<number>();
  for (let press = 0; press < 5; press += 1) {
    // It may have been stored and read meanwhile.
    session = withEarlier(cleanSession(JSON.parse(JSON.stringify(session)))!);
    expect(Object.keys(session.clipIds)).toEqual(made);
    for (const start of startsOf(session.candidates)) seen.add(start);
  }
  const all = [scenes(6, 0), ...[200, 400, 600].map((from) => scenes(12, from))].flatMap(startsOf);
  expect([...seen].sort((one, other) => one - other)).toEqual(all);
});

test('scenes that come late replace what the user sees only as long as he hasn’t touched it', async () => {
  const seen = sessionWith(sampleProject, await arrivalOf(scenes(2, 0)))!;
  const asked = shownKeyOf(keeping(seen));
  const kids = { ...(await arrivalOf(scenes(1, 90), { genre: 'kids' })), asked };
  const filled = sessionWith(keeping(seen), kids)!;
  expect([startsOf(filled.candidates), startsOf(filled.earlier?.[0]?.candidates)]).toEqual([[90], [0, 10]]);

  const touched = { ...seen, translate: 'both' as const };
  const waiting = sessionWith(keeping(touched), kids)!;
  expect([startsOf(waiting.candidates), startsOf(waiting.earlier?.[0]?.candidates)]).toEqual([[0, 10], [90]]);
  // Those of the same wish only add to what he sees, and no more than two lengths.
  const other = async (length: string, start: number, of: RecommendSession) =>
    sessionWith(keeping(of), { ...(await arrivalOf(scenes(1, start), { lengths: [length] })), asked })!;
  const two = await other('60s', 50, touched);
  expect([startsOf(two.candidates), isShown(two, { ...ASK, lengths: ['60s', '30s'] })]).toEqual([
    [0, 10, 50],
    true,
  ]);
  expect(startsOf((await other('15s', 70, two)).candidates)).toEqual([0, 10, 50]);
});

test('two lengths that come late are shown together, and no scene twice, even if one length comes again', async () => {
  const sorted = (list?: readonly RecommendCandidate[]) =>
    startsOf(list).toSorted((one, other) => one - other);
  async function arrival(...runs: [order: string, starts: number[]][]): Promise<Arrival> {
    const coming = runs.map(([order, starts]) => ({
      ...good(starts.map((start) => scene('c', start))),
      orders: [order],
    }));
    const lengths = ['30s', '60s'].slice(0, runs.length);
    const answer = await askCandidates(
      async () => coming.shift()!,
      sampleProject,
      { ...ASK, lengths },
      () => runs[0]![0],
    );
    if (!answer.ok) throw new Error('no answer');
    return answer.arrival;
  }
  const short = { ...(await arrival(['short', [0, 10]])), asked: shownKeyOf(sampleProject) };
  const long = { ...(await arrival(['long', [0.5, 20]])), asked: shownKeyOf(sampleProject) };
  let project = sampleProject;
  for (const late of [short, long, long]) project = keeping(sessionWith(project, late)!);
  expect(sorted(project.recommendations!.candidates)).toEqual([0, 10, 20]);
  expect(hasOrders(project, ['short', 'long'])).toBe(true);

  // The user has picked one, and gets the first length once more, together with another second one.
  const { candidates } = project.recommendations!;
  const view = { picked: [candidates[0]!.id], sort: 'score' as const, length: 'all' as const };
  project = keeping({ ...project.recommendations!, view });
  const again = sessionWith(project, await arrival(['short', [0, 10]], ['other', [30]]))!;
  expect(sorted(again.candidates)).toEqual([0, 10, 30]);
  expect(again.earlier?.map((set) => sorted(set.candidates))).toEqual([[20]]);
});

test('ranges to avoid join where they touch, then where they are nearest, and tell when no room is left', () => {
  const touching = avoidRangesOf(Array.from({ length: 30 }, (_, at) => scene('c', at * 2)));
  expect(touching).toEqual([{ startSeconds: 0, endSeconds: 60 }]);
  const thinned = avoidRangesOf([...scenes(15, 0), scene('c', 53)]);
  expect([thinned.length, thinned[5]]).toEqual([15, { startSeconds: 50, endSeconds: 55 }]);
  const facts = {
    supported: true,
    count: 3,
    range: { from: 0, to: 200 },
    ranges: touching,
    targetSeconds: 30,
  };
  expect([70, 90].map((durationSeconds) => moreButtonState({ ...facts, durationSeconds }).why)).toEqual([
    'noRoom',
    null,
  ]);
});

test('an interview has its spots behind questions, outside what is avoided', () => {
  const talk = (opening: string) =>
    Array.from({ length: 30 }, (_, at) => ({
      text: { 4: opening, 5: '사실 우연이었어요' }[at] ?? '네',
      start: at * 5,
      end: at * 5 + 5,
    }));
  expect(genreSpots(talk('어떻게 시작하셨나요'), 'interview', 30)).toEqual([
    { startSeconds: 20, endSeconds: 45 },
  ]);
  expect(
    genreSpots(talk('어떻게 시작하셨나요'), 'interview', 30, [{ startSeconds: 40, endSeconds: 50 }]),
  ).toEqual([]);
  expect(genreSpots(talk('처음 시작했어요'), 'interview', 30)).toEqual([]);
  expect(['so um is it true', 'tell me how much it was', 'it is true'].map(isQuestionLine)).toEqual([
    true,
    true,
    false,
  ]);
});
