/** Animations that follow the voice, written as tags inside the caption's own event. */

import { graphemesOf } from '#shared/letters.ts';
import { type CaptionAnimation, traitsOf } from '#shared/project/captions/caption-animations.ts';
import type { CueAnimationOptions, LitWindow, WordTiming } from '#shared/render/caption-types.ts';
import { splitAssLines } from '../caption-line-split.ts';
import {
  BASE_SCALE,
  formatCueWords,
  inkOnBox,
  scaleTags,
  shadowAlpha,
  switchAt,
  toOverrideAlpha,
  toOverrideColor,
  transform,
  visibilityTags,
} from './cue-text.ts';
import { eventOffsetMs, litWindows, writtenEventStartCs } from './lit-windows.ts';

/** How a word grows when it is spoken: milliseconds from its start, and the scale in percent. */
export const POP = { upMs: 80, scale: 112 };
export const BOUNCE = { upMs: 80, downMs: 180, scale: 118 };
const ELEVATE = { upMs: 120, settleMs: 200, scale: 110 };
const FADE_IN_MS = 120;
const NEON = { blur: 3, bord: 4 };
const TYPING_STEP_MS = 55;
/** The least time for which a word is visible that appears when it is spoken, even at the end of its caption. */
const MIN_SHOWN_MS = 200;
/** The share of a word's outline that remains while a box lies behind it. */
const BOX_OUTLINE_RATIO = 0.3;

/** The length of every caption's fade-out. */
export const CUE_FADE_OUT_MS = 28;

const BASE = scaleTags(BASE_SCALE);
/** An invisible space of no width that keeps a line at the full height of its words. */
const STRUT = `{\\fscx0\\fscy${ELEVATE.scale}}\\h`;

/**
 * Whether a caption belongs to the film's first picture. Platforms take that one as the cover, so the caption is visible
 * there at once, without an entrance.
 */
export const opensFilm = (eventStart?: number): boolean =>
  eventStart !== undefined && writtenEventStartCs(eventStart) === 0;

/** The fade-in and fade-out at the beginning of a caption's text, in milliseconds. */
export function getCuePrefixFade(
  animation: CaptionAnimation,
  eventStart?: number,
): { inMs: number; outMs: number } {
  return { inMs: opensFilm(eventStart) ? 0 : traitsOf(animation).fadeInMs, outMs: CUE_FADE_OUT_MS };
}

/** The tags that give a highlighted word its colour and take it back. */
function colourSwitch(lit: LitWindow | null | undefined, { baseColor, activeColor }: CueAnimationOptions) {
  const base = `\\c${toOverrideColor(baseColor)}`;
  if (!lit) return { on: base, off: '' };
  const active = `\\c${toOverrideColor(activeColor)}`;
  return {
    on: (lit.onMs > 0 ? base : '') + switchAt(lit.onMs, active),
    off: switchAt(lit.offMs, base),
  };
}

/** Gives the spoken word the active colour. */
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

/** Enlarges the spoken word inside its line. Used when the word can't be drawn a second time above the caption. */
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

/** Thins a word's outline in exactly the frames in which its box is visible. The box itself is a separate event. */
export function formatBoxAssText(
  cueText: string,
  wordTimings: readonly WordTiming[],
  options: CueAnimationOptions,
): string {
  const { eventStart, eventEnd, stream = false, outlineLayer } = options;
  const windows = litWindows(wordTimings, { eventStart, eventEnd, untilEnd: stream });
  const { bord, look } = outlineOf(options);
  // A caption with a background box has no word boxes, and a thinner outline would make its background smaller.
  if (bord === 0 || options.borderStyle === 3) return formatCueWords(cueText, options, () => '');
  // The dark shadow would blur dark letters.
  const ink = inkOnBox(options) && `${inkOnBox(options)}\\4a&HFF&`;
  const plain = ink && `\\c${toOverrideColor(options.baseColor)}\\4a${shadowAlpha(options)}`;
  // The reset after an emphasised word returns to the style's outline, so the user's own outline is set again.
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

/** The outline to which a word returns. The user's outlines are opaque, that of the style is usually translucent. */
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

/**
 * Puts the tags of an animation on every word. Each movement takes its full time from the word's start, however short
 * the word is.
 */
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
    const isThere = on === undefined || (index === 0 && opensFilm(eventStart));
    const shownFrom = isThere ? undefined : Math.max(0, Math.min(on, goneMs - MIN_SHOWN_MS));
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
        // The glow is drawn with the outline. In a caption with a background box that would colour the box, and make
        // light letters unreadable.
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
  // Hidden words have no height, so a line of them would let the line above sink down.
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

/** Shows the letters of a word one by one, faster when the word is short. */
function typing(word: string, on: number, off: number, hide: string, show: string) {
  const letters = graphemesOf(word);
  const step = Math.max(1, Math.min(TYPING_STEP_MS, Math.floor((off - on) / letters.length)));
  return letters.map((text, at) => {
    const ms = on + at * step;
    return { text, tags: (ms > 0 ? hide : '') + switchAt(ms, show) };
  });
}
