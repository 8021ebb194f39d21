/** The one entry for an animated caption: one cue, one decoration layer, any of the animations. */
import { CAPTION_BASE_TAGS } from '#ass/ass-text.ts';
import type {
  CaptionAnimation,
  CueAnimation,
  CueAnimationOptions,
  Point,
  WordTiming,
} from '#shared/render/caption-types.ts';
import {
  normalizeCaptionAnimation,
  OVERLAY_ANIMATIONS,
  SLIDE_ANIMATIONS,
  WORD_ANIMATIONS,
} from './catalogue.ts';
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

/** Tags that move the whole cue. Their times count from the event's start, so they can be set again later in it. */
const GROUP_TAGS: Partial<Record<CaptionAnimation, string>> = {
  'pop-group': transform(0, 120, scaleTags(112)) + transform(120, 220, BASE),
  'stretch-group': `\\fscx0${transform(0, 220, `\\fscx${BASE_SCALE}`)}`,
  'bounce-group':
    scaleTags(0) +
    transform(0, 140, scaleTags(118)) +
    transform(140, 230, scaleTags(96)) +
    transform(230, 300, BASE),
  'elevate-group': `\\fscy70${transform(0, 260, `\\fscy${BASE_SCALE}`)}`,
};

/** How far below its place a rising cue starts, and how long it takes. */
const SLIDE = { px: 30, ms: 150 };
const ELEVATE_GROUP = { px: 60, ms: 260 };

export function isSlideAnimation(animation: unknown): boolean {
  return SLIDE_ANIMATIONS.has(normalizeCaptionAnimation(animation));
}

/** The move of a rising cue; null without a place to rise to. */
export function buildRiseTag(animation: CaptionAnimation, anchor: Point | null | undefined): string | null {
  if (!anchor || !Number.isFinite(anchor.x) || !Number.isFinite(anchor.y)) return null;
  const { px, ms } = animation === 'elevate-group' ? ELEVATE_GROUP : SLIDE;
  const [x, y] = [Math.round(anchor.x), Math.round(anchor.y)];
  return `\\move(${x},${y + px},${x},${y},0,${ms})`;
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
  const body = wordTimedBody(mode, cueText, wordTimings, options);
  if (body !== null) return { text: body, lead: '', body, mode, warnings: [] };
  return animateWholeCue(mode, cueText, options);
}

/** The animations that write tags on every word; null for the others. */
function wordTimedBody(
  mode: CaptionAnimation,
  cueText: string,
  wordTimings: readonly WordTiming[],
  options: CueAnimationOptions,
): string | null {
  if (OVERLAY_ANIMATIONS.has(mode) && options.wordOverlays) {
    return formatOverlayBaseAssText(cueText, options.wordOverlays, options);
  }
  if (WORD_ANIMATIONS.has(mode)) {
    return formatWordAnimatedAssText(mode as WordAnimation, cueText, wordTimings, options);
  }
  switch (mode) {
    case 'karaoke':
      return formatKaraokeAssText(cueText, wordTimings, options);
    case 'pop':
      return formatPopAssText(cueText, wordTimings, options);
    case 'box':
    case 'highlight-stream':
      return formatBoxAssText(cueText, wordTimings, { ...options, stream: mode === 'highlight-stream' });
    default:
      return null;
  }
}

function animateWholeCue(
  mode: CaptionAnimation,
  cueText: string,
  options: CueAnimationOptions,
): CueAnimation {
  // The line boxes lie under the whole cue, so its outline is thin throughout. A boxed caption has none of them.
  const overBoxes = mode === 'box-line' && options.borderStyle !== 3;
  const group = overBoxes
    ? `\\bord${thinOutline(options.outline ?? 8)}${inkOnBox(options)}`
    : (GROUP_TAGS[mode] ?? '');
  const body = formatPlainAssTextWithEmphasis(cueText, {
    ...options,
    restoreTags: CAPTION_BASE_TAGS + group,
  });
  const isSlide = SLIDE_ANIMATIONS.has(mode);
  const tags = (isSlide ? buildRiseTag(mode, options.anchor) : '') + group;
  const lead = body && tags && `{${tags}}`;
  return { text: lead + body, lead, body, mode, warnings: [], ...(isSlide && { motion: group }) };
}
