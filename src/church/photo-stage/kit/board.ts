/** Defines the size of the board, how values are rounded, and the simplest nodes and tweens. */
import { colorLuminance } from '#ass/ass-colour.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { roundTo } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { Palette, Rect, StageAspect, ThemeTokens } from '../plan/stage-plan.ts';
import type { Drawing, Ease, NodeSpec, NodeStyle, Tween, TweenProp } from '../stage-nodes.ts';

export const MARGIN = 96;
export const FULL_BOARD: Rect = { x: 0, y: 0, w: 1, h: 1 };

export const aspectOf = (value: unknown): StageAspect => (value === '16:9' ? '16:9' : '9:16');

export const boardOf = (aspect: StageAspect): Size =>
  aspect === '16:9' ? { width: 1920, height: 1080 } : { width: 1080, height: 1920 };

/** Rounds places to a tenth of a pixel and times to a millisecond, so that repeated builds are identical. */
export const r1 = (value: number) => roundTo(value, 1);
export const r3 = (value: number) => roundTo(value, 3);

export function pxRect({ x, y, w, h }: Rect, width: number, height: number): Box {
  return { x: r1(x * width), y: r1(y * height), w: r1(w * width), h: r1(h * height) };
}

export function outerOf(boxes: readonly Box[]): Box | null {
  if (boxes.length === 0) return null;
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  const right = Math.max(...boxes.map((box) => box.x + box.w));
  const bottom = Math.max(...boxes.map((box) => box.y + box.h));
  return { x, y, w: right - x, h: bottom - y };
}

/** Returns the theme's photo window, or null when photos fill the board. */
export function framedWindow(theme: ThemeTokens, aspect: StageAspect): Rect | null {
  const rect = theme.frameRect?.[aspect];
  const isFull = !rect || (rect.x <= 0.001 && rect.y <= 0.001 && rect.w >= 0.999 && rect.h >= 0.999);
  return isFull ? null : rect;
}

/** Returns the photo window in pixels. */
export function windowBox(theme: ThemeTokens, aspect: StageAspect): Box {
  const { width, height } = boardOf(aspect);
  return pxRect(framedWindow(theme, aspect) ?? FULL_BOARD, width, height);
}

export function withWindow(theme: ThemeTokens, aspect: StageAspect, rect: Rect): ThemeTokens {
  return { ...theme, frameRect: { ...theme.frameRect, [aspect]: rect } };
}

/** Returns the relative luminance. A value without six hexadecimal digits counts as light. */
function lumOf(hex: string): number {
  const digits = /^#?([0-9a-f]{6})$/i.exec(hex)?.[1];
  return digits ? colorLuminance(`#${digits}`) : 1;
}

export const hasDarkPaper = (palette: Palette) => lumOf(palette.paper) < 0.3;

export function placed({ x, y, w, h }: Box): NodeStyle {
  return { position: 'absolute', left: r1(x), top: r1(y), width: r1(w), height: r1(h) };
}

export function boxNode(key: string, box: Box, style: NodeStyle = {}, children?: NodeSpec[]): NodeSpec {
  return { key, tag: 'div', style: { ...placed(box), ...style }, children };
}

export const wholeOf = ({ width, height }: Size): Box => ({ x: 0, y: 0, w: width, h: height });

export function tween(
  key: string,
  prop: TweenProp,
  [from, to]: readonly [number, number],
  at: number,
  dur: number,
  ease: Ease = 'sine.inOut',
): Tween {
  return { key, prop, from, to, at: r3(at), dur: r3(dur), ease };
}

export const fadeIn = (key: string, at: number, dur: number, ease?: Ease) =>
  tween(key, 'opacity', [0, 1], at, dur, ease);
export const fadeOut = (key: string, at: number, dur: number, ease?: Ease) =>
  tween(key, 'opacity', [1, 0], at, dur, ease);

export function ruleNode(
  key: string,
  x: number,
  y: number,
  w: number,
  color: string,
  opacity = 1,
  thick = 2,
) {
  return boxNode(key, { x, y, w, h: thick }, { background: color, opacity });
}

/** Extends a line from its centre to both ends. */
const growTweens = (key: string, at: number, dur = 0.9) => [
  tween(key, 'clipInset', [0.5, 0], at, dur, 'expo.out'),
];

export function grownRule(node: NodeSpec, at: number, dur?: number): Drawing {
  return { nodes: [node], tweens: growTweens(node.key, at, dur) };
}

/** Moves nodes down. Tweens of `x` and `y` count from a node's place, so they stay unchanged. */
export function shiftTop(nodes: readonly NodeSpec[], dy: number): void {
  for (const { style } of nodes) style.top = r1(Number(style.top) + dy);
}

/** Puts drawings on top of each other, and skips missing ones. */
export function joined(...drawings: (Drawing | null | undefined)[]): Drawing {
  return {
    nodes: drawings.flatMap((drawing) => drawing?.nodes ?? []),
    tweens: drawings.flatMap((drawing) => drawing?.tweens ?? []),
  };
}

export const still = (...nodes: NodeSpec[]): Drawing => ({ nodes, tweens: [] });

/** Puts a drawing into one box that covers the board. */
export function grouped(key: string, board: Size, { nodes, tweens }: Drawing, style?: NodeStyle): Drawing {
  return { nodes: [boxNode(key, wholeOf(board), style, nodes)], tweens };
}
