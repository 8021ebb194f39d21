/** The one entry for an animated caption: one cue, one decoration layer, any of the animations. */
import { CAPTION_BASE_TAGS } from '#ass/ass-text.ts';
import {
  type CaptionAnimation,
  normalizeCaptionAnimation,
  OVERLAY_ANIMATIONS,
  SLIDE_ANIMATIONS,
  traitsOf,
} from '#shared/project/caption-animations.ts';
import type { CueAnimation, CueAnimationOptions, Point, WordTiming } from '#shared/render/caption-types.ts';
import {
  BASE_SCALE,
  type CueTextOptions,
  formatCueWords,
  inkOnBox,
  scaleTags,
  transform,
} from './cue-text.ts';
import { formatOverlayBaseAssText } from './word-overlays.ts';
import {
  formatBoxAssText,
  formatKaraokeAssText,
  formatPopAssText,
  formatWordAnimatedAssText,
  thinOutline,
  type WordAnimation,
} from './word-texts.ts';

const BASE = scaleTags(BASE_SCALE);

type WordsWriter = (
  cueText: string,
  wordTimings: readonly WordTiming[],
  options: CueAnimationOptions,
) => string;

/**
 * How an animation is written: with tags on every word, which keep time with the voice, or with one group of tags for
 * the whole cue. The latter count from the event's start, so they can be set again later in it.
 */
type Drawing = { words: WordsWriter } | { cue: (options: CueAnimationOptions) => string };

const eachWord = (mode: WordAnimation): Drawing => ({
  words: (...cue) => formatWordAnimatedAssText(mode, ...cue),
});

/** The opening fade or the rise of the caption is all that is seen. */
const STILL: Drawing = { cue: () => '' };

const DRAWINGS: Record<Exclude<CaptionAnimation, 'none'>, Drawing> = {
  karaoke: { words: formatKaraokeAssText },
  pop: { words: formatPopAssText },
  box: { words: formatBoxAssText },
  'highlight-stream': {
    words: (text, timings, options) => formatBoxAssText(text, timings, { ...options, stream: true }),
  },
  bounce: eachWord('bounce'),
  'fade-in': eachWord('fade-in'),
  neon: eachWord('neon'),
  typing: eachWord('typing'),
  'karaoke-bounce': eachWord('karaoke-bounce'),
  elevate: eachWord('elevate'),
  'slide-up': STILL,
  'slide-up-group': STILL,
  'fade-in-group': STILL,
  'pop-group': { cue: () => transform(0, 120, scaleTags(112)) + transform(120, 220, BASE) },
  'stretch-group': { cue: () => `\\fscx0${transform(0, 220, `\\fscx${BASE_SCALE}`)}` },
  'bounce-group': {
    cue: () =>
      scaleTags(0) +
      transform(0, 140, scaleTags(118)) +
      transform(140, 230, scaleTags(96)) +
      transform(230, 300, BASE),
  },
  'elevate-group': { cue: () => `\\fscy70${transform(0, 260, `\\fscy${BASE_SCALE}`)}` },
  'box-line': {
    // The boxes lie under the whole cue, so its outline is thin throughout. A boxed caption has none of them.
    cue: (options) =>
      options.borderStyle === 3 ? '' : `\\bord${thinOutline(options.outline ?? 8)}${inkOnBox(options)}`,
  },
};

export function isSlideAnimation(animation: unknown): boolean {
  return SLIDE_ANIMATIONS.has(normalizeCaptionAnimation(animation));
}

/** The move of a rising cue; null without a place to rise to. */
export function buildRiseTag(animation: CaptionAnimation, anchor: Point | null | undefined): string | null {
  const { rise } = traitsOf(animation);
  if (!rise || !anchor || !Number.isFinite(anchor.x) || !Number.isFinite(anchor.y)) return null;
  const [x, y] = [Math.round(anchor.x), Math.round(anchor.y)];
  return `\\move(${x},${y + rise.px},${x},${y},0,${rise.ms})`;
}

/**
 * Whether a caption states its place. The copies under it stand at the same time and place, and the renderer would
 * push them apart. A slide never does: the renderer honours one position tag, and the move is one already.
 */
export function shouldPinCaptionPosition({
  outerLayerCount = 0,
  animation = 'none',
}: {
  outerLayerCount?: number;
  animation?: unknown;
}): boolean {
  return outerLayerCount > 0 && !isSlideAnimation(animation);
}

/** The words with their emphasis colours and nothing else. */
function formatPlainAssTextWithEmphasis(
  cueText: string,
  { restoreTags, ...options }: CueTextOptions & { restoreTags?: string },
): string {
  return formatCueWords(cueText, options, () => '', restoreTags);
}

export function formatCueAnimation(
  animation: unknown,
  cueText: string,
  wordTimings: readonly WordTiming[],
  options: CueAnimationOptions,
): CueAnimation {
  const mode = normalizeCaptionAnimation(animation);
  if (mode === 'none') return { text: null, mode, warnings: [] };
  if (SLIDE_ANIMATIONS.has(mode) && !buildRiseTag(mode, options.anchor)) {
    const fallback = mode === 'slide-up' ? 'fade-in' : 'fade-in-group';
    return { ...formatCueAnimation(fallback, cueText, wordTimings, options), warnings: ['anchor-missing'] };
  }
  const drawing = DRAWINGS[mode];
  if ('words' in drawing) {
    const body =
      OVERLAY_ANIMATIONS.has(mode) && options.wordOverlays
        ? formatOverlayBaseAssText(cueText, options.wordOverlays, options)
        : drawing.words(cueText, wordTimings, options);
    return { text: body, lead: '', body, mode, warnings: [] };
  }
  const group = drawing.cue(options);
  const body = formatPlainAssTextWithEmphasis(cueText, {
    ...options,
    restoreTags: CAPTION_BASE_TAGS + group,
  });
  const rise = buildRiseTag(mode, options.anchor);
  const tags = (rise ?? '') + group;
  const lead = body && tags && `{${tags}}`;
  return { text: lead + body, lead, body, mode, warnings: [], ...(rise !== null && { motion: group }) };
}
