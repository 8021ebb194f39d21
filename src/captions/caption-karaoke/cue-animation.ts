/** Writes the animated text of a caption: one cue in one decoration layer, with any of the animations. */
import { CAPTION_BASE_TAGS } from '#ass/ass-text.ts';
import {
  type CaptionAnimation,
  OVERLAY_ANIMATIONS,
  SLIDE_ANIMATIONS,
  traitsOf,
} from '#shared/project/captions/caption-animations.ts';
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
  opensFilm,
  thinOutline,
  type WordAnimation,
} from './word-texts.ts';

const BASE = scaleTags(BASE_SCALE);
const peakOf = (animation: CaptionAnimation) => scaleTags(traitsOf(animation).peakScale ?? BASE_SCALE);

type WordsWriter = (
  cueText: string,
  wordTimings: readonly WordTiming[],
  options: CueAnimationOptions,
) => string;

/**
 * How an animation is written. `words` puts tags on every word, timed by the voice. `cue` puts one group of tags before
 * the whole cue; their times count from the event's start, so the group may be repeated later in the text.
 */
type Drawing = { words: WordsWriter } | { cue: (options: CueAnimationOptions) => string };

const eachWord = (mode: WordAnimation): Drawing => ({
  words: (...cue) => formatWordAnimatedAssText(mode, ...cue),
});

/** Animations without tags here, because they consist only of the caption's fade-in or rise. */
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
  'pop-group': { cue: () => transform(0, 120, peakOf('pop-group')) + transform(120, 220, BASE) },
  'stretch-group': {
    cue: ({ eventStart }) =>
      opensFilm(eventStart) ? '' : `\\fscx0${transform(0, 220, `\\fscx${BASE_SCALE}`)}`,
  },
  'bounce-group': {
    cue: ({ eventStart }) =>
      (opensFilm(eventStart) ? '' : scaleTags(0)) +
      transform(0, 140, peakOf('bounce-group')) +
      transform(140, 230, scaleTags(96)) +
      transform(230, 300, BASE),
  },
  'elevate-group': {
    cue: ({ eventStart }) =>
      opensFilm(eventStart) ? '' : `\\fscy70${transform(0, 260, `\\fscy${BASE_SCALE}`)}`,
  },
  'box-line': {
    // Boxes lie behind the whole cue, so its outline is thin all the time. Captions with a background box get no such
    // boxes.
    cue: (options) => {
      if (options.borderStyle === 3) return '';
      const ink = inkOnBox(options);
      // The dark shadow would blur dark letters.
      return `\\bord${thinOutline(options.outline ?? 8)}${ink && `${ink}\\shad0`}`;
    },
  },
};

/** The move tag of a rising caption; null when the caption's position is unknown. */
export function buildRiseTag(animation: CaptionAnimation, anchor: Point | null | undefined): string | null {
  const { rise } = traitsOf(animation);
  if (!rise || !anchor || !Number.isFinite(anchor.x) || !Number.isFinite(anchor.y)) return null;
  const [x, y] = [Math.round(anchor.x), Math.round(anchor.y)];
  return `\\move(${x},${y + rise.px},${x},${y},0,${rise.ms})`;
}

/**
 * Whether a caption needs a tag with its position. Without one, the renderer would push the caption and the copies
 * under it apart. Sliding captions never need it, because their move tag sets the position.
 */
export function shouldPinCaptionPosition({
  outerLayerCount = 0,
  animation = 'none',
}: {
  outerLayerCount?: number;
  animation?: CaptionAnimation;
}): boolean {
  return outerLayerCount > 0 && !SLIDE_ANIMATIONS.has(animation);
}

/** The text with emphasis colours but without animation. */
function formatPlainAssTextWithEmphasis(
  cueText: string,
  { restoreTags, ...options }: CueTextOptions & { restoreTags?: string },
): string {
  return formatCueWords(cueText, options, () => '', restoreTags);
}

export function formatCueAnimation(
  mode: CaptionAnimation,
  cueText: string,
  wordTimings: readonly WordTiming[],
  options: CueAnimationOptions,
): CueAnimation {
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
