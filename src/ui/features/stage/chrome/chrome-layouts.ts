// Approximate positions of the platforms' buttons and texts over an upright video on a phone.
import type { Box } from '#geometry/crop-framing.ts';
import type { StageTextRects } from '#subtitles/stage/stage-text-rects.ts';
import type { Platform, StagePlatform } from './guide-prefs.ts';
import { CHROME_TEXTS as T } from './ko-chrome.ts';

export type Glyph =
  | 'thumb'
  | 'heart'
  | 'comment'
  | 'bubble'
  | 'share'
  | 'send'
  | 'remix'
  | 'keep'
  | 'search'
  | 'camera'
  | 'more'
  | 'music'
  | 'disc';

/** `x` is a share of the view's width, `y` of its height. Sizes are shares of the width. */
export type ChromePart = { x: number; y: number } & (
  | { kind: 'glyph'; size: number; glyph: Glyph; flip?: true; count?: string }
  | { kind: 'avatar'; size: number; badge?: true }
  | { kind: 'text'; size: number; text: string; role?: 'button' | 'tab'; bold?: boolean; dim?: true }
  | { kind: 'bar'; w: number; h: number; played: number }
);

/** In shares of the frame. */
export interface Covered {
  top: number;
  bottom: number;
  right: number;
}

export const SHADES: Record<Platform, { top: number; bottom: number }> = {
  youtube: { top: 0.1, bottom: 0.24 },
  instagram: { top: 0.12, bottom: 0.26 },
  tiktok: { top: 0.12, bottom: 0.3 },
};

/** Share of the frame's height. A text's box is a little larger than its letters, so it may reach this far in. */
export const EDGE_TOLERANCE = 0.02;

/** Without a selected platform, the areas that any of them covers. */
export const COVERED: Record<StagePlatform, Covered> = {
  none: { top: 0.1, bottom: 0.2, right: 0.16 },
  youtube: { top: 0.08, bottom: 0.17, right: 0.16 },
  instagram: { top: 0.1, bottom: 0.19, right: 0.15 },
  tiktok: { top: 0.1, bottom: 0.2, right: 0.16 },
};

// ── Texts ───────────────────────────────────────────────────────────────────────────────────────────────

const letterWidth = (letter: string) =>
  letter === ' ' ? 0.26 : letter.codePointAt(0)! < 0x250 ? 0.56 : 0.88;

/** Estimates a text's width, in the same unit as `size`. */
export const chromeTextWidth = (text: string, size: number): number =>
  size * [...text].reduce((sum, letter) => sum + letterWidth(letter), 0);

function fittingStart(text: string, size: number, maxWidth: number): string {
  let kept = '';
  for (const letter of text) {
    if (kept && chromeTextWidth(kept + letter, size) > maxWidth) break;
    kept += letter;
  }
  return kept;
}

export function wrapChromeText(text: string, size: number, maxWidth: number, maxLines: number): string[] {
  const lines: string[] = [];
  let rest = text.replace(/\s+/g, ' ').trim();
  while (rest && lines.length < maxLines) {
    if (chromeTextWidth(rest, size) <= maxWidth) return [...lines, rest];
    if (lines.length === maxLines - 1)
      return [...lines, `${fittingStart(rest, size, maxWidth - chromeTextWidth('…', size)).trimEnd()}…`];
    const start = fittingStart(rest, size, maxWidth);
    const space = start.lastIndexOf(' ');
    const line = space > start.length / 2 ? start.slice(0, space) : start;
    lines.push(line.trim());
    rest = rest.slice(line.length).trim();
  }
  return lines;
}

// ── The platforms ───────────────────────────────────────────────────────────────────────────────────────

const TEXT = 0.037;
const LINE = 0.029;
const LEFT = 0.04;
const RAIL_X = 0.92;

const glyph = (name: Glyph, x: number, y: number, size = 0.066): ChromePart => ({
  kind: 'glyph',
  glyph: name,
  x,
  y,
  size,
});

/** The column of buttons on the right side. */
const rail = (top: number, step: number, buttons: [Glyph, string, flip?: true][]): ChromePart[] =>
  buttons.map(([name, count, flip], place) => ({
    kind: 'glyph',
    glyph: name,
    count,
    flip,
    x: RAIL_X,
    y: top + place * step,
    size: 0.07,
  }));

const captionLines = (caption: string, y: number, most: number): ChromePart[] =>
  wrapChromeText(caption, TEXT, 0.76, most).map((text, place) => ({
    kind: 'text',
    text,
    x: LEFT,
    y: y + place * LINE,
    size: TEXT,
  }));

const channelRow = (name: string, button: string, y: number): ChromePart[] => [
  { kind: 'avatar', x: 0.082, y, size: 0.084 },
  { kind: 'text', text: name, bold: true, x: 0.145, y, size: TEXT },
  { kind: 'text', text: button, role: 'button', x: 0.175 + chromeTextWidth(name, TEXT), y, size: 0.034 },
];

const soundRow = (y: number): ChromePart[] => [
  glyph('music', 0.057, y, 0.036),
  { kind: 'text', text: T.sound, x: 0.09, y, size: 0.033 },
];

const BAR: ChromePart = { kind: 'bar', x: 0, y: 0.996, w: 1, h: 0.007, played: 0.35 };

const LAYOUTS: Record<Platform, (channel: string, caption: string) => ChromePart[]> = {
  youtube: (channel, caption) => [
    glyph('search', 0.8, 0.045),
    glyph('more', RAIL_X, 0.045),
    ...rail(0.5, 0.09, [
      ['thumb', T.like],
      ['thumb', T.dislike, true],
      ['comment', T.comment],
      ['share', T.share],
      ['remix', T.remix],
    ]),
    glyph('disc', RAIL_X, 0.952, 0.09),
    ...channelRow(`@${channel}`, T.subscribe, 0.862),
    ...captionLines(caption, 0.914, 1),
    ...soundRow(0.956),
    BAR,
  ],
  instagram: (channel, caption) => [
    { kind: 'text', text: T.reels, bold: true, x: LEFT, y: 0.055, size: 0.058 },
    glyph('camera', RAIL_X, 0.055),
    ...rail(0.6, 0.092, [
      ['heart', T.like],
      ['bubble', T.comment],
      ['send', T.share],
    ]),
    glyph('more', RAIL_X, 0.876, 0.056),
    glyph('disc', RAIL_X, 0.95, 0.08),
    ...channelRow(channel, T.follow, 0.84),
    ...captionLines(caption, 0.889, 2),
    ...soundRow(0.956),
    BAR,
  ],
  tiktok: (channel, caption) => [
    { kind: 'text', text: T.following, role: 'tab', dim: true, bold: true, x: 0.35, y: 0.055, size: 0.044 },
    { kind: 'text', text: T.forYou, role: 'tab', bold: true, x: 0.53, y: 0.055, size: 0.044 },
    glyph('search', RAIL_X, 0.055),
    { kind: 'avatar', badge: true, x: RAIL_X, y: 0.47, size: 0.115 },
    ...rail(0.57, 0.092, [
      ['heart', T.like],
      ['bubble', T.comment],
      ['keep', T.keep],
      ['share', T.share],
    ]),
    glyph('disc', RAIL_X, 0.946, 0.105),
    { kind: 'text', text: channel, bold: true, x: LEFT, y: 0.835, size: 0.043 },
    ...captionLines(caption, 0.877, 2),
    ...soundRow(0.95),
    BAR,
  ],
};

export const chromeParts = (platform: Platform, channel: string, caption: string): ChromePart[] =>
  LAYOUTS[platform](channel, caption);

// ── What they hide ──────────────────────────────────────────────────────────────────────────────────────

/** Whether a text extends into the covered areas at the top and bottom. */
export const isHiddenBy = ({ top, bottom }: Covered, { y, h }: Box): boolean =>
  Math.max(top - y, y + h - (1 - bottom)) > EDGE_TOLERANCE;

/** The areas covered by the title and by all captions together, in shares of the frame. */
export function textRectSummary(
  rects: StageTextRects | null | undefined,
): Record<'title' | 'caption', Box | null> | null {
  if (!rects || !(rects.playRes.x > 0 && rects.playRes.y > 0)) return null;
  const { playRes, title, captions } = rects;
  const around = (boxes: readonly Box[]): Box | null => {
    if (boxes.length === 0) return null;
    const [x, y] = [Math.min(...boxes.map((box) => box.x)), Math.min(...boxes.map((box) => box.y))];
    const w = Math.max(...boxes.map((box) => box.x + box.w)) - x;
    const h = Math.max(...boxes.map((box) => box.y + box.h)) - y;
    return { x: x / playRes.x, y: y / playRes.y, w: w / playRes.x, h: h / playRes.y };
  };
  return {
    title: around(title ? [title] : []),
    caption: around(captions.filter(({ w, h }) => w > 0 && h > 0)),
  };
}
