/** How the captions of a document look, settled before any of them is written. */

import {
  assColorHex,
  getAssColor,
  getAssOverrideColor,
  isDarkTextColor,
  normalizeCaptionBoxColor,
  normalizeCaptionTextColor,
} from '#ass/ass-colour.ts';
import { captionEmphasisTags, resolveCaptionFontConfig, scalePlayResPx } from '#ass/ass-text.ts';
import { alignmentCell, buildCaptionDecorationTags, decorationLayers } from '#ass/caption-decoration.ts';
import { contrastRatio, keywordsOffBox, MIN_LIGHT_CONTRAST } from '#ass/light-ink.ts';
import { getCaptionEventMarginV } from '#captions/caption-line-budget.ts';
import { getCaptionEventOptions, shouldDrawCaptions } from '#captions/caption-render-options.ts';
import { canHighlight, hasHighlight } from '#captions/emphasis-highlight.ts';
import { looseNumber } from '#shared/numbers.ts';
import { BOX_ANIMATIONS, normalizeCaptionAnimation } from '#shared/project/caption-animations.ts';
import type { CaptionStyleOptions, DecorationLayer } from '#shared/render/caption-types.ts';
import { getCaptionStyleOptions } from '../style/caption-style.ts';
import { padTextOverVideo, videoBandOf } from '../style/text-over-video.ts';
import {
  CAPTION_SAFE_BOTTOM,
  isBoxedCaption,
  normalizeCaptionPositionY,
  normalizeLetterSpacing,
} from '../style/text-style.ts';
import { canvasInk } from './canvas-ink.ts';
import type { DocumentContext } from './context.ts';
import { type CaptionScene, captionTextKeywords } from './word-shapes.ts';

/** Height of a line against the font size: captions are drawn at 103 %. */
export const CAPTION_LINE_PITCH = 1.03;

export interface CaptionSettings {
  /** False: captions are off, and nothing that belongs to them is written. */
  drawn: boolean;
  scene: CaptionScene;
  /** The copies of each caption, bottom to top; the last one is the caption itself. */
  layers: readonly DecorationLayer[];
  /** Highlighter boxes are drawn behind words. */
  highlight: boolean;
  /** As it is drawn: bottom-info texts have none. */
  background: unknown;
  /** Style flags. */
  flags: { bold: number; italic: number; underline: number };
}

/** Whether the user picked a colour that would vanish on the light canvas without a dark outline. */
function needsDarkEdge({ options, lightCanvas }: DocumentContext): boolean {
  const picked = assColorHex(normalizeCaptionTextColor(options.captionColor));
  return picked !== null && lightCanvas !== null && contrastRatio(picked, lightCanvas) < MIN_LIGHT_CONTRAST;
}

/** Whether captions stand on the light canvas, where a caption without a box turns dark. */
function standsOnCanvas(style: CaptionStyleOptions, document: DocumentContext): boolean {
  const { options, layout, playRes, lightCanvas, cardInset } = document;
  if (lightCanvas === null || normalizeCaptionPositionY(options.captionPositionY) !== null) return false;
  const { alignment, fontSize, outline } = style;
  const height = fontSize * CAPTION_LINE_PITCH;
  const margin = getCaptionEventMarginV({ ...style, linePitch: fontSize }, 1);
  const top = alignmentCell(alignment).row === 'bottom' ? playRes.y - margin - height : margin;
  const band = { top: top - outline, bottom: top + height + outline };
  return !padTextOverVideo(layout, { ...options, cardInset }, playRes, [band]);
}

/** Captions just under the video move down, off the picture, when they are too large or the video too high. */
function belowVideo(style: CaptionStyleOptions, document: DocumentContext): number {
  const { layout, options, playRes, scale, cardInset } = document;
  const { alignment, marginV, fontSize, outline } = style;
  const chosen = normalizeCaptionPositionY(options.captionPositionY) ?? options.captionOffsetY;
  const video = videoBandOf(layout, { ...options, cardInset }, playRes);
  if (!video || chosen || alignmentCell(alignment).row !== 'bottom') return marginV;
  const highest = playRes.y - video.bottom - outline - fontSize * (1 + CAPTION_LINE_PITCH);
  // Without room below it they stand on the picture anyway.
  const lowest = scalePlayResPx(CAPTION_SAFE_BOTTOM, scale);
  return highest < lowest ? marginV : Math.min(marginV, Math.floor(highest));
}

function alignedTo(side: unknown, alignment: number): number {
  const rowStart = 3 * Math.ceil((alignment || 2) / 3) - 2;
  if (side === 'left') return rowStart;
  return side === 'right' ? rowStart + 2 : alignment;
}

export function settleCaptions(document: DocumentContext): CaptionSettings {
  const { options, layout, playRes, scale, lightCanvas, services } = document;
  const { fonts } = services;
  const { captionStyleValue, captionBackgroundValue, textPositionPreset } = getCaptionEventOptions(
    layout,
    options,
  );
  const drawn = shouldDrawCaptions(options.captionStyle);
  const look = {
    ...options,
    playRes,
    textPositionPreset,
    captionStyle: captionStyleValue,
    captionBackground: captionBackgroundValue,
  };
  const onLight = !needsDarkEdge(document) && standsOnCanvas(getCaptionStyleOptions(layout, look), document);
  const inked = onLight && !isBoxedCaption(captionStyleValue, captionBackgroundValue);

  // Letters that the user made dark for the canvas keep their light edge where they reach over the video.
  const hasLightEdge = onLight || (lightCanvas !== null && isDarkTextColor(options.captionColor));
  const placed = getCaptionStyleOptions(layout, { ...look, onLight: hasLightEdge });
  const boxColor =
    placed.borderStyle === 3 && normalizeCaptionBoxColor(options.captionBoxColor, options.backgroundStrength);
  const style: CaptionStyleOptions = {
    ...placed,
    primaryColor: normalizeCaptionTextColor(options.captionColor) ?? placed.primaryColor,
    ...(boxColor && { outlineColor: boxColor, backColor: boxColor }),
    alignment: alignedTo(options.captionAlign, placed.alignment),
    marginV: belowVideo(placed, document),
  };

  const decoration = buildCaptionDecorationTags({
    shadow: options.captionShadow,
    outlines: options.captionOutlines,
    getAssColor: getAssOverrideColor,
    borderStyle: style.borderStyle,
  });
  if (drawn) for (const warning of decoration.warnings) options.onCaptionWarning?.(warning);

  const { family, captionBold } = resolveCaptionFontConfig(options);
  const animation = normalizeCaptionAnimation(options.captionAnimation);
  const activeColor = getAssColor(options.captionAnimationColor ?? 'yellow');
  const { borderStyle } = style;
  const hasMetrics = fonts.metricsOf(family) !== null;
  const emphasisKeywords = options.emphasisKeywords ?? [];
  const highlight =
    drawn && hasHighlight(emphasisKeywords) && canHighlight({ animation, borderStyle, hasMetrics });
  const wordBoxes =
    BOX_ANIMATIONS.has(animation) && hasMetrics && borderStyle !== 3 && options.staticFrame !== true;
  const visible = keywordsOffBox(emphasisKeywords, wordBoxes ? activeColor : null);
  const canvasHex = inked ? lightCanvas : null;
  const letterSpacing = normalizeLetterSpacing(options.captionLetterSpacing);
  // A style's negative spacing counts as none for libass; a tag's doesn't.
  const tight = letterSpacing < 0 ? `\\fsp${letterSpacing}` : '';
  const wordOnCanvas = canvasHex !== null && (animation === 'karaoke' || animation === 'karaoke-bounce');

  return {
    drawn,
    highlight,
    background: captionBackgroundValue,
    layers: decorationLayers(decoration).map((layer) => {
      // On a boxed caption it is the letters that a soft shadow would blur.
      const tags = borderStyle === 3 ? layer.tags.replace(/\\blur[\d.]+/, '') : layer.tags;
      return { ...layer, tags: tight + tags };
    }),
    flags: {
      bold: options.captionBold === true ? -1 : captionBold,
      italic: options.captionItalic === true ? -1 : 0,
      underline: options.captionUnderline === true ? -1 : 0,
    },
    scene: {
      style,
      playRes,
      family,
      fonts,
      letterSpacing,
      lineGap: drawn ? scalePlayResPx(looseNumber(options.captionLineSpacing) || 0, scale) : 0,
      emphasisKeywords,
      textKeywords: captionTextKeywords(visible, { highlight, canvasHex }),
      emphasisTags: captionEmphasisTags(options),
      activeColor: wordOnCanvas ? canvasInk(canvasHex).color(activeColor) : activeColor,
      wordTint: options.captionWordTint === true,
    },
  };
}

/** The lower edge of captions at the bottom of the frame; null when none are drawn there. */
export function captionBottomOf({ drawn, scene: { style, playRes } }: CaptionSettings): number | null {
  if (!drawn || alignmentCell(style.alignment).row !== 'bottom') return null;
  return Math.ceil(playRes.y - style.marginV + style.outline + style.shadow);
}
