/**
 * What is drawn beside a caption line at the places of its words: boxes behind them, and the word being read once
 * more above the line. All of it stands on one geometry, so it falls on the very pixels of the letters.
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
  planWordOverlays,
  roundedRectPath,
  tokenizeCueWords,
  type WordOverlayPlan,
  wordBoxWindows,
} from '#captions/caption-karaoke/index.ts';
import { getCaptionEventMarginV } from '#captions/caption-line-budget.ts';
import { countCaptionTextLines } from '#captions/caption-lines.ts';
import { highlightBoxes, textKeywordsFor } from '#captions/emphasis-highlight.ts';
import { BOX_ANIMATIONS, OVERLAY_ANIMATIONS, traitsOf } from '#shared/project/caption-animations.ts';
import type {
  CaptionEvent,
  CaptionStyleOptions,
  DecorationLayer,
  EmphasisKeyword,
  PlayRes,
  WordGeometry,
  WordTiming,
} from '#shared/render/caption-types.ts';

/** What a document has settled about its captions before anything is drawn beside them. */
export interface CaptionScene {
  /** The final style of the captions. */
  style: CaptionStyleOptions;
  playRes: PlayRes;
  family: string;
  fonts: MeasuredFonts;
  letterSpacing: number;
  /** Extra pixels between lines; 0 unless each line is an event of its own. */
  lineGap: number;
  /** As the user chose them. */
  emphasisKeywords: readonly EmphasisKeyword[];
  /** Of `captionTextKeywords`. */
  textKeywords: readonly EmphasisKeyword[];
  /** Draw emphasised words in the heavier font; empty when they aren't. */
  emphasisTags: string;
  /** Style colour of the word being read. */
  activeColor: string;
  /** The word being read takes that colour in every animation that redraws it. */
  wordTint: boolean;
}

/**
 * The keywords that colour caption text. With highlighter boxes a word contrasts with its box; every other one with
 * the light canvas, where there is one.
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
    marginV: getCaptionEventMarginV({ ...style, linePitch: style.fontSize }, countCaptionTextLines(text)),
    playResX: playRes.x,
    playResY: playRes.y,
    lineGap,
    letterSpacing,
    heavy: measureAdvance && { ranges: emphasisRanges(text, scene.textKeywords, 'caption'), measureAdvance },
  };
}

/** Boxes of all words of a text, shown as long as the caption. */
function standingBoxes(text: string, { start, end }: CaptionEvent, scene: CaptionScene) {
  const words = tokenizeCueWords(text).filter(({ word }) => word);
  const timings = words.map((word): WordTiming => ({ text: word.text, start, end, source: 'proportional' }));
  return buildWordBoxes(text, timings, { ...geometryOf(text, scene), end });
}

const drawing = (tags: string, box: BoxRect, radius: number) =>
  `{\\an7${tags}\\p1}${roundedRectPath(box, radius)}{\\p0}`;

/** The boxes of the box animations. A boxed caption would bury them. */
export function wordBoxLines(event: CaptionEvent, scene: CaptionScene): string[] {
  const { start, end, karaoke } = event;
  if (!karaoke || !BOX_ANIMATIONS.has(karaoke.mode) || scene.style.borderStyle === 3) return [];
  const { mode, cueText, words } = karaoke;
  const radius = scene.style.fontSize * BOX_RADIUS;
  // Without the caption's fade the last frame would show boxes that have lost their words.
  const fade = `\\fad(0,${CUE_FADE_OUT_MS})`;
  const line = (from: number, to: number, text: string) =>
    dialogueLine({ layer: 1, start: from, end: to, style: 'WordBox', text });

  if (mode === 'box-line') {
    // Drawn from the origin, so that a line's box unrolls from its own left end.
    return lineBoxesOf(standingBoxes(cueText, event, scene)).map(({ x0, y0, x1, y1 }) => {
      const box = { x0: 0, y0: 0, x1: x1 - x0, y1: y1 - y0 };
      return line(start, end, drawing(`\\pos(${x0},${y0})${fade}\\fscx0\\t(0,220,\\fscx100)`, box, radius));
    });
  }
  const boxes = buildWordBoxes(cueText, words, { ...geometryOf(cueText, scene), end });
  const untilEnd = mode === 'highlight-stream';
  const windows = wordBoxWindows(boxes, { eventStart: start, eventEnd: end, untilEnd });
  return boxes.flatMap((box, at) => {
    const lit = windows[at];
    if (!lit) return [];
    // Boxes that stay overlap their neighbours, and twice the colour would show as a stripe.
    const before = boxes[at - 1];
    const joined = untilEnd && windows[at - 1] && before?.y0 === box.y0;
    const cut = joined ? `\\iclip(${roundedRectPath(before, radius)})` : '';
    const tags = `\\pos(0,0)${cut}${lit.end > end - CUE_FADE_OUT_MS / 1000 ? fade : ''}`;
    return [line(lit.start, lit.end, drawing(tags, box, radius))];
  });
}

/** The boxes behind words of the highlighter. For documents whose captions can have them. */
export function highlightLines(
  event: CaptionEvent,
  scene: CaptionScene,
  { still = false }: { still?: boolean } = {},
): string[] {
  const { start, end, plainText, karaoke } = event;
  if (!plainText) return [];
  const { fontSize, outline } = scene.style;
  const fade = still
    ? ''
    : `\\fad(${traitsOf(karaoke?.mode ?? 'none').highlighterFadeInMs},${CUE_FADE_OUT_MS})`;
  const boxes = highlightBoxes(plainText, scene.emphasisKeywords, standingBoxes(plainText, event, scene), {
    grow: Math.round(outline / 2),
  });
  return boxes.map((box) => {
    const tags = `\\pos(0,0)${fade}\\1c${getAssOverrideColor(box.color)}`;
    const text = drawing(tags, box, fontSize * BOX_RADIUS * 0.6);
    return dialogueLine({ layer: 1, start, end, style: 'Highlight', text });
  });
}

/** Null: the caption has no redrawn words, and its line grows them itself. */
export function planCaptionOverlays(event: CaptionEvent, scene: CaptionScene): WordOverlayPlan | null {
  const { start, end, karaoke } = event;
  if (!karaoke || !OVERLAY_ANIMATIONS.has(karaoke.mode)) return null;
  if (scene.emphasisTags && !heavierAdvance(scene)) return null;
  const { borderStyle, outline } = scene.style;
  return planWordOverlays(karaoke.cueText, karaoke.words, {
    ...geometryOf(karaoke.cueText, scene),
    eventStart: start,
    eventEnd: end,
    // The card stays as it is, so a word at its edge has little room.
    ...(borderStyle === 3 && { edgeSpace: 2 * Math.max(0, outline - 2) }),
  });
}

/** Above every caption line, once per decoration layer, the outermost first. */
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
