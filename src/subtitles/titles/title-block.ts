/** A title's lines as a list, for rules that treat all of them alike. Sizes and upper edges are in pixels. */
import type { TitleRow, TitleStyleOptions } from '#shared/render/caption-types.ts';

export interface TitleLine {
  size: number;
  top: number;
  /** The rows into which the line was wrapped. */
  rows?: TitleRow[];
}

const FIELDS = [
  ['line1Size', 'line1MarginV', 'line1Rows'],
  ['line2Size', 'line2MarginV', 'line2Rows'],
  ['line3Size', 'line3MarginV', 'line3Rows'],
] as const;

type Line3 = Pick<Required<TitleStyleOptions>, 'line3Size' | 'line3MarginV'>;

export function hasLine3(style: TitleStyleOptions): style is TitleStyleOptions & Line3 {
  return Number.isFinite(style.line3Size) && Number.isFinite(style.line3MarginV);
}

/** The two or three lines of a title. */
export function titleLinesOf(style: TitleStyleOptions): TitleLine[] {
  return FIELDS.slice(0, hasLine3(style) ? 3 : 2).map(([size, top, rows]) => ({
    size: style[size]!,
    top: style[top]!,
    ...(style[rows] && { rows: style[rows] }),
  }));
}

export function withTitleLines(style: TitleStyleOptions, lines: readonly TitleLine[]): TitleStyleOptions {
  const changed = lines.flatMap(({ size, top, rows }, index) => {
    const [sizeField, topField, rowsField] = FIELDS[index]!;
    return [[sizeField, size], [topField, top], ...(rows ? [[rowsField, rows]] : [])];
  });
  return { ...style, ...Object.fromEntries(changed) };
}

/** The rows of a line as they are drawn. A line that wasn't wrapped has one row at its own top. */
export function drawnRows({ top, rows }: TitleLine, text = ''): TitleRow[] {
  return rows && rows.length > 0 ? rows : [{ text, marginV: top }];
}
