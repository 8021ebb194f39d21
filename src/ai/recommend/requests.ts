import type { RecommendAsk } from '#editing/proposals/asking/ask.ts';
import type { TimedLine } from '#editing/script/caption-lines.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { RecommendGenre } from '#shared/project/checks/recommendation.ts';
import type { CandidatePiece, RecommendCandidate } from '#shared/project/project-types.ts';

export type RecommendRange = Pick<CandidatePiece, 'startSeconds' | 'endSeconds'>;

export interface RecommendRequest {
  transcript: { sentences: TimedLine[] };
  genre: RecommendGenre;
  targetLength: string;
  /** What the user wants, in their own words. */
  instructions?: string;
  language: string;
  /** Also accepts clips that consist of several pieces. */
  bundles?: boolean;
  guide?: boolean;
  strictLength?: boolean;
  punchyTitles?: boolean;
  /** The language for titles and reasons. Absent when it is that of the transcript. */
  writeLanguage?: string;
  /** Requests more candidates, for a longer video. */
  moreCandidates?: boolean;
  /** The parts that were already proposed. When set, the request is for additional proposals. */
  avoidRanges?: RecommendRange[];
  /** Every candidate must match `instructions`. */
  wishMust?: boolean;
  focusRanges?: RecommendRange[];
  fitRescue?: boolean;
  genreFocus?: boolean;
  genreShape?: boolean;
  /** Parts of the video that look typical of its genre. */
  genreSpots?: RecommendRange[];
  /** Only in the church edition: the known facts about the sermon, and its place in the source. */
  sermon?: { title?: string; scripture?: string; content?: string };
  sermonRange?: RecommendRange;
}

/** The page's request. The additional fields aren't sent to the server. */
export interface RecommendBody extends RecommendRequest {
  projectId?: string;
  workSeconds?: number;
  /** The user's wish for this length. With it, scenes whose answer was lost come into the project by themselves. */
  ask?: RecommendAsk;
  /** What `shownKeyOf` returns while the user asks. */
  session?: string;
}

/**
 * The proposed clips. The reasons for a failure are no-server, signed-out, network, cancelled, too-long, empty, and those
 * of the consent check. Most failures have none. After "network", the same request gets the answer that was lost.
 */
export type RecommendAnswer = OkAnswer<{ candidates: RecommendCandidate[] }>;

export interface RecommendRequests {
  'qx:shorts:recommend': (payload: RecommendBody) => RecommendAnswer;
  'qx:shorts:recommend:cancel': (payload?: { projectId?: string; more?: boolean }) => void;
  'qx:shorts:recommend:more-supported': () => boolean;
  'qx:shorts:recommend:genres2-supported': () => boolean;
  'qx:shorts:recommend:instructions-limit': () => number;
}
