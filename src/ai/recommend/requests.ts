import type { TimedLine } from '#editing/script/caption-lines.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { CandidatePiece, RecommendCandidate } from '#shared/project/project-types.ts';
import type { RecommendGenre } from '#shared/project/recommendation.ts';

export type RecommendRange = Pick<CandidatePiece, 'startSeconds' | 'endSeconds'>;

export interface RecommendRequest {
  transcript: { sentences: TimedLine[] };
  genre: RecommendGenre;
  targetLength: string;
  /** What the user wishes for, in free words. */
  instructions?: string;
  language: string;
  /** Clips of several pieces may come, too. */
  bundles?: boolean;
  guide?: boolean;
  strictLength?: boolean;
  punchyTitles?: boolean;
  /** Of titles and reasons, where it isn't the transcript's. */
  writeLanguage?: string;
  /** A longer video gets more candidates. */
  moreCandidates?: boolean;
  /** What was proposed already. With it, the request is one for more. */
  avoidRanges?: RecommendRange[];
  /** Every candidate has to hold what `instructions` asks for. */
  wishMust?: boolean;
  focusRanges?: RecommendRange[];
  fitRescue?: boolean;
  genreFocus?: boolean;
  genreShape?: boolean;
  /** Places that look typical of the genre. */
  genreSpots?: RecommendRange[];
  /** Only in the church edition: what is known of the sermon, and where it lies in the source. */
  sermon?: { title?: string; scripture?: string; content?: string };
  sermonRange?: RecommendRange;
}

/** What the page adds stays in the core. */
export interface RecommendBody extends RecommendRequest {
  projectId?: string;
  workSeconds?: number;
}

/** Reasons: no-server, signed-out, cancelled, too-long, empty, and the consent gate's. Most failures have none. */
export type RecommendAnswer = OkAnswer<{ candidates: RecommendCandidate[] }>;

export interface RecommendRequests {
  'qx:shorts:recommend': (payload: RecommendBody) => RecommendAnswer;
  'qx:shorts:recommend:cancel': (payload?: { projectId?: string; more?: boolean }) => void;
  'qx:shorts:recommend:more-supported': () => boolean;
  'qx:shorts:recommend:genres2-supported': () => boolean;
  'qx:shorts:recommend:instructions-limit': () => number;
}
