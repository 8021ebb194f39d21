// The texts that the server can be asked to write. The core checks every request by these rules, and the page reads the
// results.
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
  /** When the line starts, in seconds. */
  at: number;
  text: string;
}

export interface CopyRequest {
  kind: (typeof COPY_KINDS)[number];
  /** What is said in the clip. For the kind `help` it is the user's question. */
  text: string;
  language: string;
  title?: string;
  /** A wish that the user typed in addition. */
  instruction?: string;
  platforms?: (typeof COPY_PLATFORMS)[number][];
  tone?: TextTone;
  frequency?: TextFrequency;
  lines?: CopyLine[];
  tracks?: { id: string; label: string; genre?: string; mood?: string; bpm?: number }[];
  history?: { role: 'user' | 'helper'; text: string }[];
  commentTone?: (typeof COMMENT_TONES)[number];
  /** The upload text is written ahead, before the user asks for it. */
  prefill?: true;
  /** Identifies one press of the button, so that the server treats a repeated request as the same one. */
  requestId?: string;
  titleConcept?: TitleConcept;
  /** The clip that the texts are for. The server doesn't learn it. */
  madeFor?: string;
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

/**
 * Rules for optional fields. A field that is present is always checked, even when its kind of request doesn't send it.
 */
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

/** The checked request without undefined fields; null when it breaks a rule. */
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
