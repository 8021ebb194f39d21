/**
 * Provides the frame, the layer and all functions with which drawers write events.
 *
 * Positions are pixels of the frame (the document's PlayRes). A unit is `U` pixels. Times inside tags are milliseconds
 * from the start of their event. `start` and `end` of an event are seconds on the clip's time line. Alpha values are
 * two hexadecimal digits, and 00 is opaque. libass only uses the first position, `\org` and `\fad` of an event.
 */

import { eventLine } from '#ass/ass-lines.ts';
import { clamp } from '#shared/numbers.ts';
import type { MotionLayer } from '#shared/project/project-types.ts';
import { listOf } from '#shared/record.ts';
import {
  MOTION_THEMES,
  normalizeMotionLines,
  normalizeMotionTheme,
  normalizeSetKicker,
} from '../catalogue.ts';
import * as colours from './colours.ts';
import { bigTextWidth } from './font-widths.ts';
import { normalizePath, shiftPath, whole } from './paths.ts';
import * as shapes from './shapes.ts';
import { chatTurns, labelOf, trailingNumber, wrapRows } from './texts.ts';

export const TEXT_STYLE = 'MotionText';
/** libass draws a box behind text in this style, in the outline's colour and with the outline's width as padding. */
export const BOX_STYLE = 'MotionBox';
/** Fade-out at the end of every event. */
const OUT = '\\fad(0,250)';
/** For an event that is replaced by another one. With the usual fade-out, a short step would never be visible. */
export const NO_FADE = '\\fad(0,0)';

/** Matches the two times of an animation or a movement in override tags. */
const TAG_TIMES = /(\\t\(|\\move\((?:-?[\d.]+,){4})([\d.]+),([\d.]+)/g;

const MOTION_ASS_LAYER = 3;
const MAX_REPEATS = 30;

/** The fields that are drawn. They are checked again here, so they may come from any source. */
export type MotionSpec = { [Field in Exclude<keyof MotionLayer, 'id' | 'kind'>]?: unknown };

export interface MotionOptions {
  playResX?: number;
  playResY?: number;
  /** Font of both styles. */
  family?: string;
  formatTime: (seconds: number) => string;
  escapeAssText?: (text: string) => string;
  /** Returns the width of a text in `family`. Without it, widths are estimated. */
  measure?: ((text: string, px: number) => number) | null;
}

/** Seconds. By default they are those of the layer. */
export interface EventTimes {
  start?: number;
  end?: number;
}

interface TextOptions extends EventTimes {
  /** `size`, `pad` and `outline` are in units. */
  size?: number;
  color?: string;
  bold?: boolean;
  an?: number;
  tags?: string;
  /** Colour of a box that adapts to the text. */
  box?: string;
  pad?: number;
  outline?: number;
}

export type Move = readonly [x1: number, y1: number, x2: number, y2: number, t1?: number, t2?: number];

export interface ShapeOptions extends EventTimes {
  color?: string;
  alpha?: string;
  /** With 7, the path's point 0, 0 is at the position. With any other value, the path's box is aligned there. */
  an?: number;
  tags?: string;
  move?: Move;
}

export const clipRect = (x0: number, y0: number, x1: number, y1: number) =>
  whole`\\clip(${x0},${y0},${x1},${y1})`;

export const moveTag = ([x1, y1, x2, y2, t1 = 0, t2 = 300]: Move) =>
  `${whole`\\move(${x1},${y1},${x2},${y2}`},${t1},${t2})`;

/** Returns the position tag of a text, unless its tags already move it. */
export const placeTag = (x: number, y: number, tags: string) =>
  tags.includes('\\move(') ? '' : whole`\\pos(${x},${y})`;

/** Creates functions that return tags. Those for entrances call `entered` with the time at which they end. */
function tagMakers(ms: number, entered: (ms: number) => void) {
  function entry(end: number, tags: string): string {
    entered(end);
    return tags;
  }
  const fadeTo = (alpha: string, delay = 0) =>
    entry(delay + 220, `\\alpha&HFF&\\t(${delay},${delay + 220},\\alpha&H${alpha}&)`);
  return {
    pop: (delay = 0, over = 110) =>
      entry(
        delay + 260,
        `\\fscx0\\fscy0\\t(${delay},${delay + 160},\\fscx${over}\\fscy${over})` +
          `\\t(${delay + 160},${delay + 260},\\fscx100\\fscy100)`,
      ),
    fadeIn: (delay = 0) => fadeTo('00', delay),
    /** For transparent shapes, because `\alpha` would override a drawing's own value. */
    fadeTo,
    /** Moves a text in from another position. Drawings have a `move` option for this. */
    slideFrom: (x: number, y: number, dx: number, dy: number, delay = 0) =>
      entry(delay + 320, moveTag([x + dx, y + dy, x, y, delay, delay + 320])),
    growX: (delay = 0, duration = 360) =>
      entry(delay + duration, `\\fscx0\\t(${delay},${delay + duration},\\fscx100)`),
    wipe: (x: number, y: number, w: number, h: number, delay = 0, duration = 420) =>
      entry(
        delay + duration,
        `${clipRect(x, y, x + 1, y + h)}\\t(${delay},${delay + duration},${clipRect(x, y, x + w, y + h)})`,
      ),
    stagger: (index: number, step = 220, base = 200) => base + index * step,
    repeat(period: number, make: (at: number) => string): string {
      let tags = '';
      for (let count = 0; count < MAX_REPEATS && count * period < ms; count += 1)
        tags += make(count * period);
      return tags;
    },
    shake: (delay: number, angles: readonly number[]) =>
      angles.map((angle, i) => `\\t(${delay + 60 * i},${delay + 60 * i + 60},\\frz${angle})`).join(''),
  };
}

/**
 * Creates a kit with its own list of events. It also records when the entrance drawn so far ends. With a `pace` of 2,
 * drawers have twice the layer's time, and what they draw plays twice as fast.
 */
export function createMotionKit(layer: MotionSpec, options: MotionOptions, pace = 1) {
  const { playResX: W = 1080, playResY: H = 1920, formatTime, escapeAssText = String, measure } = options;
  const U = Math.min(W, H) / 1080;
  const from = Number(layer.from);
  const to = from + pace * (Number(layer.to) - from);
  const ms = Math.round((to - from) * 1000);
  const lines: readonly string[] = normalizeMotionLines(layer.lines, layer.template);
  const theme = MOTION_THEMES[normalizeMotionTheme(layer.theme)];
  const { ass } = colours;
  const events: string[] = [];
  let entryEnd = 0;

  /** Records when an entrance ends, in milliseconds from the layer's start. */
  function entered(end: number): void {
    entryEnd = Math.max(entryEnd, Math.round(end) || 0);
  }

  const esc = (text = '') => escapeAssText(text);

  const paced = (seconds: number) => (pace === 1 ? seconds : from + (seconds - from) / pace);
  const pacedTags = (text: string) =>
    pace === 1
      ? text
      : text.replace(TAG_TIMES, (_, head, start, end) => whole`${head}${start / pace},${end / pace}`);

  const timesOf = (start = from, end = to) =>
    [formatTime(paced(Math.max(from, start))), formatTime(paced(Math.min(to, end)))] as const;

  /** Writes one event from finished tags and text, unless it would start after the layer's end. */
  function event(tags: string, body: string, { start, end }: EventTimes = {}, style = TEXT_STYLE): void {
    if (start !== undefined && start >= to) return;
    const [first, last] = timesOf(start, end);
    const text = `{${pacedTags(tags)}${OUT}}${pacedTags(body)}`;
    events.push(eventLine({ layer: MOTION_ASS_LAYER, start: first, end: last, style, text }));
  }

  function text(x: number, y: number, body: string, look: TextOptions = {}): void {
    const { size = 44, color = theme.fg, bold, an = 7, tags = '', box, pad = 14, outline = 0 } = look;
    const edge = outline > 0 ? whole`\\3c&H000000&\\bord${outline * U}` : '';
    const frame = box ? whole`\\3c${ass(box)}\\3a&H00&\\bord${pad * U}\\shad0` : edge;
    const head = whole`\\an${an}${placeTag(x, y, tags)}\\fs${size * U}\\1c${ass(color)}${bold ? '\\b1' : ''}`;
    event(head + frame + tags, esc(body), look, box ? BOX_STYLE : TEXT_STYLE);
  }

  function shape(x: number, y: number, drawn: string, look: ShapeOptions = {}): void {
    const { color = theme.bg, alpha = '00', an = 7, tags = '', move } = look;
    if (tags.includes('\\move(')) {
      throw new Error('그림은 move 옵션으로 옮긴다 — 태그의 \\move 는 \\pos 에 밀려 죽는다');
    }
    // libass positions a drawing by its box, so the path's own origin is added to the position.
    const { path, minX, minY } = normalizePath(drawn);
    const [dx, dy] = an === 7 ? [minX, minY] : [0, 0];
    const place = move
      ? moveTag([move[0] + dx, move[1] + dy, move[2] + dx, move[3] + dy, move[4], move[5]])
      : whole`\\pos(${x + dx},${y + dy})`;
    event(
      `\\an${an}${place}\\p1\\1c${ass(color)}\\1a&H${alpha}&\\bord0\\shad0${tags}`,
      `${path}{\\p0}`,
      look,
    );
  }

  const kit = {
    W,
    H,
    U,
    X: clamp(Number(layer.x) || 0, 0, 1) * W,
    Y: clamp(Number(layer.y) || 0, 0, 1) * H,
    ms,
    from,
    to,
    lines,
    theme,
    accent: theme.accent === theme.bg ? theme.fg : theme.accent,
    /** The theme's colour for drawings directly on the video, where dark ink couldn't be seen. */
    fill: theme === MOTION_THEMES.ink ? '#ffffff' : theme.bg,
    tail: layer.tail === 'down' ? ('down' as const) : null,
    masked: layer.masked === true,
    hide: listOf(layer.hide),
    kicker: typeof layer.kicker === 'string' ? normalizeSetKicker(layer.kicker) : null,
    look: (['instagram', 'tiktok'] as const).find((look) => look === layer.look) ?? null,
    still: layer.still === true,
    text,
    shape,
    event,
    /** Returns the sample only for a layer without any text. Else an empty field is the user's choice. */
    line: (index: number, sample = '') => (lines.length > 0 ? (lines[index] ?? '') : sample),
    /** Returns the filled lines from `index` on, under the same rule. */
    linesFrom: (index: number, samples: readonly string[]) =>
      lines.length > 0 ? lines.slice(index).filter(Boolean) : samples,
    ...tagMakers(ms, entered),
    entered,
    span: (start?: number, end?: number) => timesOf(start, end).join(','),
    esc,
    events,
    /** Returns the width of a text in the style's own font. Use `textWidth` for text with a `\fn` tag. */
    widthOf: measure ?? bigTextWidth,
    ...colours,
    ...shapes,
    shiftPath,
    wrapRows,
    trailingNumber,
    labelOf,
    chatTurns,
  };
  return { kit, settleMs: () => entryEnd };
}

export type MotionKit = Readonly<ReturnType<typeof createMotionKit>['kit']>;

/** Draws one template. It may only use the kit, because it may be called several times. */
export type Drawing = (k: MotionKit) => void;

/**
 * Returns the times of an event that starts `at` milliseconds into the layer. Without `length`, it lasts to the end.
 */
export function during(k: MotionKit, at: number, length?: number): EventTimes {
  const start = k.from + at / 1000;
  return { start, end: length === undefined ? k.to : k.from + (at + length) / 1000 };
}

/** Returns the centre of something `w` wide, moved so that it stays 10 units inside the frame's sides. */
export function inFrame(k: MotionKit, cx: number, w: number): number {
  const edge = 10 * k.U + w / 2;
  return clamp(cx, edge, k.W - edge);
}
