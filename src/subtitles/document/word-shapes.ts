/**
 * Draws shapes at the places of a caption's words: boxes behind them, and the spoken word a second time above the line.
 * All of them use the same computed places, so they match the letters exactly.
 */

import { assColorHex, getAssColor, getAssOverrideColor } from '#ass/ass-colour.ts';
import { dialogueLine, escapeAssText } from '#ass/ass-text.ts';
import { decorateLayerText } from '#ass/caption-decoration.ts';
import { readableKeywords } from '#ass/light-ink.ts';
import { heavierAdvanceFor, type MeasuredFonts } from '#ass/word-advance.ts';
import {
  BOX_RADIUS,
  type BoxRect,
  buildWordBoxes,
  CUE_FADE_OUT_MS,
  emphasisRanges,
  formatWordOverlays,
  lineBoxesOf,
  opensFilm,
  planWordOverlays,
  roundedRectPath,
  tokenizeCueWords,
  type WordOverlayPlan,
  wordBoxWindows,
} from '#captions/caption-karaoke/index.ts';
import { getCaptionEventMarginV } from '#captions/caption-line-budget.ts';
import { countPlainLines } from '#captions/caption-lines.ts';
import { highlightBoxes, textKeywordsFor } from '#captions/emphasis-highlight.ts';
import { BOX_ANIMATIONS, OVERLAY_ANIMATIONS, traitsOf } from '#shared/project/captions/caption-animations.ts';
import type {
  CaptionEvent,
  CaptionStyleOptions,
  DecorationLayer,
  EmphasisKeyword,
  PlayRes,
  WordGeometry,
  WordTiming,
} from '#shared/render/caption-types.ts';

/** The decisions about a document's captions that these shapes depend on. */
export interface CaptionScene {
  style: CaptionStyleOptions;
  playRes: PlayRes;
  family: string;
  fonts: MeasuredFonts;
  letterSpacing: number;
  /** Extra pixels between lines. Always 0 unless each line is a separate event. */
  lineGap: number;
  /** The keywords with the colours that the user chose. */
  emphasisKeywords: readonly EmphasisKeyword[];
  /** The keywords with the colours from `captionTextKeywords`. */
  textKeywords: readonly EmphasisKeyword[];
  /** Tags that draw emphasised words in the heavier font. Empty when that isn't wanted. */
  emphasisTags: string;
  /** The ASS style colour of the spoken word. */
  activeColor: string;
  /** The spoken word gets the active colour in every animation that redraws it. */
  wordTint: boolean;
}

/**
 * The keywords with the colours in which caption text is drawn. A word on a highlighter box contrasts with its box, any
 * other word with a light canvas.
 */
export function captionTextKeywords(
  keywords: readonly EmphasisKeyword[],
  { highlight, canvasHex }: { highlight: boolean; canvasHex?: string | null },
): readonly EmphasisKeyword[] {
  const onBox = (keyword: EmphasisKeyword) => highlight && keyword.style === 'highlight';
  const readable = canvasHex
    ? readableKeywords(keywords, canvasHex, (color) => assColorHex(getAssColor(color)), onBox)!
    : keywords;
  return highlight ? textKeywordsFor(readable) : readable;
}

const heavierAdvance = ({ emphasisTags, fonts, family }: CaptionScene) =>
  emphasisTags ? heavierAdvanceFor(fonts, family) : null;

function geometryOf(text: string, scene: CaptionScene): WordGeometry {
  const { style, playRes, family, fonts, lineGap, letterSpacing } = scene;
  const measureAdvance = heavierAdvance(scene);
  return {
    metrics: fonts.metricsOf(family),
    measureAdvance: fonts.advancesOf(family),
    fontSize: style.fontSize,
    alignment: style.alignment,
    marginL: style.marginL,
    marginR: style.marginR,
    marginV: getCaptionEventMarginV({ ...style, linePitch: style.fontSize }, countPlainLines(text)),
    playResX: playRes.x,
    playResY: playRes.y,
    lineGap,
    letterSpacing,
    heavy: measureAdvance && { ranges: emphasisRanges(text, scene.textKeywords, 'caption'), measureAdvance },
  };
}

/** The boxes of all words in a text, visible as long as the caption. */
function standingBoxes(text: string, { start, end }: CaptionEvent, scene: CaptionScene) {
  const words = tokenizeCueWords(text).filter(({ word }) => word);
  const timings = words.map((word): WordTiming => ({ text: word.text, start, end, source: 'proportional' }));
  return buildWordBoxes(text, timings, { ...geometryOf(text, scene), end });
}

const drawing = (tags: string, box: BoxRect, radius: number) =>
  `{\\an7${tags}\\p1}${roundedRectPath(box, radius)}{\\p0}`;

/**
 * The boxes of animations that highlight words with boxes. A caption's own background box would cover them, so such
 * captions get none.
 */
export function wordBoxLines(event: CaptionEvent, scene: CaptionScene): string[] {
  const { start, end, karaoke } = event;
  if (!karaoke || !BOX_ANIMATIONS.has(karaoke.mode) || scene.style.borderStyle === 3) return [];
  const { mode, cueText, words } = karaoke;
  const radius = scene.style.fontSize * BOX_RADIUS;
  // The boxes fade out with the caption. Otherwise the last frame would show boxes without words.
  const fade = `\\fad(0,${CUE_FADE_OUT_MS})`;
  const growth = opensFilm(start) ? '' : '\\fscx0\\t(0,220,\\fscx100)';
  const line = (from: number, to: number, text: string) =>
    dialogueLine({ layer: 1, start: from, end: to, style: 'WordBox', text });

  if (mode === 'box-line') {
    // The shape is drawn from the origin, so that it can grow from its own left edge.
    return lineBoxesOf(standingBoxes(cueText, event, scene)).map(({ x0, y0, x1, y1 }) => {
      const box = { x0: 0, y0: 0, x1: x1 - x0, y1: y1 - y0 };
      return line(start, end, drawing(`\\pos(${x0},${y0})${fade}${growth}`, box, radius));
    });
  }
  const boxes = buildWordBoxes(cueText, words, { ...geometryOf(cueText, scene), end });
  const untilEnd = mode === 'highlight-stream';
  const windows = wordBoxWindows(boxes, { eventStart: start, eventEnd: end, untilEnd });
  return boxes.flatMap((box, at) => {
    const lit = windows[at];
    if (!lit) return [];
    // Where lasting boxes overlap, the later one is cut off, since the doubled colour would show as a stripe.
    const before = boxes[at - 1];
    const joined = untilEnd && windows[at - 1] && before?.y0 === box.y0;
    // One pixel is left to overlap. Two edges that only meet are both half transparent, which shows as a gap.
    const cut = joined ? `\\iclip(${roundedRectPath({ ...before, x1: before.x1 - 1 }, radius)})` : '';
    const tags = `\\pos(0,0)${cut}${lit.end > end - CUE_FADE_OUT_MS / 1000 ? fade : ''}`;
    return [line(lit.start, lit.end, drawing(tags, box, radius))];
  });
}

/** The highlighter boxes behind emphasised words, for documents in which `canHighlight` is true. */
export function highlightLines(
  event: CaptionEvent,
  scene: CaptionScene,
  { still = false }: { still?: boolean } = {},
): string[] {
  const { start, end, plainText, karaoke } = event;
  if (!plainText) return [];
  const { fontSize, outline } = scene.style;
  const fadeInMs = opensFilm(start) ? 0 : traitsOf(karaoke?.mode ?? 'none').highlighterFadeInMs;
  const fade = still ? '' : `\\fad(${fadeInMs},${CUE_FADE_OUT_MS})`;
  const boxes = highlightBoxes(plainText, scene.emphasisKeywords, standingBoxes(plainText, event, scene), {
    grow: Math.round(outline / 2),
  });
  return boxes.map((box) => {
    const tags = `\\pos(0,0)${fade}\\1c${getAssOverrideColor(box.color)}`;
    const text = drawing(tags, box, fontSize * BOX_RADIUS * 0.6);
    return dialogueLine({ layer: 1, start, end, style: 'Highlight', text });
  });
}

/** Null when the caption has no redrawn words. Its own line then enlarges the spoken word. */
export function planCaptionOverlays(event: CaptionEvent, scene: CaptionScene): WordOverlayPlan | null {
  const { start, end, karaoke } = event;
  if (!karaoke || !OVERLAY_ANIMATIONS.has(karaoke.mode)) return null;
  if (scene.emphasisTags && !heavierAdvance(scene)) return null;
  const { borderStyle, outline } = scene.style;
  return planWordOverlays(karaoke.cueText, karaoke.words, {
    ...geometryOf(karaoke.cueText, scene),
    eventStart: start,
    eventEnd: end,
    // The caption's background box doesn't grow, so a word at its edge has little room.
    ...(borderStyle === 3 && { edgeSpace: 2 * Math.max(0, outline - 2) }),
  });
}

/** The redrawn words, above all caption lines. Each is written once for every decoration layer, the outermost first. */
export function wordOverlayLines(
  { karaoke }: CaptionEvent,
  plan: WordOverlayPlan | null,
  layers: readonly DecorationLayer[],
  { style, textKeywords, activeColor, emphasisTags, wordTint }: CaptionScene,
): string[] {
  if (!karaoke) return [];
  const overlays = formatWordOverlays(karaoke.mode, karaoke.cueText, plan, {
    emphasisKeywords: textKeywords,
    activeColor,
    borderStyle: style.borderStyle,
    emphasisTags,
    tint: wordTint,
    escapeAssText,
    getAssOverrideColor,
  });
  return overlays.flatMap(({ start, end, pos, text }) =>
    layers.map((layer) =>
      dialogueLine({ layer: 3, start, end, style: 'Default', text: pos + decorateLayerText(layer, text) }),
    ),
  );
}
