// Checks proposals of clips. The core checks the server's answer, and the page checks what it reads from a project or a
// sample.

import { isChurch } from '../../edition.ts';
import { asRecord, isText } from '../../record.ts';
import { fnv1aKey } from '../../text-key.ts';
import {
  type CandidatePiece,
  type CandidateView,
  type ClipPick,
  type CoverBand,
  HOOK_KINDS,
  type RecommendCandidate,
  type RecommendSession,
  roundSeconds,
  type SceneSet,
  type SourceSpan,
  type Transcript,
} from '../project-types.ts';
import { CHURCH_LENGTH_KEYS, churchPiecesLimit } from './church-extra.ts';
import {
  anyNumber,
  between,
  type Clean,
  type FieldTable,
  flag,
  listOf,
  notEmpty,
  oneOf,
  passing,
  recordOf,
  text,
} from './fields.ts';

export const RECOMMEND_GENRES = [
  'vlog',
  'interview',
  'lecture',
  'review',
  'news',
  'sports',
  'cooking',
  'travel',
  'beauty',
  'fitness',
  'game',
  'music',
  'comedy',
  'pet',
  'kids',
  'finance',
  'tech',
  'talk',
  // This kind is offered only when the server supports it.
  'church',
  'podcast',
  'webinar',
  'variety',
  'current',
] as const;
export const RECOMMEND_LENGTH_KEYS = ['15s', '30s', '45s', '60s', '90s', '180s'] as const;
/** The clip lengths that this edition offers. */
export const offeredLengths = (): readonly string[] =>
  isChurch() ? CHURCH_LENGTH_KEYS : RECOMMEND_LENGTH_KEYS;
export const MAX_RECOMMEND_CANDIDATES = 15;
/** A request is for one or two lengths. */
export const MAX_RECOMMEND_LENGTHS = 2;
const MAX_RECOMMEND_SCORE = 100;
const MIN_BUNDLE_PIECES = 2;
const MAX_BUNDLE_PIECES = 5;
const MAX_PIECE_NOTE = 120;
export const MAX_SESSION_INSTRUCTIONS = 500;
/** The longest instructions, in characters, for a server that doesn't announce a larger limit. */
export const LEGACY_RECOMMEND_INSTRUCTIONS = 300;
export const MAX_RECOMMEND_SENTENCES = 4000;
/** The most ranges in each list of a request. */
export const MAX_AVOID_RANGES = 15;
export const GENRE_SPOTS_MAX = 6;
const MAX_MOOD_CHARS = 40;

export type RecommendGenre = (typeof RECOMMEND_GENRES)[number];

/** Accepts a list only when every item is valid, and returns it unchanged. */
function every<Item>(item: Clean<Item>, min = 0, max = Number.POSITIVE_INFINITY): Clean<Item[]> {
  return (value) =>
    Array.isArray(value) &&
    value.length >= min &&
    value.length <= max &&
    value.every((one) => item(one) !== null)
      ? value
      : null;
}

/** Makes a check for records whose named fields are all valid. Only the `required` fields must be present. */
function check<Record_ extends object>(fields: Partial<FieldTable<Record_>>, required: (keyof Record_)[]) {
  const clean = recordOf(fields as FieldTable<Record_>, { required, strict: 'all' });
  return (value: unknown): value is Record_ => clean(value) !== null;
}

const time = between(0, Number.MAX_VALUE);
const isRange = check<CandidatePiece>(
  { startSeconds: time, endSeconds: anyNumber, note: text(0, MAX_PIECE_NOTE) },
  ['startSeconds', 'endSeconds'],
);
const runsForward = ({ startSeconds, endSeconds }: CandidatePiece) => endSeconds > startSeconds;

/** Whether the value is a list of pieces for one clip. Their order is free, but they may not overlap. */
export function isPieceList(value: unknown, max = MAX_BUNDLE_PIECES): value is CandidatePiece[] {
  if (!every(passing(isRange), MIN_BUNDLE_PIECES, max)(value)) return false;
  const pieces = (value as CandidatePiece[]).toSorted((one, other) => one.startSeconds - other.startSeconds);
  return pieces.every(
    (piece, place) => runsForward(piece) && piece.startSeconds >= (pieces[place - 1]?.endSeconds ?? 0),
  );
}

/** Whether the pieces are valid for this candidate, which decides how many it may have. */
export const arePiecesOf = (candidate: RecommendCandidate, pieces: unknown): pieces is CandidatePiece[] =>
  isPieceList(pieces, churchPiecesLimit(candidate));

const isHookSpan = check<SourceSpan>({ start: time, end: anyNumber }, ['start', 'end']);
const hookSpan = passing((value): value is SourceSpan => isHookSpan(value) && value.end > value.start);
const mood = text(0, MAX_MOOD_CHARS);
const CANDIDATE: Partial<FieldTable<RecommendCandidate>> = {
  id: text(1),
  title: text(),
  hook: text(),
  reason: text(),
  startSeconds: time,
  endSeconds: anyNumber,
  emphasisKeywords: listOf(recordOf({ text: text(), color: text() }, { required: ['text', 'color'] })),
  score: between(0, MAX_RECOMMEND_SCORE),
  mood,
  hookAt: hookSpan,
};
const showsScene = (candidate: RecommendCandidate) =>
  runsForward(candidate) && (candidate.pieces === undefined || arePiecesOf(candidate, candidate.pieces));

const share = between(0, 1);
export const isCoverBand = check<CoverBand>(
  { x: share, y: share, w: between(0.01, 1), h: between(0.01, 1) },
  ['x', 'y', 'w', 'h'],
);
const isCover = (value: unknown): value is RecommendSession['cover'] & object => {
  const { auto, band } = asRecord(value) ?? {};
  return flag(auto) !== null && (band === null || isCoverBand(band));
};

// ── Stored sessions ─────────────────────────────────────────────────────────────────────────────────────

const unchecked: Clean<unknown> = (value) => value;
const candidateFields = recordOf<RecommendCandidate>(
  {
    ...CANDIDATE,
    origin: oneOf(['search'] as const),
    pieces: unchecked,
    originalPieces: unchecked,
    // What these hold is checked where it is used.
    imageQueries: unchecked,
    guide: unchecked,
    church: unchecked,
  } as FieldTable<RecommendCandidate>,
  { required: ['id', 'startSeconds', 'endSeconds'] },
);
const NO_TEXTS: Partial<RecommendCandidate> = { title: '', hook: '', reason: '', emphasisKeywords: [] };
const storedCandidate: Clean<RecommendCandidate> = (value) => {
  const kept = candidateFields(value);
  if (!kept || !showsScene(kept)) return null;
  const { originalPieces, ...candidate } = { ...NO_TEXTS, ...kept };
  return arePiecesOf(kept, originalPieces) ? { ...candidate, originalPieces } : candidate;
};

/**
 * The scenes of the server's answer. They are paid for, so one that can't be shown doesn't spoil the others, and an
 * invalid field loses only itself. The fields that only the page may set are left out.
 */
export const answeredCandidates = (answer: unknown): RecommendCandidate[] =>
  (listOf(storedCandidate, MAX_RECOMMEND_CANDIDATES)(asRecord(answer)?.candidates) ?? []).map(
    ({ origin: _, originalPieces: __, ...candidate }) => candidate,
  );

const idsById: Clean<Record<string, string>> = (value) => {
  const ids = asRecord(value);
  return ids && Object.fromEntries(Object.entries(ids).filter((id): id is [string, string] => isText(id[1])));
};
const SCENE_SET: FieldTable<SceneSet> = {
  candidates: notEmpty(listOf(storedCandidate)),
  genre: text(),
  length: text(),
  lengths: notEmpty(listOf(text())),
  instructions: text(),
  range: (value) => {
    const range = recordOf({ from: time, to: anyNumber }, { required: ['from', 'to'] })(value);
    return range && range.to > range.from ? range : null;
  },
};
const sessionFields = recordOf<RecommendSession>(
  {
    ...SCENE_SET,
    id: text(1),
    transcriptKey: text(),
    clipIds: idsById,
    view: recordOf<CandidateView>(
      {
        picked: listOf(text()),
        sort: oneOf(['score', 'time', 'length'] as const),
        length: oneOf(['all', 'short', 'mid', 'long'] as const),
      },
      { required: ['picked', 'sort', 'length'] },
    ),
    bgm: recordOf({ auto: flag, picks: idsById }),
    hook: recordOf({ kind: oneOf(HOOK_KINDS) }, { required: ['kind'] }),
    cover: passing(isCover),
    translate: oneOf(['keep', 'both', 'only'] as const),
    translateTo: text(2, 16),
    talk: flag,
    look: text(),
    earlier: listOf(recordOf(SCENE_SET, { required: ['candidates'] })),
    orders: listOf(text(1)),
  },
  { required: ['id', 'transcriptKey', 'candidates'] },
);

/** Proposed scenes are paid for. So each that can be shown is kept, however many there are, and whatever else is damaged. */
export const cleanSession: Clean<RecommendSession> = (value) => {
  const session = sessionFields(value);
  const ids = new Set<string>();
  const isFirst = ({ id }: RecommendCandidate) => !ids.has(id) && ids.add(id);
  if (!session) return null;
  return { ...session, candidates: session.candidates.filter(isFirst), clipIds: session.clipIds ?? {} };
};

/** The source ranges of a candidate, in the order in which it shows them. */
export function candidateRanges({ pieces, startSeconds, endSeconds }: RecommendCandidate): SourceSpan[] {
  return (pieces ?? [{ startSeconds, endSeconds }])
    .filter((piece) => isRange(piece) && runsForward(piece))
    .map((piece) => ({ start: piece.startSeconds, end: piece.endSeconds }));
}

/**
 * A key that ties proposals to the transcript they were made from. It depends only on the language and on the words at
 * which sentences end, so corrected words and measured times don't change it.
 */
export function transcriptKeyOf({ language, sentences }: Transcript): string {
  return fnv1aKey(`${language}:${sentences.map((sentence) => sentence.wordEnd).join()}`);
}

/** Whether the proposals were made from this transcript. */
export const isSessionOf = (session: RecommendSession | undefined, transcript: Transcript | undefined) =>
  transcript !== undefined && session?.transcriptKey === transcriptKeyOf(transcript);

// ── Searches for pictures ───────────────────────────────────────────────────────────────────────────────

const MAX_QUERIES_READ = 20;
const MAX_QUERIES = 8;
const MAX_QUERY_CHARS = 40;
const MAX_QUERY_WORDS = 5;
/** Words that don't name anything a picture could show. */
const BLOCKED_QUERY_WORDS = new Set(
  'a an the of in on and image picture photo video clip scene background thing things stuff something'.split(
    ' ',
  ),
);

/** Search terms in English for a picture library; null when none remains. */
export function cleanImageQueries(
  value: unknown,
  limit = Number.POSITIVE_INFINITY,
): ClipPick['imageQueries'] | null {
  if (!Array.isArray(value)) return null;
  const queries = new Map<string, { q: string; at?: number }>();
  for (const item of value.slice(0, MAX_QUERIES_READ)) {
    const { q: given, at } = typeof item === 'string' ? { q: item } : (asRecord(item) ?? {});
    if (typeof given !== 'string') continue;
    const q = given.replace(/\s+/g, ' ').trim().toLowerCase();
    const words = q.split(' ');
    if (q.length > MAX_QUERY_CHARS || !/^[a-z][a-z' -]*[a-z]$/.test(q) || queries.has(q)) continue;
    if (words.length > MAX_QUERY_WORDS || words.every((word) => BLOCKED_QUERY_WORDS.has(word))) continue;
    const moment = between(0, limit)(at);
    queries.set(q, { q, ...(moment !== null && { at: roundSeconds(moment) }) });
    if (queries.size === MAX_QUERIES) break;
  }
  return queries.size > 0 ? [...queries.values()] : null;
}
