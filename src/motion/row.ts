/** What the picker and the panel know of a template. Each drawer's room has its rows in `ko-rows.ts`. */

import { normalizeMotionLines } from './catalogue.ts';

export interface MotionField {
  label: string;
  /** What the template draws for this line when it has no lines at all; empty when it then draws nothing. */
  sample: string;
  /** The form that the line is read in, where it has one. */
  hint?: string;
  /** One of a list: when it is emptied the later ones move up. */
  item?: true;
}

export interface MotionRow {
  id: string;
  /** What the user sees; no two are alike. */
  name: string;
  /** Search words, separated by spaces. */
  keywords: string;
  /** One for each line that the template reads. */
  fields: readonly MotionField[];
}

export function field(label: string, sample = '', hint?: string): MotionField {
  return hint ? { label, sample, hint } : { label, sample };
}

/** The `count` fields of a list, numbered from 1; the first ones have samples. */
export function items(
  label: string,
  count: number,
  samples: readonly string[],
  hint?: string,
): MotionField[] {
  return Array.from({ length: count }, (_, index) => ({
    ...field(`${label} ${index + 1}`, samples[index], hint),
    item: true,
  }));
}

export function row(id: string, name: string, keywords: string, ...fields: MotionField[]): MotionRow {
  return { id, name, keywords, fields };
}

/**
 * What is stored of a row's fields as they are typed. The engine moves lines up past an empty one, so a field before a
 * filled one falls back to its sample; only the items of a list may move up.
 */
export function storedLines({ id, fields }: MotionRow, typed: readonly string[]): string[] {
  const last = typed.findLastIndex((text) => text.trim() !== '');
  const lines = fields.map(
    ({ sample, item }, index) => typed[index]?.trim() || (index < last && !item ? sample : ''),
  );
  return normalizeMotionLines(lines, id);
}

/** The lines of a new layer. */
export const sampleLines = ({ fields }: MotionRow) => fields.map(({ sample }) => sample).filter(Boolean);
