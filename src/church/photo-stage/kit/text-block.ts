/**
 * Lays out texts on the board. Lines are broken here by an estimate of their width, and the page never breaks them
 * again. So building a film needs no fonts, and inexact estimates don't move anything.
 */
import { finiteNumber } from '#shared/numbers.ts';
import type { TextRole, TextUnit, ThemeTokens } from '../plan/stage-plan.ts';
import { fontValue } from '../stage-fonts.ts';
import type { Drawing, NodeSpec, NodeStyle, Tween } from '../stage-nodes.ts';
import { fadeIn, r1, r3, tween } from './board.ts';
import { fillLines, HANGUL, lengthOf, paragraphsOf, splitText } from './split-text.ts';

/** Smallest font sizes in pixels, whatever the theme says. */
export const FLOOR: Record<TextRole, number> = { big: 96, mid: 56, small: 40, micro: 30 };
const LEADING: Record<TextRole, number> = { big: 1.14, mid: 1.56, small: 1.38, micro: 1.3 };

const RISE_PX = 10;
const RISE_DUR = 0.8;
const FADE_DUR = 0.7;
export const PHOTO_SHADOW = '0 2px 18px rgba(0, 0, 0, 0.35)';

/** Widths of characters in em. All others count as 0.55. */
const WIDTHS: readonly [RegExp, number][] = [
  [/\s/, 0.3],
  [/[\p{Script=Hangul}\p{Script=Han}]/u, 0.96],
  [/[0-9]/, 0.6],
  [/[A-Z]/, 0.68],
];

type FontUse = TextRole | 'verse' | 'num';

export const sizeOf = (theme: ThemeTokens, role: TextRole) =>
  Math.max(FLOOR[role], finiteNumber(theme.sizes[role]) ?? 0);

export const leadingOf = (role: TextRole) => LEADING[role];

export function familyOf({ fonts }: ThemeTokens, use: FontUse): string {
  if (use === 'big') return fonts.big;
  if (use === 'verse') return fonts.verse || fonts.big;
  return (use === 'num' && fonts.num) || fonts.small || fonts.big;
}

export function textWidth(text: string, size: number, tracking = 0): number {
  let ems = 0;
  for (const character of text)
    ems += (WIDTHS.find(([kind]) => kind.test(character))?.[1] ?? 0.55) + tracking;
  return ems * size;
}

/**
 * Breaks text into as few lines as possible, with similar lengths, so that the last line never has a single short word.
 */
export function wrap(text: string, size: number, width: number, unit: TextUnit, tracking = 0): string[][] {
  const lines = paragraphsOf(text).flatMap((words) => {
    const linesAt = (room: number) => fillLines(words, (line) => textWidth(line, size, tracking) <= room);
    const widest = linesAt(width);
    if (widest.length === 1) return widest;
    let [low, high] = [0, width];
    for (let step = 0; step < 18; step++) {
      const middle = (low + high) / 2;
      if (linesAt(middle).length > widest.length) low = middle;
      else high = middle;
    }
    return linesAt(high);
  });
  return lines.flatMap((line) => splitText(line, unit, lengthOf(line)));
}

function riseTweens(key: string, at: number): Tween[] {
  return [fadeIn(key, at, FADE_DUR, 'power2.out'), tween(key, 'y', [RISE_PX, 0], at, RISE_DUR, 'power3.out')];
}

export interface TextLook {
  unit?: TextUnit;
  use?: FontUse;
  x: number;
  y: number;
  width: number;
  align?: 'left' | 'center' | 'right';
  /** The part of the block that `y` refers to. */
  anchor?: 'top' | 'middle' | 'bottom';
  color: string;
  /** Time at which the text begins to appear. Without it, the text is visible from the first frame. */
  at?: number | null;
  /** Seconds between two fragments. */
  stagger?: number;
  /** Letter spacing in em. */
  tracking?: number;
  size?: number;
  lead?: number;
  opacity?: number;
  shadow?: string;
}

interface TextBlockInput extends TextLook {
  key: string;
  text: string;
  /** Key of the text in the plan. */
  textKey?: string;
  role: TextRole;
  theme: ThemeTokens;
}

export interface TextBlock extends Drawing {
  node: NodeSpec;
  top: number;
  height: number;
  lines: number;
  /** Time at which the last fragment has appeared, or 0 for text that doesn't move in. */
  last: number;
}

const ANCHOR_SHARES = { top: 0, middle: 0.5, bottom: 1 };
/** Lines are flex rows, so that a line wider than estimated extends to the left instead of leaving the board. */
const ALIGNMENTS: Record<string, NodeStyle> = {
  center: { display: 'flex', justifyContent: 'center' },
  right: { display: 'flex', justifyContent: 'flex-end' },
};

function lineNode(key: string, fragments: string[], unit: TextUnit, style: NodeStyle): NodeSpec {
  const line: NodeSpec = { key, tag: 'div', cls: 't-line', style };
  if (unit === 'line') return { ...line, text: fragments[0] };
  const children = fragments.map((text, index): NodeSpec => {
    const marginRight = unit === 'word' && index < fragments.length - 1 ? '0.3em' : undefined;
    const width = text === ' ' ? '0.3em' : undefined;
    const style = { display: 'inline-block', marginRight, width };
    return { key: `${key}-w${index}`, tag: 'span', cls: 't-word', style, text };
  });
  return { ...line, children };
}

export function textBlock(input: TextBlockInput): TextBlock {
  const { key, text, role, theme, width, align = 'left', at = null, tracking = 0, opacity = 1 } = input;
  const size = Math.max(FLOOR[role], input.size ?? sizeOf(theme, role));
  const lead = input.lead ?? LEADING[role];
  const unit = input.unit === 'char' && HANGUL.test(text) ? 'word' : (input.unit ?? 'word');
  const stagger = input.stagger ?? (unit === 'line' ? 0.16 : 0.07);

  const lineHeight = r1(size * lead);
  const lineStyle = { height: lineHeight, whiteSpace: 'nowrap', ...ALIGNMENTS[align] };
  const lines = wrap(text, size, width, unit, tracking).map((fragments, index) =>
    lineNode(`${key}-l${index}`, fragments, unit, lineStyle),
  );
  const fragments = lines.flatMap((line) => line.children ?? [line]);
  const height = r1(lines.length * lineHeight);
  const top = r1(input.y - height * ANCHOR_SHARES[input.anchor ?? 'top']);

  const node: NodeSpec = {
    key,
    tag: 'div',
    cls: `t t-${role}`,
    style: {
      position: 'absolute',
      left: r1(input.x),
      top,
      width: r1(width),
      fontFamily: fontValue(familyOf(theme, input.use ?? role)),
      fontSize: size,
      lineHeight: lead,
      fontWeight: 400,
      color: input.color,
      textAlign: align,
      letterSpacing: tracking === 0 ? undefined : `${tracking}em`,
      opacity: opacity < 1 ? opacity : undefined,
      textShadow: input.shadow,
    },
    children: lines,
    data: typeof input.textKey === 'string' && input.textKey ? { k: input.textKey } : undefined,
  };
  const tweens =
    at === null ? [] : fragments.flatMap((each, index) => riseTweens(each.key, at + index * stagger));
  const last = at === null ? 0 : r3(at + Math.max(0, fragments.length - 1) * stagger + RISE_DUR);
  return { node, nodes: [node], tweens, top, height, lines: lines.length, last };
}

/** Returns the top of the highest block and the bottom of the lowest. */
export function textSpan(blocks: readonly TextBlock[]): { top: number; bottom: number } {
  return {
    top: Math.min(...blocks.map(({ top }) => top)),
    bottom: Math.max(...blocks.map(({ top, height }) => top + height)),
  };
}
