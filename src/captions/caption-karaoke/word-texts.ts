/** The animations that keep time with the voice, as tags inside the caption's own event. */

import { graphemesOf } from '#shared/letters.ts';
import {
  type CaptionAnimation,
  normalizeCaptionAnimation,
  traitsOf,
} from '#shared/project/caption-animations.ts';
import type { CueAnimationOptions, LitWindow, WordTiming } from '#shared/render/caption-types.ts';
import { splitAssLines } from '../caption-line-split.ts';
import {
  BASE_SCALE,
  formatCueWords,
  inkOnBox,
  scaleTags,
  switchAt,
  toOverrideAlpha,
  toOverrideColor,
  transform,
  visibilityTags,
} from './cue-text.ts';
import { eventOffsetMs, litWindows } from './lit-windows.ts';

/** How a word grows when it is spoken, in milliseconds from its start. */
export const POP = { upMs: 80, scale: 112 };
export const BOUNCE = { upMs: 80, downMs: 180, scale: 118 };
const ELEVATE = { upMs: 120, settleMs: 200, scale: 110 };
const FADE_IN_MS = 120;
const NEON = { blur: 3, bord: 4 };
const TYPING_STEP_MS = 55;
/** A word that appears when it is spoken stands at least this long, however late in its caption it comes. */
const MIN_SHOWN_MS = 200;
/** What is left of a word's outline while a box lies behind it. */
const BOX_OUTLINE_RATIO = 0.3;

/** Every caption leaves with this fade. */
export const CUE_FADE_OUT_MS = 28;

const BASE = scaleTags(BASE_SCALE);
/** Takes no width, but keeps a line as high as its words ever get. */
const STRUT = `{\\fscx0\\fscy${ELEVATE.scale}}\\h`;

/** Fades of the caption's head, in milliseconds. */
export function getCuePrefixFade(animation: unknown): { inMs: number; outMs: number } {
  const { fadeInMs } = traitsOf(normalizeCaptionAnimation(animation));
  return { inMs: fadeInMs, outMs: CUE_FADE_OUT_MS };
}

/** The lit word's colour, as tags before and behind its other changes. */
function colourSwitch(lit: LitWindow | null | undefined, { baseColor, activeColor }: CueAnimationOptions) {
  const base = `\\c${toOverrideColor(baseColor)}`;
  if (!lit) return { on: base, off: '' };
  const active = `\\c${toOverrideColor(activeColor)}`;
  return {
    on: (lit.onMs > 0 ? base : '') + switchAt(lit.onMs, active),
    off: switchAt(lit.offMs, base),
  };
}

/** The word being read takes the active colour. */
export function formatKaraokeAssText(
  cueText: string,
  wordTimings: readonly WordTiming[],
  options: CueAnimationOptions,
): string {
  const lit = litWindows(wordTimings, options);
  return formatCueWords(cueText, options, ({ index, emphasised }) => {
    if (emphasised) return '';
    const { on, off } = colourSwitch(lit[index], options);
    return on + off;
  });
}

/** The word being read is larger. For cues whose words can't be drawn over the line. */
export function formatPopAssText(
  cueText: string,
  wordTimings: readonly WordTiming[],
  options: CueAnimationOptions,
): string {
  const windows = litWindows(wordTimings, options);
  const grown = scaleTags(POP.scale);
  return formatCueWords(cueText, options, ({ index }) => {
    const lit = windows[index];
    if (!lit) return lit === null ? BASE : '';
    const grow = lit.onMs > 0 ? BASE + transform(lit.onMs, lit.onMs + POP.upMs, grown) : grown;
    return grow + switchAt(lit.offMs, BASE);
  });
}

/** A word's outline thins in the very frames in which its box shows; the box itself is an event of its own. */
export function formatBoxAssText(
  cueText: string,
  wordTimings: readonly WordTiming[],
  options: CueAnimationOptions,
): string {
  const { eventStart, eventEnd, stream = false, outlineLayer } = options;
  const windows = litWindows(wordTimings, { eventStart, eventEnd, untilEnd: stream });
  const { bord, look } = outlineOf(options);
  // On a boxed caption, which has no word boxes, this would resize the card.
  if (bord === 0 || options.borderStyle === 3) return formatCueWords(cueText, options, () => '');
  const ink = inkOnBox(options);
  const plain = ink && `\\c${toOverrideColor(options.baseColor)}`;
  // The reset behind an emphasised word returns to the style's outline, not to the user's ring.
  const ring = outlineLayer ? look : '';
  return formatCueWords(cueText, options, ({ index, emphasised }) => {
    const lit = windows[index];
    if (stream && lit === undefined) return '';
    const thin = `\\bord${thinOutline(bord)}${emphasised ? '' : ink}`;
    const thick = `\\bord${bord}${emphasised ? '' : plain}`;
    if (!lit) return thick + ring;
    const on = lit.onCs * 10;
    const thinned = on > 0 ? thick + ring + switchAt(on, thin) : thin + ring;
    return thinned + (stream ? '' : switchAt(lit.offCs * 10, thick));
  });
}

export function thinOutline(width: number): number {
  return Math.max(1, Math.round(width * BOX_OUTLINE_RATIO));
}

/** What a word's outline returns to. The user's rings are opaque, the style's outline mostly isn't. */
function outlineOf({ outline = 8, outlineColor, outlineLayer }: CueAnimationOptions) {
  const [bord, alpha, color] = outlineLayer
    ? [outlineLayer.width, '&H00&', outlineLayer.color]
    : [outline, toOverrideAlpha(outlineColor), toOverrideColor(outlineColor)];
  return { bord, look: `\\3a${alpha}\\3c${color}` };
}

export type WordAnimation = Extract<
  CaptionAnimation,
  'bounce' | 'fade-in' | 'neon' | 'typing' | 'karaoke-bounce' | 'elevate'
>;

/** Tags on every word. Motions last their full time from the word's own start, however short the word is. */
export function formatWordAnimatedAssText(
  mode: WordAnimation,
  cueText: string,
  wordTimings: readonly WordTiming[],
  options: CueAnimationOptions,
): string {
  const { eventStart, eventEnd } = options;
  const windows = litWindows(wordTimings, options);
  const { hide, show } = visibilityTags(options);
  const goneMs = eventEnd === undefined ? Number.POSITIVE_INFINITY : eventOffsetMs(eventEnd, eventStart);
  const text = formatCueWords(cueText, options, ({ index, text: word, emphasised }) => {
    const timing = wordTimings[index];
    const on = timing && eventOffsetMs(timing.start, eventStart);
    const shownFrom = on === undefined ? undefined : Math.max(0, Math.min(on, goneMs - MIN_SHOWN_MS));
    const lit = windows[index];
    switch (mode) {
      case 'bounce':
        return BASE + bounce(on);
      case 'karaoke-bounce': {
        if (emphasised) return BASE + bounce(on);
        const colour = colourSwitch(lit, options);
        return BASE + colour.on + bounce(on) + colour.off;
      }
      case 'neon': {
        // What glows is the outline, which paints the box of a boxed caption: light letters would drown in it.
        if (options.borderStyle !== 3) return neon(lit, emphasised, options);
        const colour = colourSwitch(lit, options);
        return emphasised ? '' : colour.on + colour.off;
      }
      case 'fade-in':
        return shownFrom === undefined ? show : hide + transform(shownFrom, shownFrom + FADE_IN_MS, show);
      case 'elevate':
        return shownFrom === undefined ? show + BASE : elevate(shownFrom, hide, show);
      case 'typing': {
        if (shownFrom === undefined) return show;
        const off = Math.min(goneMs, eventOffsetMs(timing!.end, eventStart));
        return { letters: typing(word, shownFrom, off, hide, show) };
      }
    }
  });
  // Words that have not risen yet have no height, and a line of them would let the line above sink.
  if (mode !== 'elevate' || text === '') return text;
  return splitAssLines(text)
    .map((line) => line + STRUT)
    .join('\\N');
}

function bounce(on: number | undefined): string {
  if (on === undefined) return '';
  const top = on + BOUNCE.upMs;
  return transform(on, top, scaleTags(BOUNCE.scale)) + transform(top, on + BOUNCE.downMs, BASE);
}

function elevate(on: number, hide: string, show: string): string {
  const top = on + ELEVATE.upMs;
  return (
    `${hide}\\fscx${BASE_SCALE}\\fscy0` +
    transform(on, top, `${show}\\fscy${ELEVATE.scale}`) +
    transform(top, on + ELEVATE.settleMs, `\\fscy${BASE_SCALE}`)
  );
}

function neon(lit: LitWindow | null | undefined, emphasised: boolean, options: CueAnimationOptions): string {
  const { bord, look } = outlineOf(options);
  const rest = `\\blur0.35\\bord${bord}`;
  if (!lit) return rest + look;
  const glow = `\\blur${NEON.blur}\\bord${NEON.bord}`;
  const colour = emphasised ? '' : `\\3a&H00&\\3c${toOverrideColor(options.activeColor)}`;
  return (
    rest + look + switchAt(lit.onMs, glow + colour) + switchAt(lit.offMs, rest + (emphasised ? '' : look))
  );
}

/** The letters of a word come one by one, closer together when the word is short. */
function typing(word: string, on: number, off: number, hide: string, show: string) {
  const letters = graphemesOf(word);
  const step = Math.max(1, Math.min(TYPING_STEP_MS, Math.floor((off - on) / letters.length)));
  return letters.map((text, at) => {
    const ms = on + at * step;
    return { text, tags: (ms > 0 ? hide : '') + switchAt(ms, show) };
  });
}
