/**
 * The word being read, drawn a second time above the caption. Growing a word inside its line would make the
 * renderer lay the line out again and push the neighbours about with every word. So the line only hides the word,
 * in the very frames in which its copy stands in its place.
 */
import { CAPTION_BASE_TAGS } from '#ass/ass-text.ts';
import { type CaptionAnimation, OVERLAY_ANIMATIONS } from '#shared/project/caption-animations.ts';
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

/** One entry per word of the cue, null for a word that is not lit. */
export type WordOverlayPlan = (WordOverlayEntry | null)[];

const MAX_SCALE_X = 112;
const MAX_SCALE_Y = 118;

/**
 * How wide a word may grow about its centre: into a quarter of each gap. With its outline, one that took half would
 * read as one word with its neighbour. Rounded down, because rounding up could cross that line.
 */
export function overlayScaleX(width: number, gaps: readonly number[]): number {
  const room = gaps.map((gap) => BASE_SCALE * (1 + Math.max(0, gap) / 2 / width));
  const scale = Math.min(MAX_SCALE_X, ...(width > 0 ? room : []));
  return Math.max(BASE_SCALE, Math.floor(scale * 10 + 1e-9) / 10);
}

/** The white space beside a word that has a neighbour there, else the free space at the line's edge. */
function gapTo(tokens: PlacedToken[], at: number, step: -1 | 1, edgeSpace: number | undefined) {
  const hasNeighbour = tokens[at + 2 * step]?.word;
  return hasNeighbour ? tokens[at + step]!.width : edgeSpace;
}

/** Null when the places can't be measured. Without `edgeSpace` a word at a line's end may grow freely there. */
export function planWordOverlays(
  cueText: string,
  wordTimings: readonly WordTiming[],
  { eventStart, eventEnd, edgeSpace, ...geometry }: WordGeometry & EventWindow & { edgeSpace?: number },
): WordOverlayPlan | null {
  // What the font lacks is drawn in another one, with other widths.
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
      const gaps = [gapTo(tokens, at, -1, edgeSpace), gapTo(tokens, at, 1, edgeSpace)];
      // A word that would go back into the line while the caption fades out stays to the end and fades with it.
      const fadeOut = lit.offCs > lastCs - CUE_FADE_OUT_MS / 10;
      const offCs = fadeOut ? lastCs : lit.offCs;
      plan.push({
        text,
        from,
        to,
        cx: x + width / 2,
        // The middle of the line, not of the ink: that is what \an5 centres.
        cy: top + layout.lineHeight / 2,
        scaleX: overlayScaleX(
          width,
          gaps.filter((gap) => gap !== undefined),
        ),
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

/** The caption line under the overlays. */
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

/** A window that is too short for the bounce holds all of it, only faster. */
export function overlayBounceTags(windowMs: number, peakScaleX: number): string {
  const end = Math.min(BOUNCE.downMs, Math.round(windowMs));
  const top = Math.max(1, Math.min(BOUNCE.upMs, Math.round((windowMs * BOUNCE.upMs) / BOUNCE.downMs)));
  return transform(0, top, peakTags(peakScaleX)) + transform(top, end, scaleTags(BASE_SCALE));
}

const peakTags = (scaleX: number) => `\\fscx${scaleX}\\fscy${MAX_SCALE_Y}`;

interface WordOverlayEvent {
  start: number;
  end: number;
  /** The position group; `text` is decorated without it. */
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
  /** The lit word takes the active colour in every animation. */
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
  // A second translucent box would darken the word's place.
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
