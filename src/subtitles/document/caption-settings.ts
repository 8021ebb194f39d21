/** The settings for the look of all captions in a document, decided before any caption is written. */

import {
  assColorHex,
  boxColor,
  getAssColor,
  hexToAssColor,
  isDarkTextColor,
  styleColor,
} from '#ass/ass-colour.ts';
import { captionEmphasisTags, resolveCaptionFontConfig, scalePlayResPx } from '#ass/ass-text.ts';
import { alignmentCell, buildCaptionDecorationTags, decorationLayers } from '#ass/caption-decoration.ts';
import { contrastRatio, keywordsOffBox, lightBox, MIN_LIGHT_CONTRAST } from '#ass/light-ink.ts';
import {
  getCaptionEventMarginV,
  isBottomInfo,
  shouldPreferSingleLineCaption,
} from '#captions/caption-line-budget.ts';
import { captionOptionsIn } from '#captions/caption-render-options.ts';
import { canHighlight, hasHighlight } from '#captions/emphasis-highlight.ts';
import { BOX_ANIMATIONS } from '#shared/project/captions/caption-animations.ts';
import type {
  CaptionRenderOptions,
  CaptionStyleOptions,
  DecorationLayer,
} from '#shared/render/caption-types.ts';
import { type CaptionLook, getCaptionStyleOptions } from '../style/caption-style.ts';
import { padTextOverVideo, videoBandOf } from '../style/text-over-video.ts';
import { CAPTION_SAFE_BOTTOM, isBoxedCaption } from '../style/text-style.ts';
import { canvasInk } from './canvas-ink.ts';
import type { DocumentContext } from './context.ts';
import { type CaptionScene, captionTextKeywords } from './word-shapes.ts';

/** The height of a caption line relative to its font size. Captions are drawn at a scale of 103 %. */
export const CAPTION_LINE_PITCH = 1.03;

/** The gap between captions and a video close above them, as a share of the font size. */
const VIDEO_GAP = 0.35;
/** The margin in an upright frame below which captions don't move for that gap, since platforms write there. */
const CLEAR_BOTTOM = 400;

/** The least margin of captions with a single line, which leave the place below it free. */
const SINGLE_SAFE_BOTTOM = 24;

/** The edge of dark letters over the video, nearly opaque. On the canvas they have a faint one. */
const LIGHT_EDGE_OVER_VIDEO = '&H18FFFFFF';

export interface CaptionSettings {
  /** False when captions are off. Nothing that belongs to captions is written then. */
  drawn: boolean;
  scene: CaptionScene;
  /** The copies of each caption, from bottom to top. The last one is the caption itself. */
  layers: readonly DecorationLayer[];
  /** Whether highlighter boxes are drawn behind words. */
  highlight: boolean;
  /** The background that is really drawn. Texts at the place `bottom-info` have none. */
  background: CaptionRenderOptions['captionBackground'];
  /** ASS style flags. */
  flags: { bold: number; italic: number; underline: number };
}

/** Whether the user's text colour would be invisible on the light canvas without a dark outline. */
function needsDarkEdge({ options, lightCanvas }: DocumentContext): boolean {
  const picked = assColorHex(styleColor(options.captionColor));
  return picked !== null && lightCanvas !== null && contrastRatio(picked, lightCanvas) < MIN_LIGHT_CONTRAST;
}

/** A white edge would be a halo on a coloured canvas. */
function edgeLikeCanvas({ outlineColor, backColor }: CaptionStyleOptions, canvas: string) {
  const like = (color: string) => color.replace(/[\dA-F]{6}$/i, hexToAssColor(canvas)!.slice(-6));
  return { outlineColor: like(outlineColor), backColor: like(backColor) };
}

/** Whether captions lie on the light canvas. A caption without a box is dark there. */
function standsOnCanvas(style: CaptionStyleOptions, document: DocumentContext): boolean {
  const { options, layout, playRes, lightCanvas, cardInset } = document;
  if (lightCanvas === null || options.captionPositionY !== undefined) return false;
  const { alignment, fontSize, outline } = style;
  const height = fontSize * CAPTION_LINE_PITCH;
  const margin = getCaptionEventMarginV({ ...style, linePitch: fontSize }, 1);
  const top = alignmentCell(alignment).row === 'bottom' ? playRes.y - margin - height : margin;
  const band = { top: top - outline, bottom: top + height + outline };
  return !padTextOverVideo(layout, { ...options, cardInset }, playRes, [band]);
}

/** Whether captions have one line, which stands where the first of two would. */
const hasSingleLines = ({ layout, options, playRes }: DocumentContext) =>
  playRes.x * 16 !== playRes.y * 9 && shouldPreferSingleLineCaption(layout, { ...options, playRes });

/**
 * The vertical margin of captions below the video that nobody has moved. It is smaller when large captions or a tall
 * video would make them overlap. On frames over which no platform writes, captions stand no higher than the middle of
 * the room.
 */
function belowVideo(style: CaptionStyleOptions, document: DocumentContext): number {
  const { layout, options, playRes, scale, cardInset } = document;
  const { alignment, marginV, fontSize, outline } = style;
  const video = videoBandOf(layout, { ...options, cardInset }, playRes);
  if (!video || options.captionPositionY || alignmentCell(alignment).row !== 'bottom') return marginV;
  const highest = playRes.y - video.bottom - outline - fontSize * (1 + CAPTION_LINE_PITCH);
  const isUpright = playRes.x * 16 === playRes.y * 9;
  const isSingle = hasSingleLines(document);
  // When there is no room below the video, captions stay where they are and overlap it.
  const lowest = scalePlayResPx(isSingle ? SINGLE_SAFE_BOTTOM : CAPTION_SAFE_BOTTOM, scale);
  if (highest < lowest) return marginV;
  if (isBottomInfo(layout, options)) return Math.min(marginV, Math.floor(highest));
  if (isUpright) {
    const apart = Math.max(Math.min(highest, CLEAR_BOTTOM), highest - VIDEO_GAP * fontSize);
    return Math.min(marginV, Math.floor(apart));
  }
  const middle = Math.max(lowest, isSingle ? (playRes.y - video.bottom) / 2 - 1.5 * fontSize : highest / 2);
  return Math.min(marginV, Math.floor(middle));
}

/** The user's shift counts from where captions stand without it. */
function marginFor(look: CaptionLook, document: DocumentContext): number {
  const { marginV } = getCaptionStyleOptions(document.layout, look);
  const unmoved = getCaptionStyleOptions(document.layout, { ...look, captionOffsetY: 0 });
  const home = belowVideo(unmoved, document);
  const lowest = hasSingleLines(document) ? 0 : scalePlayResPx(SINGLE_SAFE_BOTTOM, document.scale);
  return Math.max(lowest, home + marginV - unmoved.marginV);
}

function alignedTo(side: CaptionRenderOptions['captionAlign'], alignment: number): number {
  const rowStart = 3 * Math.ceil((alignment || 2) / 3) - 2;
  if (side === 'left') return rowStart;
  return side === 'right' ? rowStart + 2 : alignment;
}

export function settleCaptions(document: DocumentContext): CaptionSettings {
  const { options, layout, playRes, scale, lightCanvas, services } = document;
  const { fonts } = services;
  const drawn = options.captionStyle !== 'none';
  const look = { ...captionOptionsIn(layout, options), playRes };
  const usual = getCaptionStyleOptions(layout, look);
  const marginV = marginFor(look, document);
  const onLight = !needsDarkEdge(document) && standsOnCanvas({ ...usual, marginV }, document);
  const inked = onLight && !isBoxedCaption(look);

  // Letters in a dark colour that the user chose keep a light outline where they lie over the video.
  const hasLightEdge = onLight || (lightCanvas !== null && isDarkTextColor(options.captionColor));
  const inkedLook = { ...look, onLight: hasLightEdge };
  const placed = getCaptionStyleOptions(layout, inkedLook);
  const fill = placed.borderStyle === 3 && boxColor(options.captionBoxColor, options.backgroundStrength);
  const style: CaptionStyleOptions = {
    ...placed,
    primaryColor: styleColor(options.captionColor) ?? placed.primaryColor,
    ...(hasLightEdge && !onLight && { outlineColor: LIGHT_EDGE_OVER_VIDEO }),
    ...(inked && edgeLikeCanvas(placed, lightCanvas!)),
    ...(fill && { outlineColor: fill, backColor: fill }),
    alignment: alignedTo(options.captionAlign, placed.alignment),
    marginV: marginFor(inkedLook, document),
  };

  const decoration = buildCaptionDecorationTags({
    shadow: options.captionShadow,
    outlines: options.captionOutlines,
    borderStyle: style.borderStyle,
  });
  if (drawn) for (const warning of decoration.warnings) options.onCaptionWarning?.(warning);

  const { family, captionBold } = resolveCaptionFontConfig(options);
  const { captionAnimation: animation = 'none', captionLetterSpacing: letterSpacing = 0 } = options;
  const activeColor = getAssColor(options.captionAnimationColor ?? 'yellow');
  const { borderStyle } = style;
  const hasMetrics = fonts.metricsOf(family) !== null;
  const emphasisKeywords = options.emphasisKeywords ?? [];
  const highlight =
    drawn && hasHighlight(emphasisKeywords) && canHighlight({ animation, borderStyle, hasMetrics });
  const wordBoxes =
    BOX_ANIMATIONS.has(animation) && hasMetrics && borderStyle !== 3 && options.staticFrame !== true;
  const visible = keywordsOffBox(emphasisKeywords, wordBoxes ? activeColor : null);
  const canvasHex = (fill && lightBox(fill)) || (inked ? lightCanvas : null);
  // libass ignores negative letter spacing in a style, but not in a tag.
  const tight = letterSpacing < 0 ? `\\fsp${letterSpacing}` : '';
  const wordOnCanvas = canvasHex !== null && (animation === 'karaoke' || animation === 'karaoke-bounce');

  return {
    drawn,
    highlight,
    background: look.captionBackground,
    layers: decorationLayers(decoration).map((layer) => {
      // In a caption with a background box, a soft shadow would blur the letters.
      const tags = borderStyle === 3 ? layer.tags.replace(/\\blur[\d.]+/, '') : layer.tags;
      return { ...layer, tags: tight + tags };
    }),
    flags: {
      bold: options.captionBold ? -1 : captionBold,
      italic: options.captionItalic ? -1 : 0,
      underline: options.captionUnderline ? -1 : 0,
    },
    scene: {
      style,
      playRes,
      family,
      fonts,
      letterSpacing,
      lineGap: drawn ? scalePlayResPx(options.captionLineSpacing ?? 0, scale) : 0,
      emphasisKeywords,
      textKeywords: captionTextKeywords(visible, { highlight, canvasHex }),
      emphasisTags: captionEmphasisTags(options),
      activeColor: wordOnCanvas ? canvasInk(canvasHex).color(activeColor) : activeColor,
      wordTint: options.captionWordTint === true,
    },
  };
}

/** The lower edge of captions at the bottom of the frame; null when there are none. */
export function captionBottomOf({ drawn, scene: { style, playRes } }: CaptionSettings): number | null {
  if (!drawn || alignmentCell(style.alignment).row !== 'bottom') return null;
  return Math.ceil(playRes.y - style.marginV + style.outline + style.shadow);
}

/**
 * The upper edge of captions at the bottom of the frame. A single row stands as high as the first of two. Null when there
 * are none, or when translations stand above them.
 */
export function captionTopOf(
  { drawn, scene: { style, playRes, lineGap } }: CaptionSettings,
  { captionBilingual }: Pick<CaptionRenderOptions, 'captionBilingual'>,
): number | null {
  if (!drawn || captionBilingual === 'above' || alignmentCell(style.alignment).row !== 'bottom') return null;
  const height = 2 * style.fontSize + Math.max(0, lineGap);
  return Math.floor(playRes.y - style.marginV - height - style.outline);
}

/** The left edge of left-aligned captions; null when there are none. */
export function captionLeftOf({ drawn, scene: { style } }: CaptionSettings): number | null {
  return drawn && alignmentCell(style.alignment).column === 'left' ? style.marginL : null;
}
