// Checks the page's requests about lyrics and the server's answers field by field.
import { clamp, finiteNumber } from '#shared/numbers.ts';
import { anyNumber, between, type Clean, listOf, oneOf } from '#shared/project/checks/fields.ts';
import type { SungWord } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { FitFocus, FitResult, FocusBox, FocusCast, FocusMoment, SyncedLine } from '../requests.ts';
import { MAX_HINT_CHARS, MAX_LINE_CHARS, MAX_LINES } from '../worship-limits.ts';

const MAX_SECONDS = 1205;
const MAX_HINTS = 3;
const MAX_WORDS = 6000;
const TITLE_MAX = 40;
const MAX_MOMENTS = 400;
const MAX_CAST = 12;
const CAST_ROLES = ['lead', 'singer', 'keys', 'guitar', 'drums', 'bass', 'conductor', 'other'] as const;

export interface SyncInput {
  path: string;
  seconds: number;
  mode?: 'transcribe' | 'fit';
  lines: string[];
  hints: string[];
  focus: boolean;
  onlyOpen: boolean;
}

const cut = (value: unknown, max: number) => (typeof value === 'string' ? value.slice(0, max) : '');
const tidied = (value: unknown) => (typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : '');
const lineText = (value: unknown) => cut(tidied(value), MAX_LINE_CHARS);
const textsOf = listOf((value) => tidied(value) || null);

export function syncInputOf(request: unknown): SyncInput | null {
  const asked = asRecord(request) ?? {};
  const { path } = asked;
  const seconds = finiteNumber(asked.seconds) ?? 0;
  const mode = oneOf(['transcribe', 'fit'] as const)(asked.mode) ?? undefined;
  const lines = (mode !== 'transcribe' && textsOf(asked.lines)) || [];
  if (typeof path !== 'string' || !path || seconds <= 0 || seconds > MAX_SECONDS) return null;
  if (lines.length > MAX_LINES || lines.some(({ length }) => length > MAX_LINE_CHARS)) return null;
  const hints = (textsOf(asked.hints) ?? []).filter(({ length }) => length <= MAX_HINT_CHARS);
  const [focus, onlyOpen] = [asked.focus === true, asked.onlyOpen === true];
  return { path, seconds, mode, lines, hints: hints.slice(0, MAX_HINTS), focus, onlyOpen };
}

/** Returns a list of 1 to `max` records with their times, or null when any record is invalid. */
function timedRows<Row>(list: unknown, max: number, read: (record: Record<string, unknown>) => Row | null) {
  if (!Array.isArray(list) || list.length === 0 || list.length > max) return null;
  const rows = listOf((value) => {
    const record = asRecord(value) ?? {};
    const [start, end] = [anyNumber(record.start), anyNumber(record.end)];
    const row = read(record);
    return row && start !== null && end !== null && start >= 0 && end >= start
      ? { ...row, start, end }
      : null;
  })(list);
  return rows?.length === list.length ? rows : null;
}

/** `count` is the number of lines that were sent. When it is 0, the answer must contain its own texts. */
export function syncLinesOf(lines: unknown, count: number): SyncedLine[] | null {
  const rows = timedRows(lines, MAX_LINES, (record) => {
    const [sure, text] = [record.sure === true, lineText(record.text)];
    if (count > 0) return { sure };
    return text ? { sure, text } : null;
  });
  return count > 0 && rows?.length !== count ? null : rows;
}

export const syncWordsOf: Clean<SungWord[]> = (words) =>
  timedRows(words, MAX_WORDS, (record) => {
    const [text, heard] = [lineText(record.text), lineText(record.heard)];
    if (!text) return null;
    return {
      text,
      ...(record.unsure === true && { unsure: true as const }),
      ...(heard && heard !== text && { heard }),
    };
  });

const boxOf: Clean<FocusBox> = (value) =>
  Array.isArray(value) && value.length === 4 && value.every((side) => between(0, 1000)(side) !== null)
    ? (value as FocusBox)
    : null;

const momentOf: Clean<FocusMoment> = (value) => {
  const record = asRecord(value) ?? {};
  const [start, end] = [anyNumber(record.start), anyNumber(record.end)];
  const who = oneOf(['solo', 'some', 'all', 'none'] as const)(record.who);
  const shot = oneOf(['person', 'group', 'wide'] as const)(record.shot);
  if (start === null || end === null || end <= start || !who || !shot) return null;
  const confidence = clamp(anyNumber(record.confidence) ?? 0.5, 0, 1);
  return { start, end, who, shot, part: cut(record.part, 12), box: boxOf(record.box), confidence };
};

const castOf: Clean<FocusCast> = (value) => {
  const record = asRecord(value) ?? {};
  const [role, box] = [oneOf(CAST_ROLES)(record.role), boxOf(record.box)];
  const facing = oneOf(['left', 'right', 'front'] as const)(record.facing);
  return role && box && box[2] > box[0] && box[3] > box[1] ? { role, box, ...(facing && { facing }) } : null;
};

const focusOf: Clean<FitFocus> = (value) => {
  const record = asRecord(value) ?? {};
  const moments = listOf(momentOf, MAX_MOMENTS)(record.moments);
  if (!moments?.length) return null;
  const cast = listOf(castOf, MAX_CAST)(record.cast) ?? [];
  return { genre: cut(record.genre, 20), moments, cast, bpm: between(40, 220)(record.bpm) };
};

function startsOf(starts: unknown, wordCount: number): number[] | null {
  if (!Array.isArray(starts) || starts[0] !== 0) return null;
  const rises = (index: number, at: number) =>
    Number.isInteger(index) && index < wordCount && (at === 0 || index > starts[at - 1]);
  return starts.every(rises) ? starts : null;
}

const titleOf: Clean<string> = (title) =>
  (typeof title === 'string' && title.length <= TITLE_MAX && !/[\r\n]/.test(title) && title.trim()) || null;

export const fitAnswerOf: Clean<FitResult> = (answer) => {
  const record = asRecord(answer) ?? {};
  const [words, focus] = [syncWordsOf(record.words), focusOf(record.focus)];
  const hasBadWords = !words && (record.words ?? null) !== null;
  if (hasBadWords || (!words && !focus)) return null;
  return {
    words,
    starts: words && startsOf(record.starts, words.length),
    split: oneOf(['ai', 'rule'] as const)(record.split),
    title: titleOf(record.title),
    focus,
  };
};
