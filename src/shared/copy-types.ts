// What the server can be asked to write. The core rebuilds every request from these rules; the page reads the result.
import { asRecord } from './record.ts';
import { isUuid } from './uuid.ts';

const COPY_KINDS = ['titles', 'upload', 'texts', 'hook', 'bgm', 'thumbnails', 'help', 'comments'] as const;
export const COMMENT_TONES = [
  'empathy',
  'funny',
  'surprise',
  'question',
  'praise',
  'rebut',
  'info',
  'pun',
  'cheer',
  'short',
] as const;
export const TITLE_CONCEPTS = [
  'question',
  'shock',
  'describe',
  'story',
  'compare',
  'empathy',
  'number',
  'extreme',
  'howto',
  'reason',
] as const;
export const TEXT_TONES = ['auto', 'hook', 'friendly', 'variety', 'info', 'cinematic'] as const;
export const TEXT_FREQUENCIES = ['few', 'some', 'many'] as const;
const COPY_PLATFORMS = ['youtube', 'instagram', 'tiktok'] as const;

export const MAX_COPY_TEXT = 6000;
export const MAX_COPY_TITLE = 200;
export const MAX_COPY_INSTRUCTION = 300;
export const MAX_COPY_LINES = 400;
export const MAX_COPY_LINE_CHARS = 500;
export const MAX_COPY_TRACKS = 60;
export const COPY_TRACK_CHARS = { id: 80, label: 120, trait: 40 };
const MAX_HELP_QUESTION = 500;
const MAX_HELP_HISTORY = 6;
const MAX_HELP_ANSWER = 1200;

export type TitleConcept = (typeof TITLE_CONCEPTS)[number];
export type TextTone = (typeof TEXT_TONES)[number];
export type TextFrequency = (typeof TEXT_FREQUENCIES)[number];

export interface CopyLine {
  /** In seconds. */
  at: number;
  text: string;
}

export interface CopyRequest {
  kind: (typeof COPY_KINDS)[number];
  /** What the clip says; for `help`, the question. */
  text: string;
  language: string;
  title?: string;
  /** The user's added wish. */
  instruction?: string;
  platforms?: (typeof COPY_PLATFORMS)[number][];
  tone?: TextTone;
  frequency?: TextFrequency;
  lines?: CopyLine[];
  tracks?: { id: string; label: string; genre?: string; mood?: string; bpm?: number }[];
  history?: { role: 'user' | 'helper'; text: string }[];
  commentTone?: (typeof COMMENT_TONES)[number];
  /** An upload text that is asked for before anybody wants it. */
  prefill?: true;
  /** Names one press, so that the server takes its repeats as one request. */
  requestId?: string;
  titleConcept?: TitleConcept;
}

type Rule = (value: unknown) => boolean;

const textUpTo =
  (max: number): Rule =>
  (value) =>
    typeof value === 'string' && value.length <= max;
const oneOf =
  (values: readonly unknown[]): Rule =>
  (value) =>
    values.includes(value);
const listOf =
  (max: number, rule: Rule): Rule =>
  (value) =>
    Array.isArray(value) && value.length <= max && value.every(rule);
const recordOf =
  (rules: Record<string, Rule>): Rule =>
  (value) =>
    Object.entries(rules).every(([name, rule]) => rule(asRecord(value)?.[name]));

const isRequired = recordOf({
  kind: oneOf(COPY_KINDS),
  text: textUpTo(MAX_COPY_TEXT),
  language: (value) => value !== '' && textUpTo(16)(value),
});

/** A field that is there keeps its rule, also where its kind doesn't send it. */
const OPTIONAL: Record<string, Rule> = {
  title: textUpTo(MAX_COPY_TITLE),
  instruction: textUpTo(MAX_COPY_INSTRUCTION),
  platforms: listOf(COPY_PLATFORMS.length, oneOf(COPY_PLATFORMS)),
  tone: oneOf(TEXT_TONES),
  frequency: oneOf(TEXT_FREQUENCIES),
  lines: listOf(
    MAX_COPY_LINES,
    recordOf({ at: (at) => Number.isFinite(at) && (at as number) >= 0, text: textUpTo(MAX_COPY_LINE_CHARS) }),
  ),
  tracks: listOf(
    MAX_COPY_TRACKS,
    recordOf({ id: textUpTo(COPY_TRACK_CHARS.id), label: textUpTo(COPY_TRACK_CHARS.label) }),
  ),
  history: listOf(
    MAX_HELP_HISTORY,
    recordOf({ role: oneOf(['user', 'helper']), text: textUpTo(MAX_HELP_ANSWER) }),
  ),
  commentTone: oneOf(COMMENT_TONES),
  requestId: isUuid,
  titleConcept: oneOf(TITLE_CONCEPTS),
  prefill: oneOf([true]),
};

const hasFields = (value: unknown): value is CopyRequest =>
  isRequired(value) &&
  Object.entries(value as object).every(
    ([name, field]) => field === undefined || !Object.hasOwn(OPTIONAL, name) || OPTIONAL[name]!(field),
  );

function fitsKind({
  kind,
  text,
  lines,
  tracks,
  commentTone,
  requestId,
  titleConcept,
  prefill,
  instruction,
}: CopyRequest): boolean {
  if (text.trim() === '' || (titleConcept && kind !== 'titles')) return false;
  if (prefill) return kind === 'upload' && requestId !== undefined && instruction === undefined;
  if (kind === 'texts' || kind === 'thumbnails') return Boolean(lines?.length);
  if (kind === 'bgm') return Boolean(tracks?.length);
  if (kind === 'comments') return Boolean(commentTone && requestId);
  return kind !== 'help' || text.length <= MAX_HELP_QUESTION;
}

const trait = (value: unknown) =>
  typeof value === 'string' ? value.slice(0, COPY_TRACK_CHARS.trait) : undefined;
const filled = <Item>(list: Item[] | undefined) => (list?.length ? list : undefined);

/** The request as it is sent, where what is undefined stays out; null when it breaks a rule. */
export function pickCopyRequest(payload: unknown): CopyRequest | null {
  if (!hasFields(payload) || !fitsKind(payload)) return null;
  const { kind, prefill } = payload;
  return {
    kind,
    text: payload.text,
    language: payload.language,
    title: payload.title || undefined,
    instruction: payload.instruction || undefined,
    platforms: filled(payload.platforms),
    tone: payload.tone,
    frequency: payload.frequency,
    lines: payload.lines?.map(({ at, text }) => ({ at, text })),
    tracks: payload.tracks?.map(({ id, label, genre, mood, bpm }) => ({
      id,
      label,
      genre: trait(genre),
      mood: trait(mood),
      bpm: Number.isFinite(bpm) ? bpm : undefined,
    })),
    history: filled(payload.history)?.map(({ role, text }) => ({ role, text })),
    commentTone: kind === 'comments' ? payload.commentTone : undefined,
    prefill,
    requestId: kind === 'comments' || prefill ? payload.requestId : undefined,
    titleConcept: payload.titleConcept,
  };
}
