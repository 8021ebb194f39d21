/** Reads a payload's settings for captions and its title. */
import { sanitizeFontFamily } from '../../font-family.ts';
import { looseNumber, roundTo } from '../../numbers.ts';
import { CAPTION_ANIMATIONS } from '../../project/captions/caption-animations.ts';
import {
  anyNumber,
  type Clean,
  type FieldTable,
  flag,
  integer,
  listOf,
  oneOf,
  onlyTrue,
  recordOf,
  text,
} from '../../project/checks/fields.ts';
import * as limits from '../../project/editor-limits.ts';
import { LAYER_EFFECTS } from '../../project/looks/effect-catalogue.ts';
import * as types from '../../project/project-types.ts';
import { asRecord } from '../../record.ts';
import type { EmphasisKeyword } from '../caption-types.ts';
import type { PayloadTitle, RenderPayload } from '../render-payload.ts';
import { clamped, color, colorOrGreen, limited, looseAmount, overlayText } from './values.ts';

const MAX_CAPTION_OUTLINES = 3;

/**
 * Shared by captions and title. Whole steps result: 12.5 becomes 13, and 45 is limited to 30.
 */
const letterSpacing = limited(-10, 30, Math.round);

/**
 * Shared by captions and title. The colour is required, but an unknown one turns into green, so {
 * text: 'a', color: 'red' } stays as a green keyword, while an empty colour drops it.
 */
const keyword = recordOf<EmphasisKeyword>(
  {
    // A blank text is refused, but a valid one is returned untrimmed, with the spaces around it.
    text: (value) => (typeof value === 'string' && value.trim() ? value : null),
    color: colorOrGreen,
    enabled: flag,
    applyTo: oneOf(['caption', 'title', 'both'] as const),
    style: text(1),
    scale: anyNumber,
    fontPreset: text(1),
  },
  { required: ['text', 'color'] },
);

// ---- Captions ---------------------------------------------------------------------------------------------

/** Accepts a number inside the range, also as a text. One outside is invalid and isn't limited. */
const inside = (min: number, max: number): Clean<number> => {
  return (value) => {
    // NaN fails both comparisons, so it ends as null like a number outside the range.
    const number = looseNumber(value);
    return number >= min && number <= max ? number : null;
  };
};

/**
 * The range is checked before rounding: a width of 0.46 is refused, although it would round to
 * 0.5. As both fields are required, that drops the outline.
 */
const outline = recordOf<types.Stroke>(
  { color, width: (value) => roundedToTenth(inside(0.5, limits.MAX_CAPTION_OUTLINE)(value)) },
  { required: ['color', 'width'] },
);
/**
 * Null is handed on unchanged, so a width that inside has refused stays invalid.
 */
const roundedToTenth = (value: number | null) => value && roundTo(value, 1);

/** A size of 0 counts as not chosen. */
const captionScale: Clean<number> = (value) =>
  looseNumber(value) ? limited(0.75, limits.MAX_CAPTION_SCALE)(value) : null;

/**
 * Takes real numbers alone: 150 becomes 100, and '50' is refused.
 */
const strength = clamped(0, 100);

/**
 * Spread into the payload's table, where a field that reads as null is left out. Number.MIN_VALUE
 * as a lower bound means anything above 0. A shadow with depth 0 is thus dropped as a whole,
 * because its depth is required, whereas a blur of 0 costs the shadow just its blur.
 */
export const captionFields = {
  captionStyle: oneOf(types.CAPTION_STYLES),
  captionLineMode: oneOf(types.CAPTION_LINE_MODES),
  captionLineBalance: onlyTrue,
  maxLineChars: integer(limits.MIN_CAPTION_LINE_CHARS, limits.MAX_CAPTION_LINE_CHARS),
  captionBackground: oneOf(types.CAPTION_BACKGROUNDS),
  titleBackground: oneOf(types.TITLE_BACKGROUNDS),
  // The strength may be one of the known words or a number. The words are tried first, so 'light'
  // stays a word and isn't turned into a number.
  backgroundStrength: (value) => oneOf(types.BACKGROUND_STRENGTHS)(value) ?? strength(value),
  fontPreset: text(1),
  captionFontPreset: text(1),
  titleFontPreset: text(1),
  // Cleaned only where fonts are chosen, so that the user is told of a name that can't be used.
  captionFontFamily: text(1),
  translationFontFamily: sanitizeFontFamily,
  textPositionPreset: oneOf(types.TEXT_POSITION_PRESETS),
  captionOffsetY: limited(-50, 50),
  captionPositionY: clamped(0, 100),
  captionScale,
  emphasisKeywords: listOf(keyword),
  emphasisBold: onlyTrue,
  emphasisEffect: recordOf({ effect: oneOf(LAYER_EFFECTS), color: colorOrGreen }, { required: ['effect'] }),
  captionLetterSpacing: letterSpacing,
  captionLineSpacing: looseAmount,
  captionBold: onlyTrue,
  captionItalic: onlyTrue,
  captionUnderline: onlyTrue,
  captionWordTint: onlyTrue,
  captionAnimation: oneOf(CAPTION_ANIMATIONS),
  captionAnimationColor: colorOrGreen,
  captionColor: color,
  captionBoxColor: color,
  captionAlign: oneOf(types.CAPTION_ALIGNS),
  captionShadow: recordOf(
    { color, depth: inside(Number.MIN_VALUE, 40), angle: looseAmount, blur: inside(Number.MIN_VALUE, 20) },
    { required: ['color', 'depth', 'angle'] },
  ),
  captionOutlines: listOf(outline, MAX_CAPTION_OUTLINES),
  captionBilingual: oneOf(['above', 'below'] as const),
  captionRtl: onlyTrue,
  captionsOnCards: listOf(text(1)),
  fillCaptionGaps: onlyTrue,
  preserveCaptionCues: onlyTrue,
} satisfies Partial<FieldTable<RenderPayload>>;

// ---- Title ------------------------------------------------------------------------------------------------

const titleScale: Clean<number> = (value) =>
  value === null || value === '' ? null : limited(50, 200, Math.round)(value);
/** A size that doesn't exist is drawn as the normal one, and not as that of the whole title. */
const size: Clean<types.TitleSize> = (value) => oneOf(types.TITLE_SIZES)(value) ?? (value ? 'normal' : null);
/**
 * Whole pixels from 0 to the maximum. Unlike the widths of caption outlines, a value outside is
 * limited and not refused: with a maximum of 30, 41 becomes 30 and -3 becomes 0.
 */
const pixels = (max: number) => limited(0, max, Math.round);
/**
 * For the first outline of the title. An unknown colour becomes green here, so the outline is
 * still drawn.
 */
const stroke = recordOf<types.Stroke>(
  { color: colorOrGreen, width: pixels(30) },
  { required: ['color', 'width'] },
);

/**
 * For the further outlines and the glow. An unknown colour isn't replaced by green but fails the
 * required field, so that ring is left out.
 */
const ring = recordOf<types.Stroke>({ color, width: pixels(30) }, { required: ['color', 'width'] });

/**
 * Reads the title under its present names and requires no more than the mode; readTitle maps older
 * names beforehand and checks the lines afterwards. The bounds of sourceAspectRatio admit any
 * finite number above 0, so 0, negative numbers and Infinity are dropped.
 */
const titleFields = recordOf<PayloadTitle>(
  {
    mode: oneOf(['intro', 'fixed'] as const),
    line1: overlayText,
    line2: overlayText,
    line3: overlayText,
    line1Color: colorOrGreen,
    line2Color: colorOrGreen,
    line3Color: colorOrGreen,
    size,
    line1Size: size,
    line2Size: size,
    line3Size: size,
    scale: titleScale,
    align: oneOf(types.TITLE_ALIGNS),
    positionPreset: oneOf(types.TEXT_POSITION_PRESETS),
    offsetX: limited(-20, 20),
    offsetY: limited(-50, 50),
    emphasisKeywords: listOf(keyword, limits.MAX_EMPHASIS_WORDS),
    sourceAspectRatio: inside(Number.MIN_VALUE, Number.MAX_VALUE),
    italic: onlyTrue,
    underline: onlyTrue,
    bold: onlyTrue,
    fit: onlyTrue,
    letterSpacing,
    lineSpacing: looseAmount,
    outline: stroke,
    outline2: ring,
    outline3: ring,
    glow: ring,
    shadow: recordOf(
      { color: colorOrGreen, depth: pixels(20), angle: anyNumber },
      { required: ['color', 'depth'] },
    ),
    shadowBlur: pixels(20),
    line1FontPreset: text(1),
    line2FontPreset: text(1),
    line3FontPreset: text(1),
    fontFamily: sanitizeFontFamily,
    boxColor: color,
    line2BoxColor: color,
    boxOn: oneOf(types.TITLE_LINES),
    tagColor: color,
    room: limited(1, types.WHOLE_TITLE_ROOM),
  },
  { required: ['mode'] },
);

/** A title needs a first or second line. Older payloads have other names for these two. */
export const readTitle: Clean<PayloadTitle> = (value) => {
  const sent = asRecord(value);
  // The lines fall back with ??, so a line1 that is sent blank stays blank and the older text
  // doesn't return. The colour falls back with ||, so an empty line2Color does give way to
  // accentColor. If the value isn't a record, the spread adds nothing, the mode is missing and the
  // result is null.
  const title = titleFields({
    ...sent,
    line1: sent?.line1 ?? sent?.text,
    line2: sent?.line2 ?? sent?.accentText,
    line2Color: sent?.line2Color || sent?.accentColor,
  });
  // The lines are checked after cleaning, when a blank one is already gone. A third line alone
  // isn't enough: a title with nothing but line3 is dropped.
  return title?.line1 || title?.line2 ? title : null;
};
