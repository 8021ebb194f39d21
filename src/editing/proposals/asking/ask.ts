// Turns a transcript into the server's proposals for a project. It needs no screen: `askCandidates` calls the server,
// and `sessionWith` turns the answer into the project's session, at once or when the project is next opened.
import type { RecommendAnswer, RecommendBody, RecommendRange } from '#ai/recommend/requests.ts';
import { type FailedAnswer, ordersOf } from '#shared/answer.ts';
import {
  cleanSession,
  isSessionOf,
  type RecommendGenre,
  transcriptKeyOf,
} from '#shared/project/checks/recommendation.ts';
import type { Project, RecommendSession, Transcript } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import type { TimedLine } from '../../script/caption-lines.ts';
import type { SourceStretch } from '../../script/script-cuts.ts';
import { isTextSession } from '../text-session.ts';
import { foldLengthRuns } from './candidate-sets.ts';
import { genreSpots } from './genre-spots.ts';
import { withFresh, withLate, withMore } from './session-scenes.ts';

export interface RecommendAsk {
  genre: RecommendGenre;
  /** One or two lengths. Each needs its own call. */
  lengths: readonly string[];
  instructions: string;
  range: SourceStretch;
  /** Every candidate must contain what the instructions describe. `focus` lists the ranges with matching words. */
  wish?: { focus: RecommendRange[] };
  /** When given, the new proposals are added behind the existing ones and must avoid these ranges. */
  avoid?: RecommendRange[];
}

/** A successful answer with everything needed to store it. It may wait on the disk until the project is opened. */
export interface Arrival {
  session: RecommendSession;
  more: boolean;
  /**
   * What `shownKeyOf` returned when the user asked. Only given when the scenes come without another press: whoever has gone
   * on with others since then keeps those, and finds these behind them.
   */
  asked?: string;
}

export const secondsOfLength = (length: string): number => Number.parseInt(length, 10);

export const sentencesIn = ({ sentences }: Transcript, { from, to }: SourceStretch): TimedLine[] =>
  sentences
    .filter(({ start, end }) => end > from && start < to)
    .map(({ text, start, end }) => ({ text, start, end }));

/** Returns the part of a source that has a transcript. */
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
  // The core drops empty lists from the request.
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

/** Never throws. `recommend` is the bridge's function or another way to the same handler. */
export async function askCandidates(
  recommend: (body: RecommendBody) => Promise<RecommendAnswer>,
  { id, transcript }: Pick<Project, 'id' | 'transcript'>,
  ask: RecommendAsk,
  newId: () => string,
): Promise<{ ok: true; arrival: Arrival; partial: boolean; partialReason?: string } | FailedAnswer> {
  if (!transcript) return { ok: false };
  const answers = await Promise.all(
    ask.lengths.map((length) =>
      recommend(recommendRequestOf(id, transcript, ask, length)).catch(() => ({ ok: false }) as const),
    ),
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
    orders: answers.flatMap(ordersOf),
  };
  const { partial, partialReason } = runs;
  return {
    ok: true,
    arrival: { session, more: ask.avoid !== undefined },
    partial,
    partialReason,
  };
}

/** Returns the session stored in the project, if it still belongs to the current transcript. */
export function storedSession({ recommendations, transcript }: Project): RecommendSession | null {
  return isSessionOf(recommendations, transcript) ? recommendations! : null;
}

/** Changes with whatever the user does to the proposed scenes. */
export const shownKeyOf = (project: Project): string => fnv1aKey(JSON.stringify(storedSession(project)));

/** Whether the project has got everything from these orders. The user may have removed some of it since. */
export function hasOrders(project: Project, orders: readonly string[] = []): boolean {
  const known = ordersOf(storedSession(project));
  return orders.length > 0 && orders.every((order) => known.includes(order));
}

/**
 * Returns the project's session after an answer arrived. New proposals replace old ones, but for those that the user made
 * or picked. Returns null when the data is no valid answer or belongs to another transcript.
 */
export function sessionWith(project: Project, arrival: unknown): RecommendSession | null {
  const { session: given, more, asked } = asRecord(arrival) ?? {};
  const fresh = storedSession({ ...project, recommendations: cleanSession(given) ?? undefined });
  const before = storedSession(project);
  if (!fresh || !before) return fresh;
  if (hasOrders(project, fresh.orders)) return before;
  const isLate = asked !== undefined && asked !== shownKeyOf(project) && !isTextSession(before);
  const next = isLate
    ? withLate(before, fresh)
    : more === true
      ? withMore(before, fresh.candidates)
      : withFresh(before, fresh);
  return { ...next, orders: [...new Set([...(before.orders ?? []), ...(fresh.orders ?? [])])] };
}
