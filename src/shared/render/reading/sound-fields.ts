/** Reads a payload's settings for sound. */
import { finiteNumber, roundTo } from '../../numbers.ts';
import {
  between,
  type Clean,
  type FieldTable,
  flag,
  listOf,
  oneOf,
  onlyTrue,
  recordOf,
  text,
} from '../../project/checks/fields.ts';
import { MAX_SFX_VOLUME, MIN_SFX_VOLUME } from '../../project/editor-limits.ts';
import * as types from '../../project/project-types.ts';
import { asRecord } from '../../record.ts';
import type { RenderPayload } from '../render-payload.ts';
import { limited, moment } from './values.ts';

/**
 * Limits a level to 0 to 1, so 1.4 becomes 1.
 */
const loudness = limited(0, 1);

/**
 * The path and the volume are indispensable, and without either the narration is dropped. The
 * start is forgiving: a missing or negative one becomes 0.
 */
const narration: Clean<types.Narration> = (value) => {
  const { path, from, volume } = asRecord(value) ?? {};
  // Whether there is a number at all is checked before limiting, so that a missing volume can't
  // pass for a level.
  const level = finiteNumber(volume) === null ? null : loudness(volume);
  if (typeof path !== 'string' || !path || level === null) return null;
  return { path, from: Math.max(0, finiteNumber(from) ?? 0), volume: level };
};

/** A volume outside the range is a mistake, and not a wish for the loudest sound. */
const sourceVolume: Clean<number> = (value) => {
  // finiteNumber comes first so that a text such as '1.5' reaches the range check as a number.
  const volume = between(0, 2)(finiteNumber(value));
  return volume === null ? null : roundTo(volume, 2);
};

/**
 * A volume of 0, an empty text or a word counts as not chosen and isn't raised to the minimum.
 * Other numbers are limited, so '9' becomes 0.35.
 */
const bgmVolume: Clean<number> = (value) =>
  Number(value) ? limited(types.MIN_BGM_VOLUME, types.MAX_BGM_VOLUME)(value) : null;

export const soundFields = {
  removeMusic: onlyTrue,
  musicLevel: oneOf(types.MUSIC_LEVELS),
  audio: recordOf({ voiceEnhancement: oneOf(types.VOICE_ENHANCEMENTS), cutFade: flag }),
  sourceVolume,
  bgm: recordOf<NonNullable<RenderPayload['bgm']>>(
    {
      // The id 'none' stands for no music. Reading it as null fails the required id, which removes
      // the whole entry along with any volume sent with it.
      id: (value) => (value === 'none' ? null : text(1)(value)),
      volume: bgmVolume,
      fade: flag,
      ducking: flag,
      // A gain of 1 changes nothing and is left out, so that a payload with it equals one without.
      gain: (value) => (value === 1 ? null : between(1, types.MAX_BGM_GAIN)(value)),
    },
    { required: ['id'] },
  ),
  narration,
  sfx: listOf(
    recordOf<types.SfxCue>(
      { id: text(1), sound: text(1), at: moment, volume: limited(MIN_SFX_VOLUME, MAX_SFX_VOLUME) },
      { required: ['sound', 'at'] },
    ),
  ),
} satisfies Partial<FieldTable<RenderPayload>>;
