/** What the picker and the panel know of a template. Each drawer's room has its rows in `ko-rows.ts`. */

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

/** The lines of a new layer. */
export const sampleLines = ({ fields }: MotionRow) => fields.map(({ sample }) => sample).filter(Boolean);
