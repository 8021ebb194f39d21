// Proposes clips from the transcript alone when no server can be asked.
import type { SourceSeconds } from '#shared/clocks.ts';
import { roundTo } from '#shared/numbers.ts';
import {
  MAX_RECOMMEND_CANDIDATES,
  type RecommendGenre,
  transcriptKeyOf,
} from '#shared/project/checks/recommendation.ts';
import type {
  RecommendCandidate,
  RecommendSession,
  SourceSpan,
  Transcript,
} from '#shared/project/project-types.ts';
import { PROPOSALS } from '../ko-editing.ts';
import { spokenSentences } from '../script/whole-sentences.ts';
import { type Scene, scenesOf } from './text-scenes.ts';

const SESSION_ID = 'text-split';
const MAX_HOOK_CHARS = 60;

/**
 * The stretches of speech to which the cuts of a scene keep. Scenes that the application finds itself can begin and end
 * inside of a transcript's line, so they keep to words.
 */
export const spokenSpans = (
  { id }: RecommendCandidate,
  { words, sentences }: Transcript,
): readonly SourceSpan[] => (id.startsWith(SESSION_ID) ? words : sentences);

/** These scenes were found by the application itself and are not proposals of the AI. */
export const isTextSession = ({ id }: RecommendSession): boolean => id === SESSION_ID;

function candidateFrom({ title, lines }: Scene, limit: SourceSeconds): RecommendCandidate {
  const text = lines[0]!.text.trim();
  return {
    id: '',
    title,
    hook: text.length > MAX_HOOK_CHARS ? `${text.slice(0, MAX_HOOK_CHARS - 1)}…` : text,
    reason: PROPOSALS.splitReason,
    startSeconds: roundTo(Math.max(0, lines[0]!.start), 2),
    endSeconds: roundTo(Math.min(lines.at(-1)!.end, limit), 2),
    emphasisKeywords: [],
  };
}

/**
 * Returns null when nothing was said. For a long talk it returns the best scenes, up to the number
 * that a session holds.
 */
export function sampleSessionFromText(
  transcript: Transcript,
  durationSeconds: SourceSeconds,
  genre: RecommendGenre = 'review',
  videoName = '',
): RecommendSession | null {
  const bounded = Number.isFinite(durationSeconds) && durationSeconds > 0;
  const limit = bounded ? durationSeconds : Number.POSITIVE_INFINITY;
  const lines = transcript.sentences.filter(
    ({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end > start && start < limit,
  );
  const candidates = scenesOf(spokenSentences(lines, transcript.words), MAX_RECOMMEND_CANDIDATES, videoName)
    .map((scene) => candidateFrom(scene, limit))
    .filter(({ startSeconds, endSeconds }) => endSeconds > startSeconds)
    .map((candidate, place) => ({ ...candidate, id: `${SESSION_ID}-${place + 1}` }));
  const last = candidates.at(-1);
  if (!last) return null;
  return {
    id: SESSION_ID,
    transcriptKey: transcriptKeyOf(transcript),
    candidates,
    clipIds: {},
    genre,
    length: '15s',
    instructions: '',
    range: { from: 0, to: bounded ? limit : Math.ceil(last.endSeconds) },
    look: null,
  };
}
