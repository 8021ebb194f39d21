// The road from a transcript to the server's proposals in a project. It needs no screen: `askCandidates` calls, and
// `sessionWith` makes of what arrived the project's session, at once or whenever the project is opened again.
import type { RecommendAnswer, RecommendBody, RecommendRange } from '#ai/recommend/requests.ts';
import type { FailedAnswer } from '#shared/answer.ts';
import type {
  Project,
  RecommendCandidate,
  RecommendSession,
  Transcript,
} from '#shared/project/project-types.ts';
import {
  isCandidateSet,
  isRecommendSession,
  keepableCandidate,
  MAX_RECOMMEND_CANDIDATES,
  type RecommendGenre,
  transcriptKeyOf,
} from '#shared/project/recommendation.ts';
import { asRecord } from '#shared/record.ts';
import type { TimedLine } from '../../script/caption-lines.ts';
import type { SourceStretch } from '../../script/script-cuts.ts';
import { foldLengthRuns, freeId, mergeMoreCandidates } from './candidate-sets.ts';
import { genreSpots } from './genre-spots.ts';

/** A session keeps ids of a limited length, and ours grow behind the server's. */
const MAX_SERVER_ID_CHARS = 60;
/** So many new proposals get a place, however many old ones would stay. */
const MIN_NEW_CANDIDATES = 5;

export interface RecommendAsk {
  genre: RecommendGenre;
  /** One or two. Each is a call of its own. */
  lengths: readonly string[];
  instructions: string;
  range: SourceStretch;
  /** Every candidate has to hold what the instructions say; `focus` is where their words are. */
  wish?: { focus: RecommendRange[] };
  /** With it, the answer goes behind the candidates that are there. */
  avoid?: RecommendRange[];
}

/** A good answer, with all that is needed to keep it. It may wait on the disk. */
export interface Arrival {
  session: RecommendSession;
  more: boolean;
}

export const secondsOfLength = (length: string): number => Number.parseInt(length, 10);

export const sentencesIn = ({ sentences }: Transcript, { from, to }: SourceStretch): TimedLine[] =>
  sentences
    .filter(({ start, end }) => end > from && start < to)
    .map(({ text, start, end }) => ({ text, start, end }));

/** The part of a source that has a transcript. */
export function wholeRange({ source, transcript }: Project): SourceStretch {
  if (source?.sectionInFile && source.section) return { from: source.section.from, to: source.section.to };
  return { from: 0, to: source?.durationSeconds || Math.ceil(transcript?.sentences.at(-1)?.end ?? 1) };
}

function recommendRequestOf(
  projectId: string,
  transcript: Transcript,
  ask: RecommendAsk,
  length: string,
): RecommendBody {
  const { genre, instructions, range, wish, avoid } = ask;
  const sentences = sentencesIn(transcript, range);
  const language = transcript.language || 'ko';
  // The core leaves out lists that are empty.
  return {
    transcript: { sentences },
    genre,
    targetLength: length,
    instructions,
    language,
    bundles: true,
    guide: true,
    strictLength: true,
    punchyTitles: true,
    moreCandidates: true,
    fitRescue: true,
    genreFocus: true,
    genreShape: true,
    writeLanguage: language === 'ko' ? undefined : 'ko',
    genreSpots: wish ? undefined : genreSpots(sentences, genre, secondsOfLength(length), avoid),
    workSeconds: range.to - range.from,
    projectId,
    wishMust: wish !== undefined,
    focusRanges: wish?.focus,
    avoidRanges: avoid,
  };
}

/** Never fails. `recommend` is the bridge's, or another way to the same handler. */
export async function askCandidates(
  recommend: (body: RecommendBody) => Promise<RecommendAnswer>,
  { id, transcript }: Pick<Project, 'id' | 'transcript'>,
  ask: RecommendAsk,
  newId: () => string,
): Promise<{ ok: true; arrival: Arrival; partial: boolean; partialReason?: string } | FailedAnswer> {
  if (!transcript) return { ok: false };
  const keepable = (one: RecommendCandidate) => ({
    ...keepableCandidate(one),
    id: one.id.slice(0, MAX_SERVER_ID_CHARS),
  });
  const answers = await Promise.all(
    ask.lengths.map(async (length): Promise<RecommendAnswer> => {
      const answer = await recommend(recommendRequestOf(id, transcript, ask, length)).catch(
        () => ({ ok: false }) as const,
      );
      if (!answer.ok) return answer;
      const kept = { ok: true as const, candidates: answer.candidates.map(keepable) };
      return isCandidateSet(kept) ? kept : { ok: false };
    }),
  );
  const runs = foldLengthRuns(ask.lengths, answers);
  if (!runs.ok) return runs.result;
  const session: RecommendSession = {
    id: newId(),
    transcriptKey: transcriptKeyOf(transcript),
    candidates: runs.candidates,
    clipIds: {},
    genre: ask.genre,
    length: runs.length,
    ...(runs.lengths && { lengths: runs.lengths }),
    instructions: ask.instructions.trim(),
    range: ask.range,
    look: null,
  };
  const { partial, partialReason } = runs;
  return { ok: true, arrival: { session, more: ask.avoid !== undefined }, partial, partialReason };
}

/** The session that the project keeps, as long as it fits its transcript. */
export function storedSession({ recommendations, transcript }: Project): RecommendSession | null {
  const fits =
    transcript &&
    isRecommendSession(recommendations) &&
    recommendations.transcriptKey === transcriptKeyOf(transcript);
  return fits ? recommendations : null;
}

/** A session with other candidates, and without what it knew of those that are gone. */
export function withCandidates(
  session: RecommendSession,
  candidates: RecommendCandidate[],
): RecommendSession {
  const isThere = (id: string) => candidates.some((candidate) => candidate.id === id);
  const kept = (byId: Record<string, string> = {}) =>
    Object.fromEntries(Object.entries(byId).filter(([id]) => isThere(id)));
  const { view, bgm } = session;
  return {
    ...session,
    candidates,
    clipIds: kept(session.clipIds),
    ...(view && { view: { ...view, picked: view.picked.filter(isThere) } }),
    ...(bgm && { bgm: { ...bgm, picks: kept(bgm.picks) } }),
  };
}

/** The user has made a clip of it, or is about to. */
export const isNeeded = ({ clipIds, view }: RecommendSession, id: string): boolean =>
  Object.hasOwn(clipIds, id) || (view?.picked.includes(id) ?? false);

/**
 * The project's session once an answer has come. New proposals replace the old ones, but what the user chose stays: made and
 * picked scenes as far as there is room, and the choices for new clips. Null for what is no arrival, or another transcript's.
 */
export function sessionWith(project: Project, arrival: unknown): RecommendSession | null {
  const { session: given, more } = asRecord(arrival) ?? {};
  const fresh = storedSession({ ...project, recommendations: given as RecommendSession });
  const before = storedSession(project);
  if (!fresh || !before) return fresh;
  const needs = (id: string) => isNeeded(before, id);
  if (more === true)
    return withCandidates(before, mergeMoreCandidates(before.candidates, fresh.candidates, needs));
  const staying = before.candidates.filter(({ id }) => needs(id));
  const ids = new Set(before.candidates.map(({ id }) => id));
  const coming = fresh.candidates.map((one) => ({ ...one, id: freeId(one.id, ids) }));
  const room = Math.max(MAX_RECOMMEND_CANDIDATES - staying.length, MIN_NEW_CANDIDATES);
  const { lengths: _, ...choices } = before;
  return withCandidates(
    {
      ...choices,
      ...fresh,
      clipIds: before.clipIds,
      look: before.look,
      ...(before.view && { view: { ...before.view, length: 'all' } }),
    },
    [...coming.slice(0, room), ...staying].slice(0, MAX_RECOMMEND_CANDIDATES),
  );
}
