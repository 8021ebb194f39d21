/**
 * The boxes by which title and captions are selected and dragged on the stage. They are read from the subtitle document
 * itself, so they always match the drawn text.
 */

import { alignmentCell } from '#ass/caption-decoration.ts';
import { shownLines, splitAtTags, TAG_BLOCKS, withoutTags } from '#ass/tag-blocks.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { TITLE_STYLE_NAMES } from '../titles/title-events.ts';

export interface TextRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface CaptionRect extends TextRect {
  /** The caption's times in seconds of the document. */
  start: number;
  end: number;
  /** The number of text lines in the box, including those of a translation. */
  lines: number;
}

export interface StageTextRects {
  playRes: PlayRes;
  /** One box around all lines of the title. */
  title: TextRect | null;
  captions: CaptionRect[];
}

/** The width of a text in pixels of the document's grid; null for a font that can't be measured. */
export type MeasureText = (family: string, text: string, size: number) => number | null;

type Fields = Partial<Record<string, string>>;

const TITLE_STYLES = Object.values(TITLE_STYLE_NAMES);
const CAPTION_STYLES = ['Default', 'Translation'];
/** The ASS layer of words that are drawn a second time. It is ignored, since the caption below has the same place. */
const CAPTION_WORD_OVERLAY_LAYER = 3;
const LINE_HEIGHT = 1.22;
const DEFAULT_FONT_SIZE = 60;

/** Reads a number field. 0 counts as not set. */
const given = (value: string | undefined) => Number(value) || null;

// ---- Reading ----------------------------------------------------------------------------------------------

function parseAss(assText: string): {
  playRes: PlayRes;
  styles: Map<string, Fields>;
  events: Fields[];
} {
  const playRes = { x: 1080, y: 1920 };
  const styles = new Map<string, Fields>();
  const events: Fields[] = [];
  let styleFormat: string[] = [];
  let eventFormat: string[] = [];
  const named = (names: readonly string[], values: readonly string[]) =>
    Object.fromEntries(names.map((name, index) => [name, values[index]])) as Fields;

  for (const line of assText.split(/\r?\n/)) {
    const [, key, rest = ''] = /^(PlayResX|PlayResY|Format|Style|Dialogue):(.*)$/.exec(line.trimEnd()) ?? [];
    if (key === 'PlayResX') playRes.x = given(rest) ?? playRes.x;
    if (key === 'PlayResY') playRes.y = given(rest) ?? playRes.y;
    if (key === 'Format') {
      const names = rest.split(',').map((name) => name.trim());
      if (names.includes('Fontname')) styleFormat = names;
      else if (names.includes('Text')) eventFormat = names;
    }
    if (key === 'Style' && styleFormat.length > 0) {
      const style = named(
        styleFormat,
        rest.split(',').map((value) => value.trim()),
      );
      styles.set(style.Name ?? '', style);
    }
    if (key === 'Dialogue' && eventFormat.length > 0) {
      const values = rest.trimStart().split(',');
      const last = eventFormat.length - 1;
      const text = values.length > last ? [values.slice(last).join(',')] : [];
      events.push(named(eventFormat, [...values.slice(0, last), ...text]));
    }
  }
  return { playRes, styles, events };
}

const NUMBER = String.raw`\s*(-?[\d.]+)\s*`;
const POS = new RegExp(String.raw`\\pos\(${NUMBER},${NUMBER}\)`);
const MOVE = new RegExp(String.raw`\\move\(${NUMBER},${NUMBER},${NUMBER},${NUMBER}[,)]`);

/** The position in an event's tags; null for a drawing. For a moving text it is the final position. */
function readPlacement(
  text: string,
): { alignment: number | null; x: number | null; y: number | null } | null {
  const tags = (text.match(TAG_BLOCKS) ?? []).join('');
  if (/\\p[1-9]/.test(tags)) return null;
  const [x, y] = MOVE.exec(tags)?.slice(3) ?? POS.exec(tags)?.slice(1) ?? [];
  return {
    alignment: Number(/\\an([1-9])/.exec(tags)?.[1] ?? 0) || null,
    x: x === undefined ? null : Number(x),
    y: y === undefined ? null : Number(y),
  };
}

function secondsOf(time: string | undefined): number {
  const [, hours, minutes, seconds] = /^\s*(\d+):(\d\d):(\d\d(?:\.\d*)?)\s*$/.exec(time ?? '') ?? [];
  return seconds === undefined ? 0 : Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
}

// ---- Boxes ------------------------------------------------------------------------------------------------

/** The lines of a text with enlarged words: the width of each line, and the scale of its tallest word. */
function scaledLines(text: string, widthOf: (text: string) => number): { width: number; scale: number }[] {
  const lines = [{ width: 0, scale: 1 }];
  let scale = 1;
  for (const part of splitAtTags(text)) {
    if (part.startsWith('{')) {
      if (part.includes('\\r')) scale = 1;
      const [, percent] = /\\fscx(\d+(?:\.\d+)?)/.exec(part) ?? [];
      if (percent) scale = Number(percent) / 100;
      continue;
    }
    for (const [index, run] of shownLines(part).entries()) {
      if (index > 0) lines.push({ width: 0, scale: 1 });
      const line = lines.at(-1)!;
      if (!run) continue;
      line.width += widthOf(run) * scale;
      line.scale = Math.max(line.scale, scale);
    }
  }
  return lines.filter(({ width }) => width > 0);
}

function eventRect(
  event: Fields,
  style: Fields,
  playRes: PlayRes,
  measure: MeasureText | undefined,
  wordScale: boolean,
): (TextRect & { lines: number }) | null {
  const text = event.Text ?? '';
  const placement = readPlacement(text);
  const lines = shownLines(text).filter((line) => line.trim());
  if (!placement || lines.length === 0) return null;

  const size = given(style.Fontsize) ?? DEFAULT_FONT_SIZE;
  const outline = given(style.Outline) ?? 0;
  const widthOf = (line: string) => {
    const measured = measure?.(style.Fontname ?? '', line, size) ?? 0;
    if (measured > 0 && Number.isFinite(measured)) return measured;
    return Array.from(line).reduce((sum, character) => sum + (character === ' ' ? 0.3 : 0.95), 0) * size;
  };
  const scaled = wordScale && text.includes('\\fscx') ? scaledLines(text, widthOf) : [];
  const drawn = scaled.length > 0 ? scaled : lines.map((line) => ({ width: widthOf(line), scale: 1 }));
  const width = Math.max(...drawn.map((line) => line.width));
  const height = drawn.reduce((sum, line) => sum + size * LINE_HEIGHT * line.scale, 0);

  const { column, row } = alignmentCell(placement.alignment ?? given(style.Alignment) ?? 2);
  const margin = (name: 'MarginL' | 'MarginR' | 'MarginV') => given(event[name]) ?? given(style[name]) ?? 0;
  const [left, right, vertical] = [margin('MarginL'), margin('MarginR'), margin('MarginV')];
  const anchor = {
    x: { left, centre: playRes.x / 2 + (left - right) / 2, right: playRes.x - right }[column],
    y: { top: vertical, middle: playRes.y / 2, bottom: playRes.y - vertical }[row],
  };
  return {
    x: (placement.x ?? anchor.x) - width * { left: 0, centre: 0.5, right: 1 }[column] - outline,
    y: (placement.y ?? anchor.y) - height * { top: 0, middle: 0.5, bottom: 1 }[row] - outline,
    w: width + 2 * outline,
    h: height + 2 * outline,
    lines: lines.length,
  };
}

function union(a: TextRect | null, b: TextRect): TextRect {
  if (!a) return b;
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return { x, y, w: Math.max(a.x + a.w, b.x + b.w) - x, h: Math.max(a.y + a.h, b.y + b.h) - y };
}

/** Limits a box to the frame and rounds it to whole pixels. */
function clampRect({ x, y, w, h }: TextRect, playRes: PlayRes): TextRect {
  const left = Math.max(0, x);
  const top = Math.max(0, y);
  return {
    x: Math.round(left),
    y: Math.round(top),
    w: Math.round(Math.max(0, Math.min(playRes.x, x + w) - left)),
    h: Math.round(Math.max(0, Math.min(playRes.y, y + h) - top)),
  };
}

export function stageTextRects(
  assText: string | null | undefined,
  { widthOf }: { widthOf?: MeasureText } = {},
): StageTextRects {
  const { playRes, styles, events } = parseAss(assText ?? '');
  let title: TextRect | null = null;
  /**
   * Boxes by start and end time. `lines` has text and place as key, so that the copies of an outlined caption count
   * once.
   */
  const captions = new Map<
    string,
    { start: number; end: number; rect: TextRect; lines: Map<string, number> }
  >();

  for (const event of events) {
    const name = event.Style?.trim() ?? '';
    const layer = Number(event.Layer);
    const isTitle = TITLE_STYLES.includes(name) && layer === 1;
    const isCaption = CAPTION_STYLES.includes(name) && layer !== CAPTION_WORD_OVERLAY_LAYER;
    const rect =
      isTitle || isCaption ? eventRect(event, styles.get(name) ?? {}, playRes, widthOf, isTitle) : null;
    if (!rect) continue;
    if (isTitle) {
      title = union(title, rect);
      continue;
    }
    const [start, end] = [secondsOf(event.Start), secondsOf(event.End)];
    const known = captions.get(`${start} ${end}`);
    const lines = known?.lines ?? new Map<string, number>();
    lines.set([name, rect.x, rect.y, withoutTags(event.Text ?? '')].join('\n'), rect.lines);
    captions.set(`${start} ${end}`, { start, end, rect: union(known?.rect ?? null, rect), lines });
  }

  return {
    playRes,
    title: title && clampRect(title, playRes),
    captions: [...captions.values()]
      .sort((a, b) => a.start - b.start || a.end - b.end)
      .map(({ start, end, rect, lines }) => ({
        start,
        end,
        ...clampRect(rect, playRes),
        lines: [...lines.values()].reduce((sum, count) => sum + count, 0),
      })),
  };
}
