/** Describes a template for the picker and the settings panel. Each drawer's folder has its rows in `ko-rows.ts`. */

import { normalizeMotionLines } from './catalogue.ts';

export interface MotionField {
  label: string;
  /** Text that the template draws for this line when the layer has no lines at all. If empty, it draws nothing. */
  sample: string;
  /** Format in which the line is read, if it has one. */
  hint?: string;
  /** Set for an item of a list. When it is emptied, the later items move up. */
  item?: true;
}

export interface MotionRow {
  id: string;
  /** Name for the user. All names are different. */
  name: string;
  /** Search words, separated by spaces. */
  keywords: string;
  /** One field for each line that the template reads. */
  fields: readonly MotionField[];
}

export function field(label: string, sample = '', hint?: string): MotionField {
  return hint ? { label, sample, hint } : { label, sample };
}

/** Returns the `count` fields of a list, numbered from 1. The first ones have samples. */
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

/** Returns the lines to store for the typed fields. Items of a list move up into empty fields. */
export function storedLines({ id, fields }: MotionRow, typed: readonly string[]): string[] {
  const lines = fields.flatMap(({ item }, index) => typed[index]?.trim() || (item ? [] : ''));
  return normalizeMotionLines(lines, id);
}

/** Returns the lines of a new layer. */
export const sampleLines = ({ fields }: MotionRow) => fields.map(({ sample }) => sample).filter(Boolean);
