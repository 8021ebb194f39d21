/**
 * The ASS style of a document's captions: size, colours, border and place. It is computed on the 1080×1920 grid and
 * scaled to the frame at the end, so that a 9:16 document has exactly the values below.
 */

import { getPlayResScale, scalePlayResPx } from '#ass/ass-text.ts';
import { getCaptionAspectFontBoost, isBottomInfo } from '#captions/caption-line-budget.ts';
import { roundTo } from '#shared/numbers.ts';
import type {
  CaptionRenderOptions,
  CaptionStyleOptions,
  PlayRes,
  TextPositionPreset,
} from '#shared/render/caption-types.ts';
import { applyCaptionBackgroundStyle } from './text-decor.ts';
import { applyCaptionPosition, getAssAlignmentFromCaptionPosition, isBoxedCaption } from './text-style.ts';

export type CaptionLook = Pick<
  CaptionRenderOptions,
  | 'captionScale'
  | 'captionStyle'
  | 'captionBackground'
  | 'backgroundStrength'
  | 'textPositionPreset'
  | 'captionOffsetY'
  | 'captionPositionY'
  | 'sourceAspectRatio'
  | 'playRes'
> & {
  /** The captions lie on a light canvas. */
  onLight?: boolean;
};

const PLAIN_LOOK = {
  primaryColor: '&H00FFFFFF',
  outlineColor: '&HDD000000',
  backColor: '&H99000000',
  borderStyle: 1,
  outline: 8,
  shadow: 3,
  bold: -1,
} as const;

const ON_LIGHT_LOOK = {
  ...PLAIN_LOOK,
  primaryColor: '&H00281C14',
  outlineColor: '&HDDFFFFFF',
  backColor: '&H99FFFFFF',
  shadow: 2,
} as const;

interface StyleRow {
  fontSize: number;
  /** The distance from the bottom of the frame, before the user's shift. */
  marginV: number;
  /** The margin for a wide source, which leaves more room below it. */
  wideMarginV?: number;
  /** The distance from the top of the frame, for captions at the top. */
  topMarginV?: number;
  /** Keeps the captions at the bottom, whatever position preset is chosen. */
  alignment?: 2;
  look?: Partial<Pick<CaptionStyleOptions, 'borderStyle' | 'outline' | 'shadow' | 'backColor'>>;
}

const LARGE = { outline: 9, shadow: 4 };
const boxed = (outline: number, backColor = '&H88000000') =>
  ({ borderStyle: 3, outline, shadow: 0, backColor }) as const;

type DrawnStyle = 'outline' | 'box' | 'large-bottom' | 'square-card';

/** The style values by layout. Layouts that aren't listed use `other`. */
const STYLE_ROWS: Record<
  'bottom-info' | 'original-fit' | 'square-title' | 'other',
  { side: number; rows: Record<DrawnStyle, StyleRow> }
> = {
  'bottom-info': {
    side: 86,
    rows: {
      outline: { fontSize: 74, marginV: 500, alignment: 2 },
      box: { fontSize: 74, marginV: 500, alignment: 2, look: boxed(14) },
      'square-card': { fontSize: 74, marginV: 500, alignment: 2, look: boxed(14) },
      'large-bottom': { fontSize: 80, marginV: 500, alignment: 2, look: LARGE },
    },
  },
  'original-fit': {
    side: 74,
    rows: {
      outline: { fontSize: 74, marginV: 210, wideMarginV: 430, topMarginV: 220 },
      box: { fontSize: 74, marginV: 234, wideMarginV: 430, alignment: 2, look: boxed(18, '&H99000000') },
      'square-card': { fontSize: 78, marginV: 172, wideMarginV: 390, alignment: 2, look: boxed(16) },
      'large-bottom': { fontSize: 88, marginV: 188, wideMarginV: 360, alignment: 2, look: LARGE },
    },
  },
  'square-title': {
    side: 82,
    rows: {
      outline: { fontSize: 80, marginV: 174 },
      box: { fontSize: 78, marginV: 174, look: boxed(16) },
      'square-card': { fontSize: 76, marginV: 174, look: boxed(16) },
      'large-bottom': { fontSize: 92, marginV: 174, look: LARGE },
    },
  },
  other: {
    side: 88,
    rows: {
      outline: { fontSize: 82, marginV: 158 },
      box: { fontSize: 80, marginV: 158, look: boxed(16) },
      'square-card': { fontSize: 78, marginV: 158, look: boxed(16) },
      'large-bottom': { fontSize: 94, marginV: 142, look: LARGE },
    },
  },
};

function rowsFor(layout: string | undefined, preset: TextPositionPreset | undefined) {
  if (isBottomInfo(layout, { textPositionPreset: preset })) return STYLE_ROWS['bottom-info'];
  return layout === 'original-fit' || layout === 'square-title' ? STYLE_ROWS[layout] : STYLE_ROWS.other;
}

/** How many pixels of the 1080×1920 grid one step of the user's shift moves captions. */
export const CAPTION_NUDGE_PX = 5;

/** The style on the 1080×1920 grid, before a position that the user chose is applied. */
export function getBaseCaptionStyleOptions(
  layout: string | undefined,
  look: CaptionLook,
): CaptionStyleOptions {
  const { textPositionPreset: preset, captionStyle: style = 'outline', captionScale = 1 } = look;
  const { side, rows } = rowsFor(layout, preset);
  const row = rows[style === 'none' ? 'outline' : style];

  const alignment = getAssAlignmentFromCaptionPosition(preset);
  const aspect = look.sourceAspectRatio ?? 0;
  const wideSource = !(aspect > 0 && aspect < 1.2);
  const margin = (alignment === 8 && row.topMarginV) || (wideSource && row.wideMarginV) || row.marginV;
  // A positive shift moves captions down, at the top and at the bottom of the frame.
  const offset = Math.round((look.captionOffsetY ?? 0) * CAPTION_NUDGE_PX);
  const marginV = Math.max(80, alignment === 8 ? margin + offset : margin - offset);

  const inverted = look.onLight === true && !isBoxedCaption(look);
  return applyCaptionBackgroundStyle(
    {
      ...(inverted ? ON_LIGHT_LOOK : PLAIN_LOOK),
      ...row.look,
      fontSize: Math.round(row.fontSize * captionScale),
      alignment: row.alignment ?? alignment,
      marginL: side,
      marginR: side,
      marginV,
    },
    look.captionBackground,
    look.backgroundStrength,
  );
}

/** Scales a style to the frame's grid. Wide frames get larger letters, but not larger margins. */
function scaleCaptionStyleOptions(
  options: CaptionStyleOptions,
  playRes: PlayRes | undefined,
  captionScale: number | undefined,
): CaptionStyleOptions {
  const scale = getPlayResScale(playRes);
  if (scale === 1) return options;
  const boost = getCaptionAspectFontBoost(playRes, captionScale);
  return {
    ...options,
    fontSize: Math.max(8, Math.round(options.fontSize * (scale * boost))),
    outline: roundTo(options.outline * scale * boost, 1),
    shadow: roundTo(options.shadow * scale * boost, 1),
    marginL: scalePlayResPx(options.marginL, scale),
    marginR: scalePlayResPx(options.marginR, scale),
    marginV: scalePlayResPx(options.marginV, scale),
  };
}

export function getCaptionStyleOptions(layout: string | undefined, look: CaptionLook): CaptionStyleOptions {
  const placed = applyCaptionPosition(
    getBaseCaptionStyleOptions(layout, look),
    look.captionPositionY,
    look.captionBackground,
  );
  return scaleCaptionStyleOptions(placed, look.playRes, look.captionScale);
}
