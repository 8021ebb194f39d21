/**
 * What a drawer draws with: the frame, the layer, and the means to write events.
 *
 * Places are frame pixels (the document's PlayRes). A unit is `U` frame pixels. Times inside tags are milliseconds
 * from the start of their event; `start` and `end` of an event are seconds on the clip's time line. Alphas are two
 * hex digits, 00 opaque. libass honours only the first position, `\org` and `\fad` of an event.
 */

import { eventLine } from '#ass/ass-lines.ts';
import { clamp } from '#shared/numbers.ts';
import type { MotionLayer } from '#shared/project/project-types.ts';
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
/** libass draws a box behind such a text, in the outline's colour and with the outline's width as padding. */
export const BOX_STYLE = 'MotionBox';
/** Closes the tags of every event. */
const OUT = '\\fad(0,250)';
/** For an event that another one replaces: `OUT` would keep a short step from ever being seen. */
export const NO_FADE = '\\fad(0,0)';

const MOTION_ASS_LAYER = 3;
const MAX_REPEATS = 30;

/** The fields that are drawn. They are cleaned again here, so they may come from anywhere. */
export type MotionSpec = { [Field in Exclude<keyof MotionLayer, 'id' | 'kind'>]?: unknown };

export interface MotionOptions {
  playResX?: number;
  playResY?: number;
  /** The font of both styles. */
  family?: string;
  formatTime: (seconds: number) => string;
  escapeAssText?: (text: string) => string;
  /** The width of a text in `family`; without it widths are estimated. */
  measure?: ((text: string, px: number) => number) | null;
}

/** Seconds; the layer's own when left out. */
export interface EventTimes {
  start?: number;
  end?: number;
}

interface TextOptions extends EventTimes {
  /** In units, as `pad` and `outline`. */
  size?: number;
  color?: string;
  bold?: boolean;
  an?: number;
  tags?: string;
  /** The colour of a box that grows with the text. */
  box?: string;
  pad?: number;
  outline?: number;
}

export type Move = readonly [x1: number, y1: number, x2: number, y2: number, t1?: number, t2?: number];

export interface ShapeOptions extends EventTimes {
  color?: string;
  alpha?: string;
  /** With 7 the path's own 0, 0 lands on the place; with any other its box is aligned there. */
  an?: number;
  tags?: string;
  move?: Move;
}

export const clipRect = (x0: number, y0: number, x1: number, y1: number) =>
  whole`\\clip(${x0},${y0},${x1},${y1})`;

export const moveTag = ([x1, y1, x2, y2, t1 = 0, t2 = 300]: Move) =>
  `${whole`\\move(${x1},${y1},${x2},${y2}`},${t1},${t2})`;

/** The place of a text, unless its tags move it. */
export const placeTag = (x: number, y: number, tags: string) =>
  tags.includes('\\move(') ? '' : whole`\\pos(${x},${y})`;

/** Tag makers. Those that bring something in tell `entered` when they end. */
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
    /** For what is see-through: `\alpha` overrides a drawing's own. */
    fadeTo,
    /** For texts; a drawing moves by its `move` option. */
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

/** A kit with an event list of its own, and the end of the entry that was drawn with it so far. */
export function createMotionKit(layer: MotionSpec, options: MotionOptions) {
  const { playResX: W = 1080, playResY: H = 1920, formatTime, escapeAssText = String, measure } = options;
  const U = Math.min(W, H) / 1080;
  const [from, to] = [Number(layer.from), Number(layer.to)];
  const ms = Math.round((to - from) * 1000);
  const lines: readonly string[] = normalizeMotionLines(layer.lines, layer.template);
  const theme = MOTION_THEMES[normalizeMotionTheme(layer.theme)];
  const { ass } = colours;
  const events: string[] = [];
  let entryEnd = 0;

  /** Records when an entry animation ends, in milliseconds from the layer's start. */
  function entered(end: number): void {
    entryEnd = Math.max(entryEnd, Math.round(end) || 0);
  }

  /**
   * libass has no escape for a backslash: a doubled one shows twice, and still turns a following N into a line
   * break or a following override block into text. A word joiner behind a single one keeps it a plain sign.
   */
  const esc = (text = '') => escapeAssText(text).replaceAll('\\\\', '\\\u2060');

  const timesOf = (start = from, end = to) =>
    [formatTime(Math.max(from, start)), formatTime(Math.min(to, end))] as const;

  /** Writes one event of ready tags and a ready body, unless it would start after the layer. */
  function event(tags: string, body: string, { start, end }: EventTimes = {}, style = TEXT_STYLE): void {
    if (start !== undefined && start >= to) return;
    const [first, last] = timesOf(start, end);
    const text = `{${tags}${OUT}}${body}`;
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
    // libass places a drawing by its box, so the path's own origin has to go into the position.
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
    /** The theme's colour for something drawn straight on the video, where ink would vanish. */
    fill: theme === MOTION_THEMES.ink ? '#ffffff' : theme.bg,
    tail: layer.tail === 'down' ? ('down' as const) : null,
    masked: layer.masked === true,
    hide: (Array.isArray(layer.hide) ? layer.hide : []) as readonly unknown[],
    kicker: typeof layer.kicker === 'string' ? normalizeSetKicker(layer.kicker) : null,
    look: (['instagram', 'tiktok'] as const).find((look) => look === layer.look) ?? null,
    still: layer.still === true,
    text,
    shape,
    event,
    line: (index: number, fallback = '') => lines[index] ?? fallback,
    ...tagMakers(ms, entered),
    entered,
    span: (start?: number, end?: number) => timesOf(start, end).join(','),
    esc,
    events,
    /** The width of a text in the style's own font; for one with a `\fn` tag there is `textWidth`. */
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

/** One template's drawing. It depends on the kit alone: the engine may draw it several times. */
export type Drawing = (k: MotionKit) => void;

/** The times of an event that starts `at` milliseconds into the layer; without `length` it stays to the end. */
export function during(k: MotionKit, at: number, length?: number): EventTimes {
  const start = k.from + at / 1000;
  return { start, end: length === undefined ? k.to : k.from + (at + length) / 1000 };
}

/** The centre of something `w` wide, kept 10 units inside the frame's sides. */
export function inFrame(k: MotionKit, cx: number, w: number): number {
  const edge = 10 * k.U + w / 2;
  return clamp(cx, edge, k.W - edge);
}
