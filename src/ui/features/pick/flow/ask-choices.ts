import { type RecommendAsk, sentencesIn, storedSession, wholeRange } from '#editing/proposals/asking/ask.ts';
import { isTextSession } from '#editing/proposals/text-session.ts';
import { isChurch } from '#shared/edition.ts';
import { listOf, oneOf } from '#shared/project/checks/fields.ts';
import {
  LEGACY_RECOMMEND_INSTRUCTIONS,
  MAX_RECOMMEND_LENGTHS,
  MAX_RECOMMEND_SENTENCES,
  offeredLengths,
  RECOMMEND_GENRES,
  type RecommendGenre,
} from '#shared/project/checks/recommendation.ts';
import type { Project, RecommendSession } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { clockText } from '#shared/time-text.ts';
import { readChoices, rememberChoices } from '#ui/editor/films/remembered-choices.ts';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { ASK } from '../ko-pick.ts';

const LAST_KEY = 'qx.recommend.last';
const USUAL_GENRE: RecommendGenre = 'talk';
/** The genres that every server supports. */
const FIRST_GENRES = RECOMMEND_GENRES.slice(0, RECOMMEND_GENRES.indexOf('church'));

export interface Offers {
  more: boolean;
  genres: readonly RecommendGenre[];
  instructionsLimit: number;
}

const PLAIN_OFFERS: Offers = {
  more: false,
  genres: FIRST_GENRES,
  instructionsLimit: LEGACY_RECOMMEND_INSTRUCTIONS,
};

async function readOffers(): Promise<Offers> {
  const { shorts } = qxDesktop!;
  const [more, allGenres, instructionsLimit] = await Promise.all([
    shorts.recommendMoreSupported(),
    shorts.recommendGenres2Supported(),
    shorts.recommendInstructionsLimit(),
  ]);
  return { more, genres: allGenres ? RECOMMEND_GENRES : FIRST_GENRES, instructionsLimit };
}

export const useOffers = (): Offers => useAnswer(readOffers)[0] ?? PLAIN_OFFERS;

/** Checks a stored genre, because the current server may not support it. */
export async function offeredGenre(genre: RecommendGenre): Promise<RecommendGenre> {
  if (FIRST_GENRES.includes(genre)) return genre;
  return (await qxDesktop!.shorts.recommendGenres2Supported().catch(() => false)) ? genre : USUAL_GENRE;
}

/** Uses the choices of the current proposals if they came from the server, otherwise those for the last video. */
export function askOf(project: Project, session: RecommendSession | null): RecommendAsk {
  const own = session && !isTextSession(session) ? session : null;
  const last = own
    ? { genre: own.genre, lengths: own.lengths ?? [own.length] }
    : asRecord(readKept(LAST_KEY));
  const lengths = listOf(oneOf(offeredLengths()), MAX_RECOMMEND_LENGTHS)(last?.lengths) ?? [];
  return {
    genre: isChurch() ? 'church' : (oneOf(RECOMMEND_GENRES)(last?.genre) ?? USUAL_GENRE),
    lengths: lengths.length > 0 ? lengths : [isChurch() ? '60s' : '30s'],
    instructions: own?.instructions ?? '',
    range: own?.range ?? wholeRange(project),
  };
}

/** When a talk has too many sentences, says from where on the server ignores it. */
export function cutOffNote({ transcript }: Project, { range }: RecommendAsk): string | null {
  const unsent = transcript && sentencesIn(transcript, range)[MAX_RECOMMEND_SENTENCES];
  return unsent ? ASK.cutOff(clockText(unsent.start)) : null;
}

const ASKED_KEY = 'asked-scenes';
/** The scenes that a request was made beside. Those that it brings have another id. */
const besides = (project: Project) => {
  const session = storedSession(project);
  return session && !isTextSession(session) ? session.id : null;
};

/**
 * What the form shows first. After a restart that is what was asked for last, until its scenes have come: they are paid
 * for, and another wish would be paid for as well.
 */
export function firstAsk(project: Project, session: RecommendSession | null): RecommendAsk {
  const asked = readAnswers<{ ask: RecommendAsk; besides: string | null }>(ASKED_KEY)[project.id];
  return asked?.besides === besides(project) ? asked.ask : askOf(project, session);
}

export function rememberAsk(project: Project, ask: RecommendAsk): void {
  const { genre, lengths, instructions } = ask;
  keepAnswer(ASKED_KEY, project.id, { ask, besides: besides(project) });
  writeKept(LAST_KEY, { genre, lengths });
  rememberChoices({ howto: 'ai', lastAskNote: [instructions, ...(readChoices().lastAskNote ?? [])] });
}
