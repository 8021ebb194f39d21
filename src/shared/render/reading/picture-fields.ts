/** Reads a payload's settings for frame, picture and what lies over it. */

import { sanitizeFontFamily } from '../../font-family.ts';
import { isValidId } from '../../ids.ts';
import { cleanVideoPlace, normalizeSourceCrop } from '../../orientation.ts';
import {
  anyNumber,
  type Clean,
  type FieldTable,
  flag,
  integer,
  listOf,
  oneOf,
  onlyTrue,
  passing,
  recordOf,
  text,
} from '../../project/checks/fields.ts';
import { completeLayer } from '../../project/layers/clean-layer.ts';
import * as types from '../../project/project-types.ts';
import { asRecord } from '../../record.ts';
import type { PayloadEnding, RenderPayload } from '../render-payload.ts';
import { clamped, color, colorOrGreen, limited, moment, overlayText } from './values.ts';

const zoom = clamped(types.MIN_VIDEO_ZOOM, types.MAX_VIDEO_ZOOM);
/**
 * A clamped field limits real numbers but refuses texts, unlike a limited one: with these bounds
 * 120 becomes 100, while '50' counts as absent.
 */
const percent = clamped(0, 100);
/**
 * No part is required, so an invalid zoom is dropped by itself and the alignment stays.
 */
const framePart = recordOf<types.FramePart>({ zoom, alignX: percent, alignY: percent });

const split = clamped(types.MIN_DUAL_SPLIT, types.MAX_DUAL_SPLIT);
/**
 * Any record yields a split and both halves, so code that gets a dual frame needn't check for
 * them: {} becomes a split of 0.5 with two empty parts. Anything but a record gives no dual frame.
 */
const dualFrame: Clean<types.DualFrame> = (value) => {
  const dual = asRecord(value);
  return (
    dual && {
      split: split(dual.split) ?? 0.5,
      top: framePart(dual.top) ?? {},
      bottom: framePart(dual.bottom) ?? {},
    }
  );
};

/**
 * Both fields are required, because an amount without a mode can't be drawn. The reader of cuts
 * uses this too and turns a failed result into false, whereas for the whole clip the field is then
 * just absent.
 */
export const readPersonBlur = recordOf<types.PersonBlur>(
  { amount: clamped(0, 100, Math.round), mode: oneOf(types.PERSON_BLUR_MODES) },
  { required: ['amount', 'mode'] },
);

/** The card's colour may have the form of ffmpeg. A soft edge needs a video without border and frame. */
const videoCard: Clean<types.VideoCard> = (value) => {
  const sent = asRecord(value);
  if (!sent) return null;
  const { border } = sent;
  // The prefix is changed before the colour is checked, so '0x112233' is read as '#112233'. A
  // border that isn't a text becomes undefined and counts as absent, without costing the card its
  // other fields.
  const card = cardFields({
    ...sent,
    border: typeof border === 'string' ? border.replace(/^\s*0x/i, '#') : undefined,
  });
  // This looks at the card as read and not as sent. An invalid border is gone by now and leaves
  // the soft edge alone, while a valid border or frame removes it.
  if (card?.border || card?.frame) delete card.soft;
  return card;
};
/**
 * Declared after videoCard, which is fine because videoCard runs when a payload is read, and by
 * then the module is loaded.
 */
const cardFields = recordOf<types.VideoCard>({
  round: onlyTrue,
  // The word 'auto' is let through as it is, ahead of the colour check.
  border: (border) => (border === 'auto' ? border : color(border)),
  frame: oneOf(types.CARD_FRAMES),
  titleRoom: onlyTrue,
  soft: onlyTrue,
});

/**
 * Spread into the table of readPayload, which drops keys it doesn't know. A new picture setting
 * therefore needs an entry here to get through, and satisfies makes the compiler check its name
 * and type against RenderPayload.
 */
export const pictureFields = {
  aspect: oneOf(types.ASPECTS),
  renderQuality: oneOf(['hd'] as const),
  videoFidelity: oneOf(['high'] as const),
  layout: oneOf(types.LAYOUTS),
  dualFrame,
  videoZoom: zoom,
  videoAlignX: percent,
  videoAlignY: percent,
  videoPlace: cleanVideoPlace,
  sourceCrop: normalizeSourceCrop,
  rotate: oneOf([90, 180, 270] as const),
  mirror: onlyTrue,
  // The named colours are tried first, then a hex colour; a value that is neither leaves the field
  // absent.
  canvasBackground: (value) =>
    oneOf(types.CANVAS_BACKGROUND_COLORS)(value) ?? passing(types.isHexColor)(value),
  backgroundImage: recordOf(
    { path: text(1), dim: limited(0, types.MAX_BACKGROUND_DIM) },
    { required: ['path'] },
  ),
  videoCard,
  videoTone: oneOf(types.VIDEO_TONES),
  faceFollow: oneOf(types.FACE_FOLLOWS),
  faceZoomMax: zoom,
  personBlur: readPersonBlur,
  personMaskProject: passing(isValidId),
  audioWave: recordOf(
    { style: oneOf(types.AUDIO_WAVE_STYLES), color: colorOrGreen },
    { required: ['style'] },
  ),
  sourceAspectRatio: anyNumber,
  layers: listOf(completeLayer),
} satisfies Partial<FieldTable<RenderPayload>>;

// ---- Brand and cards --------------------------------------------------------------------------------------

const brandText: Clean<string> = (value) =>
  typeof value === 'string' ? value.replace(/\s+/g, ' ').trim().slice(0, 40) : null;

/**
 * Just the mode is required here. Whether the card has something to say is decided in readEnding.
 */
const ending = recordOf<PayloadEnding>(
  {
    mode: oneOf(['brand-info'] as const),
    brandName: overlayText,
    message: overlayText,
    contact: overlayText,
    accentColor: colorOrGreen,
    markPath: text(1),
    markPlacement: oneOf(['above', 'left'] as const),
  },
  { required: ['mode'] },
);

/**
 * A card needs a name, a message or a contact. One with nothing but a mode and a markPath is
 * dropped, since the mark alone doesn't make an ending.
 */
const readEnding: Clean<PayloadEnding> = (value) => {
  const card = ending(value);
  return card && (card.brandName || card.message || card.contact) ? card : null;
};

/**
 * Serves the intro and the ending video. Without a valid path the whole entry is dropped.
 */
const video = recordOf({ path: text(1) }, { required: ['path'] });

/**
 * Spread into the payload's table like pictureFields. The brand overlay has no required field, so
 * an invalid size is dropped while the name beside it stays.
 */
export const attachedFields = {
  introCover: onlyTrue,
  ending: readEnding,
  effects: recordOf({ fadeOut: flag }),
  introVideo: video,
  endingVideo: video,
  thumbnailImage: text(1),
  thumbnailAt: moment,
  brandOverlay: recordOf<NonNullable<RenderPayload['brandOverlay']>>({
    brandName: brandText,
    markPath: text(1),
    placement: oneOf(types.BRAND_PLACEMENTS),
    size: oneOf(types.BRAND_SIZES),
    template: passing((value): value is string => /^[a-z\d-]{1,40}$/.test(String(value))),
    cta: brandText,
    markPx: integer(...types.BRAND_MARK_PX),
    namePx: integer(...types.BRAND_NAME_PX),
    nameFont: sanitizeFontFamily,
    nameColor: passing(types.isColor),
  }),
} satisfies Partial<FieldTable<RenderPayload>>;
