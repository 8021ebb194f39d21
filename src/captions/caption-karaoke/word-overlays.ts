/**
 * Draws the spoken word a second time above the caption. If a word grew inside its line, the renderer would lay out the
 * line again and push the other words around. So the line only hides the word, in exactly the frames that show its
 * copy.
 */
import { CAPTION_BASE_TAGS } from '#ass/ass-text.ts';
import { type CaptionAnimation, OVERLAY_ANIMATIONS } from '#shared/project/captions/caption-animations.ts';
import type {
  CueAnimationOptions,
  WordGeometry,
  WordOverlayEntry,
  WordTiming,
} from '#shared/render/caption-types.ts';
import { formatPos } from '../caption-line-split.ts';
import {
  BASE_SCALE,
  emphasisOpener,
  emphasisRanges,
  formatCueWords,
  overlaps,
  scaleTags,
  switchAt,
  toOverrideColor,
  transform,
  visibilityTags,
} from './cue-text.ts';
import { type EventWindow, litWindows, writtenEventStartCs } from './lit-windows.ts';
import { layoutCueWords, type PlacedToken } from './word-layout.ts';
import { BOUNCE, CUE_FADE_OUT_MS, POP } from './word-texts.ts';

/** One entry for each word of the cue; null for a word that isn't highlighted. */
export type WordOverlayPlan = (WordOverlayEntry | null)[];

const MAX_SCALE_X = 112;
const MAX_SCALE_Y = 118;

/**
 * How wide a word may grow from its centre: into a quarter of the gap on each side. With half of the gap, the word's
 * outline would touch its neighbour. The result is rounded down to stay below that limit.
 */
export function overlayScaleX(width: number, gaps: readonly number[]): number {
  const room = gaps.map((gap) => BASE_SCALE * (1 + Math.max(0, gap) / 2 / width));
  const scale = Math.min(MAX_SCALE_X, ...(width > 0 ? room : []));
  return Math.max(BASE_SCALE, Math.floor(scale * 10 + 1e-9) / 10);
}

/** The white space between a word and its neighbour, or the free space at the end of the line. */
function gapTo(tokens: PlacedToken[], at: number, step: -1 | 1, edgeSpace: number) {
  const hasNeighbour = tokens[at + 2 * step]?.word;
  return hasNeighbour ? tokens[at + step]!.width : edgeSpace;
}

/**
 * Null when the places of the words can't be computed. Without `edgeSpace`, words at the ends of a line may grow
 * into half of the space that is left to the frame's edge.
 */
export function planWordOverlays(
  cueText: string,
  wordTimings: readonly WordTiming[],
  { eventStart, eventEnd, edgeSpace, ...geometry }: WordGeometry & EventWindow & { edgeSpace?: number },
): WordOverlayPlan | null {
  const { playResX = 1080 } = geometry;
  // Characters that are missing in the font are drawn in another font with unknown widths.
  if (!geometry.measureAdvance?.covers(cueText)) return null;
  const layout = layoutCueWords(cueText, geometry);
  if (!layout) return null;
  const windows = litWindows(wordTimings, { eventStart, eventEnd });
  const eventStartCs = writtenEventStartCs(eventStart);
  const lastCs =
    eventEnd === undefined ? Number.POSITIVE_INFINITY : Math.round(eventEnd * 100) - eventStartCs;

  const plan: WordOverlayPlan = [];
  for (const { top, tokens } of layout.lines) {
    for (const [at, { text, from, to, word, x, width }] of tokens.entries()) {
      if (!word) continue;
      const lit = windows[plan.length];
      if (!lit) {
        plan.push(null);
        continue;
      }
      const gaps = [
        gapTo(tokens, at, -1, edgeSpace ?? 2 * x),
        gapTo(tokens, at, 1, edgeSpace ?? 2 * (playResX - x - width)),
      ];
      // A word whose highlight ends during the caption's fade-out keeps its copy to the end, and both fade together.
      const fadeOut = lit.offCs > lastCs - CUE_FADE_OUT_MS / 10;
      const offCs = fadeOut ? lastCs : lit.offCs;
      plan.push({
        text,
        from,
        to,
        cx: x + width / 2,
        // The middle of the line's height, not of the visible letters, because `\an5` centres lines.
        cy: top + layout.lineHeight / 2,
        scaleX: overlayScaleX(width, gaps),
        startCs: eventStartCs + lit.onCs,
        endCs: eventStartCs + offCs,
        onMs: lit.onCs * 10,
        offMs: offCs * 10,
        fadeOut,
      });
    }
  }
  return plan;
}

/** The caption's own text, in which the places of redrawn words are hidden. */
export function formatOverlayBaseAssText(
  cueText: string,
  plan: WordOverlayPlan,
  options: CueAnimationOptions,
): string {
  const { hide, show } = visibilityTags(options);
  return formatCueWords(cueText, options, ({ index }) => {
    const entry = plan[index];
    if (!entry) return show;
    return (entry.onMs > 0 ? show : '') + switchAt(entry.onMs, hide) + switchAt(entry.offMs, show);
  });
}

/** Tags for a word that jumps up and settles. In a short time window the whole movement runs faster. */
export function overlayBounceTags(windowMs: number, peakScaleX: number): string {
  const end = Math.min(BOUNCE.downMs, Math.round(windowMs));
  const top = Math.max(1, Math.min(BOUNCE.upMs, Math.round((windowMs * BOUNCE.upMs) / BOUNCE.downMs)));
  return transform(0, top, peakTags(peakScaleX)) + transform(top, end, scaleTags(BASE_SCALE));
}

const peakTags = (scaleX: number) => `\\fscx${scaleX}\\fscy${MAX_SCALE_Y}`;

interface WordOverlayEvent {
  start: number;
  end: number;
  /** The tags for position and alignment. `text` doesn't contain them. */
  pos: string;
  text: string;
}

type OverlayOptions = Pick<
  CueAnimationOptions,
  | 'emphasisKeywords'
  | 'target'
  | 'activeColor'
  | 'borderStyle'
  | 'escapeAssText'
  | 'getAssOverrideColor'
  | 'emphasisTags'
> & {
  /** The highlighted word gets the active colour in every animation. */
  tint?: boolean;
};

export function formatWordOverlays(
  mode: CaptionAnimation,
  cueText: string,
  plan: WordOverlayPlan | null,
  options: OverlayOptions,
): WordOverlayEvent[] {
  if (!plan || !OVERLAY_ANIMATIONS.has(mode)) return [];
  const { target = 'caption', tint = false, escapeAssText } = options;
  const marks = emphasisRanges(cueText, options.emphasisKeywords, target);
  const active = tint || mode === 'karaoke-bounce' ? `\\c${toOverrideColor(options.activeColor)}` : '';
  // The caption already draws its translucent background box. A second one would darken the word's place.
  const noBox = options.borderStyle === 3 ? '\\3a&HFF&\\4a&HFF&' : '';
  return plan
    .filter((entry) => entry !== null)
    .map((entry) => {
      const mark = marks.find((range) => overlaps(entry, range));
      const colour = mark ? emphasisOpener(mark, options) : active;
      const growth =
        mode === 'pop'
          ? transform(0, POP.upMs, peakTags(entry.scaleX))
          : overlayBounceTags((entry.endCs - entry.startCs) * 10, entry.scaleX);
      const fade = entry.fadeOut ? `\\fad(0,${CUE_FADE_OUT_MS})` : '';
      return {
        start: entry.startCs / 100,
        end: entry.endCs / 100,
        pos: `{\\an5\\pos(${formatPos(entry.cx)},${formatPos(entry.cy)})}`,
        text: `{${fade}${CAPTION_BASE_TAGS}}{${colour}${noBox}${growth}}${escapeAssText(entry.text)}`,
      };
    });
}
