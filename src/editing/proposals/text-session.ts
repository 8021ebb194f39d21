// Proposes clips from the transcript alone when no server can be asked. Each scene is a row of whole sentences, long
// enough for one thought, and the divisions fall where the next scene begins best.
import type { SourceSeconds } from '#shared/clocks.ts';
import { lettersOf } from '#shared/letters.ts';
import { roundTo } from '#shared/numbers.ts';
import {
  MAX_RECOMMEND_CANDIDATES,
  type RecommendGenre,
  transcriptKeyOf,
} from '#shared/project/checks/recommendation.ts';
import type { RecommendCandidate, RecommendSession, Transcript } from '#shared/project/project-types.ts';
import { PROPOSALS } from '../ko-editing.ts';
import type { TimedLine } from '../script/caption-lines.ts';
import { clausesWithin, tidy } from '../script/speech.ts';
import { GOES_ON, OPENERS, OPENS_TOPIC } from '../script/speech-words.ts';
import { wholeSentences } from '../script/whole-sentences.ts';
import { hookLineScore, isAlike } from './hook-lines.ts';

const SESSION_ID = 'text-split';
const SHORT_SCENE_SECONDS = 22;
const LONG_SCENE_SECONDS = 55;
/** After a silence this long, the speaker has moved on to another subject. */
const NEW_THOUGHT_SECONDS = 1;
const MAX_HOOK_CHARS = 60;
const MAX_TITLE_CHARS = 30;
/** A title is cut behind a clause only when this many characters remain. */
const SHORTEST_CUT = 10;

/** These scenes were found by the application itself and are not proposals of the AI. */
export const isTextSession = ({ id }: RecommendSession): boolean => id === SESSION_ID;

/** Rates how well a clip would begin with a sentence. */
function openingScore({ text, start }: TimedLine, before?: TimedLine): number {
  const hook = hookLineScore(text)?.score ?? 0;
  const pause = before && start - before.end >= NEW_THOUGHT_SECONDS ? 2 : 0;
  return hook + pause + (OPENS_TOPIC.test(text) ? 5 : 0) - (GOES_ON.test(text) ? 6 : 0);
}

/** Short scenes lose points, and each scene costs a little, which keeps their number low. */
function lengthScore(seconds: number): number {
  return seconds < SHORT_SCENE_SECONDS ? (seconds - SHORT_SCENE_SECONDS) / 2 - 2 : -2;
}

/**
 * Divides the talk so that its scenes together have the best openings. It works from the end, so that the best division
 * of the rest is already known for each place where a scene may stop.
 */
function scenesOf(sentences: readonly TimedLine[]): TimedLine[][] {
  const worth = new Float64Array(sentences.length + 1);
  const ends = new Int32Array(sentences.length);
  for (let first = sentences.length - 1; first >= 0; first--) {
    const opening = openingScore(sentences[first]!, sentences[first - 1]);
    worth[first] = Number.NEGATIVE_INFINITY;
    for (let end = first + 1; end <= sentences.length; end++) {
      const seconds = sentences[end - 1]!.end - sentences[first]!.start;
      // A single sentence that exceeds the limit still becomes a scene.
      if (seconds > LONG_SCENE_SECONDS && end > first + 1) break;
      const total = opening + lengthScore(seconds) + worth[end]!;
      if (total <= worth[first]!) continue;
      worth[first] = total;
      ends[first] = end;
    }
  }
  const scenes: TimedLine[][] = [];
  for (let first = 0; first < sentences.length; first = ends[first]!) {
    scenes.push(sentences.slice(first, ends[first]));
  }
  return scenes;
}

/** Shortens a sentence to a headline: without introductory words, and short enough to read at a glance. */
function titleOf(sentence: string): string {
  const words = tidy(sentence).split(' ');
  const first = words.findIndex(
    (word) => !/^우?와[,!]*$/.test(word) && !OPENERS.has(word.replace(/[^\p{L}]/gu, '')),
  );
  const title = words
    .slice(Math.max(0, first))
    .join(' ')
    .replace(/[.,…。、]+$/, '');
  if (title.length <= MAX_TITLE_CHARS) return title;
  const room = title.slice(0, MAX_TITLE_CHARS);
  const clauses = clausesWithin(title, MAX_TITLE_CHARS);
  const end =
    clauses.length >= SHORTEST_CUT ? clauses.length : Math.max(room.lastIndexOf(' '), MAX_TITLE_CHARS / 2);
  return `${room.slice(0, end).replace(/[\s,.…]+$/, '')}…`;
}

/** Words that make a sentence depend on the one beside it. */
const LEANS = new RegExp(
  String.raw`${GOES_ON.source}|(?:^|\s)(?:[그이저](?:런|렇게|게|걸|건)|[그이저]|[여거저]기|[저나]도)(?=[\s,])|` +
    `(?:,|[는은인]데요?|거든요|[고서]요|니까요?|면요)[.…]?$`,
  'i',
);
const SHORTEST_TITLE = 6;

/** Rates how well a sentence works as a clip's title. */
function titleScore(title: string): number {
  const hook = hookLineScore(title)?.score ?? 0;
  const isShort = lettersOf(title).length < SHORTEST_TITLE;
  return hook - (LEANS.test(title) || isShort ? 6 : 0) - (title.endsWith('…') ? 3 : 0);
}

/**
 * The first sentence already shows as a caption while the title stands above it, so the title uses a later sentence.
 */
function sceneTitle([first, ...others]: readonly TimedLine[]): string {
  const opening = titleOf(first!.text);
  const titles = others.map(({ text }) => titleOf(text)).filter((title) => !isAlike(title, opening));
  const scores = titles.map(titleScore);
  return titles[scores.indexOf(Math.max(...scores))] ?? opening;
}

const sceneScore = (scene: readonly TimedLine[]) =>
  openingScore(scene[0]!) + lengthScore(scene.at(-1)!.end - scene[0]!.start);

function candidateFrom(sentences: readonly TimedLine[], limit: SourceSeconds): RecommendCandidate {
  const text = sentences[0]!.text.trim();
  return {
    id: '',
    title: sceneTitle(sentences),
    hook: text.length > MAX_HOOK_CHARS ? `${text.slice(0, MAX_HOOK_CHARS - 1)}…` : text,
    reason: PROPOSALS.splitReason,
    startSeconds: roundTo(Math.max(0, sentences[0]!.start), 2),
    endSeconds: roundTo(Math.min(sentences.at(-1)!.end, limit), 2),
    emphasisKeywords: [],
  };
}

/**
 * Returns null when nothing was said. For a long talk it returns the scenes with the best openings, up to the number
 * that a session holds.
 */
export function sampleSessionFromText(
  transcript: Transcript,
  durationSeconds: SourceSeconds,
  genre: RecommendGenre = 'review',
): RecommendSession | null {
  const bounded = Number.isFinite(durationSeconds) && durationSeconds > 0;
  const limit = bounded ? durationSeconds : Number.POSITIVE_INFINITY;
  const lines = transcript.sentences.filter(
    ({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end > start && start < limit,
  );
  const sentences = wholeSentences(lines);
  const scenes = scenesOf(sentences)
    .map((scene) => ({ score: sceneScore(scene), candidate: candidateFrom(scene, limit) }))
    .filter(({ candidate }) => candidate.endSeconds > candidate.startSeconds);
  const best = scenes.toSorted((one, other) => other.score - one.score).slice(0, MAX_RECOMMEND_CANDIDATES);
  const candidates = scenes
    .filter((scene) => best.includes(scene))
    .map(({ candidate }, place) => ({ ...candidate, id: `${SESSION_ID}-${place + 1}` }));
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
