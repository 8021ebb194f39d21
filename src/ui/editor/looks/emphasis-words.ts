import { expandToWordBoundary } from '#ass/emphasis-spans.ts';
import { clamp } from '#shared/numbers.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { MAX_EMPHASIS_WORDS } from '#shared/project/editor-limits.ts';
import type { Color, EmphasisKeyword } from '#shared/project/project-types.ts';

interface LineSelection {
  line: number;
  start: number;
  end: number;
  /** The line at the time of the selection. */
  text?: string;
}

/** Extends a selection to whole words, so that a Korean particle has the same colour as its noun. */
export function selectedWordText(
  lines: readonly (string | undefined)[],
  selection: LineSelection | null | undefined,
): string | null {
  if (!selection) return null;
  const text = lines[selection.line] ?? '';
  if (selection.text !== undefined && selection.text !== text) return null;
  const ends = [selection.start, selection.end].map((end) => clamp(end, 0, text.length));
  let start = Math.min(...ends);
  let end = Math.max(...ends);
  while (start < end && /\s/.test(text[start]!)) start += 1;
  while (end > start && /\s/.test(text[end - 1]!)) end -= 1;
  if (start === end) return null;
  const { from, to } = expandToWordBoundary(text, start, end);
  return text.slice(from, to).trim() || null;
}

interface EmphasisOrigin {
  text: string;
  keywords: readonly EmphasisKeyword[];
  clipId: string;
  newId: () => string;
  color: Color;
}

/** Changes the existing word, or adds it to the title's words. */
export function emphasisCommandsForText(
  { text, keywords, clipId, newId, color }: EmphasisOrigin,
  fields: Patch<Omit<EmphasisKeyword, 'id' | 'text'>>,
): EditCommand[] {
  const word = text.trim();
  if (!word) return [];
  const known = keywords.find((keyword) => keyword.text === word);
  const change = (keywordId: string): EditCommand => ({ type: 'set-emphasis', clipId, keywordId, ...fields });
  if (known) return [change(known.id)];
  if (keywords.length >= MAX_EMPHASIS_WORDS) return [];
  const keywordId = newId();
  return [{ type: 'color-title-text', clipId, keywordId, text: word, color }, change(keywordId)];
}
