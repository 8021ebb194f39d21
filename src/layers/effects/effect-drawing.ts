/** Writes the parts of an effect as subtitle events. Lengths are in pixels of the document's grid. */
import { alphaText, getAssOverrideColor } from '#ass/ass-colour.ts';
import { shapeStyleLine } from '#ass/ass-lines.ts';
import { dialogueLine } from '#ass/ass-text.ts';
import { clamp } from '#shared/numbers.ts';
import type { Random, Range } from './seeded-random.ts';
import { whole, type XY } from './shapes.ts';

export const EFFECT_STYLE_NAME = 'EffectLines';
export const EFFECT_STYLE = shapeStyleLine(EFFECT_STYLE_NAME, '&H00FFFFFF', '&H00000000');

export const FLICKER_MS = 80;
/** Number of drawings that alternate in a flicker. */
export const VARIANTS = 3;

/** The area, time and settings for drawing an effect. */
export interface Scene {
  from: number;
  to: number;
  W: number;
  H: number;
  /** The unit of lengths: 1/1080 of the frame's shorter side. */
  U: number;
  cx: number;
  cy: number;
  /** As `#rrggbb`: the chosen colour, or the effect's own. */
  tint: string;
  random: Random;
  /** Loops stop after this many events. */
  maxEvents: number;
}

/** One event of an effect. Without times, it lasts as long as the scene. */
export interface Part {
  start?: number;
  end?: number;
  text: string;
}

export type Recipe = (scene: Scene) => Part[];

type Place = { pos: XY; move?: never } | { move: readonly [from: XY, to: XY]; pos?: never };

export type Drawing = Place & {
  path: string;
  /** As `#rrggbb`. */
  color: string;
  opacity?: number;
  /** Rotation in degrees and scale in percent, at the event's start and end. */
  rot?: Range;
  scale?: Range;
  blur?: number;
  /** Durations of fading in and out, in milliseconds. */
  fade?: Range;
  /** Width of an outline in the same colour. */
  border?: number;
  fill?: false;
  /** 7: the path's origin (0, 0) is at the position. Otherwise the middle of its box is. */
  an?: 7;
  org?: XY;
  tags?: string;
};

/** For paths in the frame's own coordinates. */
export const ON_FRAME = { an: 7, pos: [0, 0] } as const;

export const ass = (hex: string) => getAssOverrideColor(hex);
export const alpha = (opacity: number) => alphaText(Math.round((1 - clamp(opacity, 0, 1)) * 255));
export const sized = (percent: number) => whole`\\fscx${percent}\\fscy${percent}`;

/** Changes the size in several steps, each reached at its millisecond. */
export function growing(start: number, ...steps: [ms: number, percent: number][]): string {
  const changes = steps.map(
    ([ms, percent], index) => `${whole`\\t(${steps[index - 1]?.[0] ?? 0},${ms},`}${sized(percent)})`,
  );
  return sized(start) + changes.join('');
}

export const durationMs = ({ from, to }: Pick<Scene, 'from' | 'to'>) => Math.round((to - from) * 1000);

export const effectLine = (start: number, end: number, text: string) =>
  dialogueLine({ layer: 0, start, end, style: EFFECT_STYLE_NAME, text });

/** libass places a drawing by its box, so the path is moved until its box begins at (0, 0). */
export function normalizePath(path: string): { path: string; least: XY } {
  const number = /-?\d+(?:\.\d+)?/g;
  const values = (path.match(number) ?? []).map(Number);
  const leastOf = (axis: number) => Math.min(...values.filter((_, index) => index % 2 === axis));
  const least: XY = [leastOf(0), leastOf(1)];
  let index = 0;
  return { path: path.replace(number, (value) => whole`${Number(value) - least[index++ % 2]!}`), least };
}

function placeTag({ pos, move }: Place, [dx, dy]: XY = [0, 0]): string {
  const at = ([x, y]: XY) => whole`${x + dx},${y + dy}`;
  return move ? `\\move(${at(move[0])},${at(move[1])})` : `\\pos(${at(pos)})`;
}

const changing = ([from, to]: Range, tag: (value: number) => string) =>
  tag(from) + (from === to ? '' : `\\t(${tag(to)})`);

export function drawing(spec: Drawing, start?: number, end?: number): Part {
  const { an, org, color, opacity = 1, border, rot, scale, blur, fade } = spec;
  const { path, least } = normalizePath(spec.path);
  const tags = [
    `\\an${an ?? 5}${placeTag(spec, an && least)}`,
    org && whole`\\org(${org[0]},${org[1]})`,
    '\\p1',
    spec.fill === false ? '\\1a&HFF&' : `\\1c${ass(color)}\\1a${alpha(opacity)}`,
    border && `${whole`\\bord${border}`}\\3c${ass(color)}\\3a${alpha(opacity)}`,
    rot && changing(rot, (degrees) => whole`\\frz${degrees}`),
    scale && changing(scale, sized),
    blur && whole`\\blur${blur}`,
    fade && whole`\\fad(${fade[0]},${fade[1]})`,
    spec.tags,
  ];
  return { start, end, text: `{${tags.filter(Boolean).join('')}}${path}{\\p0}` };
}

/** Draws a bold letter with a black outline. */
export function glyph(
  spec: Place & { text: string; size: number; color: string; border: number; tags: string },
  start?: number,
  end?: number,
): Part {
  const look = `${whole`\\fs${spec.size}`}\\b1\\1c${ass(spec.color)}${whole`\\bord${spec.border}`}\\3c&H000000&\\shad0`;
  return { start, end, text: `{\\an5${placeTag(spec)}\\fnPretendard${look}${spec.tags}}${spec.text}` };
}

/**
 * Alternates between several drawings within one event. Each switch takes a millisecond, because libass would spread a
 * transition without a duration over the whole event.
 */
export function flicker(
  variant: number,
  ms: number,
  { stepMs = FLICKER_MS, variants = VARIANTS, opacity = 1 } = {},
): string {
  const shows = (slice: number) => slice % variants === variant;
  let tags = shows(0) ? '' : '\\alpha&HFF&';
  for (let slice = 1; slice < Math.ceil(ms / stepMs); slice += 1) {
    if (shows(slice) === shows(slice - 1)) continue;
    const at = Math.round(slice * stepMs);
    tags += `\\t(${at},${at + 1},\\alpha${alpha(shows(slice) ? opacity : 0)})`;
  }
  return tags;
}

export function fadeEvents(events: string[], opacity: number): string[] {
  if (opacity >= 1) return events;
  const faded = (transparency: number) => alphaText(Math.round(255 - (255 - transparency) * opacity));
  return events.map((event) =>
    event
      .replace(/(\\(?:alpha|[1-4]a))&H([\dA-F]{2})&/g, (_, tag, hex) => tag + faded(Number.parseInt(hex, 16)))
      .replace('{', () => `{\\alpha${faded(0)}`),
  );
}
