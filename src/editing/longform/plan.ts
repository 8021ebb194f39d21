// Checks the server's plan for a long cut and drops what can't be trusted.
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { cappedText } from '#shared/project/checks/design-normalize.ts';
import { anyNumber, listOf, oneOf } from '#shared/project/checks/fields.ts';
import { MAX_CHAPTER_TITLE_CHARS, MAX_PLAN_CHAPTERS, MAX_PLAN_CHARS } from '#shared/project/editor-limits.ts';
import { type PlanChapter, roundSeconds, type SourceSpan } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { tidy } from '../script/speech.ts';

/** How much stays: everything worthwhile, or this many minutes. */
export const LONGFORM_TARGETS = ['all', '5-10', '10-15'] as const;
export type LongformTarget = (typeof LONGFORM_TARGETS)[number];
export const MAX_LONGFORM_MUST_INCLUDE = 1000;
export const MAX_LONG_TITLE_CHARS = 60;

const TONES = ['calm', 'bright', 'serious', 'funny'];
const MIN_KEEP_SECONDS = 1;
const JOIN_SECONDS = 0.05;

interface PlanKeep extends SourceSpan {
  /** From 1 to 10. */
  score?: number;
}

export interface LongformPlan {
  title: string;
  summary: string;
  chapters: PlanChapter[];
  /** In order of time, with at least one entry. */
  keep: PlanKeep[];
}

export const planText = (value: unknown, max: number): string =>
  typeof value === 'string' ? (cappedText(max)(tidy(value)) ?? '').trimEnd() : '';

const byStart = (one: SourceSpan, other: SourceSpan) => one.start - other.start;

/** Joins stretches that touch or overlap. The result has the best of their scores. */
export function joinedKeeps(keeps: readonly PlanKeep[]): PlanKeep[] {
  const joined: PlanKeep[] = [];
  for (const keep of keeps.toSorted(byStart)) {
    const last = joined.at(-1);
    if (!last || roundSeconds(keep.start - last.end) > JOIN_SECONDS) {
      joined.push({ ...keep });
      continue;
    }
    last.end = Math.max(last.end, keep.end);
    if (keep.score !== undefined) last.score = Math.max(last.score ?? 0, keep.score);
  }
  return joined;
}

/** Returns null when the plan keeps nothing. */
export function cleanLongformPlan(raw: unknown, duration: SourceSeconds): LongformPlan | null {
  const plan = asRecord(raw);
  if (!plan || !(duration > 0)) return null;
  const spanOf = (value: unknown): SourceSpan | null => {
    const [from, to] = [anyNumber(asRecord(value)?.start), anyNumber(asRecord(value)?.end)];
    if (from === null || to === null) return null;
    const [start, end] = [roundSeconds(clamp(from, 0, duration)), roundSeconds(clamp(to, 0, duration))];
    return end > start ? { start, end } : null;
  };
  const keepOf = (value: unknown): PlanKeep | null => {
    const [span, score] = [spanOf(value), anyNumber(asRecord(value)?.score)];
    return span && score !== null ? { ...span, score: Math.round(clamp(score, 1, 10)) } : span;
  };
  const chapterOf = (value: unknown): PlanChapter | null => {
    const given = asRecord(value) ?? {};
    const span = spanOf(given);
    const title = planText(given.title, MAX_CHAPTER_TITLE_CHARS);
    const reason = planText(given.reason, MAX_PLAN_CHARS);
    const tone = oneOf(TONES)(given.tone);
    return span && title ? { title, ...span, ...(reason && { reason }), ...(tone && { tone }) } : null;
  };

  const keep = joinedKeeps(listOf(keepOf)(plan.keep) ?? []).filter(
    ({ start, end }) => end - start >= MIN_KEEP_SECONDS,
  );
  if (keep.length === 0) return null;
  return {
    title: planText(plan.title, MAX_LONG_TITLE_CHARS),
    summary: planText(plan.summary, MAX_PLAN_CHARS),
    chapters: (listOf(chapterOf)(plan.chapters) ?? []).sort(byStart).slice(0, MAX_PLAN_CHAPTERS),
    keep,
  };
}
