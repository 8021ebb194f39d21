// Checks and cleans a clip's design, field by field. Every change of a design passes through here.

import { cleanVideoPlace, normalizeSourceCrop } from '../../orientation.ts';
import { asRecord } from '../../record.ts';
import { MAX_STYLE_TEXT, MAX_TTS_TEXT, TTS_SPEEDS, TTS_STYLE_KEYS } from '../../speech.ts';
import { CAPTION_ANIMATIONS } from '../captions/caption-animations.ts';
import * as limits from '../editor-limits.ts';
import { cleanLayer } from '../layers/clean-layer.ts';
import { LAYER_EFFECTS } from '../looks/effect-catalogue.ts';
import type {
  Background,
  Bgm,
  Brand,
  CaptionShadow,
  CutFrame,
  Design,
  DualFrame,
  EmphasisKeyword,
  FramePart,
  HexColor,
  Narration,
  NarrationLine,
  Outro,
  PauseAuto,
  PersonBlur,
  RecordedDub,
  RecordedSpeech,
  SfxCue,
  ShotFrame,
  Stroke,
  TitleBlock,
  VideoCard,
  VoiceRecording,
} from '../project-types.ts';
import * as types from '../project-types.ts';
import {
  anyNumber,
  between,
  type Clean,
  type FieldTable,
  flag,
  integer,
  listOf,
  notEmpty,
  oneOf,
  onlyTrue,
  passing,
  recordOf,
  text,
} from './fields.ts';

export const color = passing(types.isColor);
const percent = between(0, 100);
const share = between(0, 1);
const presetName = text(1);

/** Shortens a text to its limit without splitting a character. */
export function cappedText(max: number): Clean<string> {
  return (value) => {
    if (typeof value !== 'string') return null;
    return value.length <= max ? value : value.slice(0, max).replace(/[\uD800-\uDBFF]$/, '');
  };
}

const stroke = recordOf<Stroke>({ color, width: anyNumber }, { required: ['color', 'width'] });

const frameFields: FieldTable<FramePart> = {
  zoom: between(types.MIN_VIDEO_ZOOM, types.MAX_VIDEO_ZOOM, 2),
  alignX: between(0, 100, 0),
  alignY: between(0, 100, 0),
};
export const cleanFrame = recordOf<FramePart>(frameFields, { strict: 'all' });

const shotFrame = recordOf<ShotFrame>(
  { ...frameFields, start: between(0, Number.MAX_VALUE, 3) },
  { required: ['start'], strict: 'all' },
);
export const cleanCutFrame = recordOf<CutFrame>(
  { ...frameFields, shots: notEmpty(listOf(shotFrame)) },
  { strict: 'all' },
);

export const cleanPersonBlur = recordOf<PersonBlur>(
  { amount: integer(0, 100), mode: oneOf(types.PERSON_BLUR_MODES) },
  { required: ['amount', 'mode'] },
);

export const cleanBackground: Clean<Background> = (value) => {
  const background = asRecord(value);
  if (background?.kind === 'blur') return { kind: 'blur' };
  if (background?.kind === 'color') {
    const { color: canvas } = background;
    const known = types.isMemberOf(types.CANVAS_BACKGROUND_COLORS, canvas) || types.isHexColor(canvas);
    return known ? { kind: 'color', color: canvas } : null;
  }
  if (background?.kind !== 'image') return null;
  const path = text(1)(background.path);
  const dim = between(0, types.MAX_BACKGROUND_DIM, 3)(background.dim);
  return path !== null && dim !== null ? { kind: 'image', path, dim } : null;
};

const brandColor: Clean<HexColor> = (value) =>
  types.isBrandColor(value) ? (value.toLowerCase() as HexColor) : null;

const fontName: Clean<string> = (value) => {
  const name = typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : '';
  return text(1, limits.MAX_FONT_NAME_CHARS)(name);
};

const brand = recordOf<Brand>(
  {
    name: text(),
    markPath: text(),
    cta: text(),
    placement: oneOf(types.BRAND_PLACEMENTS),
    size: oneOf(types.BRAND_SIZES),
    color: brandColor,
    markPx: integer(...types.BRAND_MARK_PX),
    namePx: integer(...types.BRAND_NAME_PX),
    nameFont: fontName,
    nameColor: color,
  },
  { strict: ['name', 'markPath', 'cta', 'placement', 'size', 'color'] },
);

/** An empty colour is treated as no colour. */
export const cleanBrand: Clean<Brand> = (value) => {
  const record = asRecord(value);
  return brand(record?.color === '' ? { ...record, color: undefined } : record);
};

const outro = recordOf<Outro>(
  { enabled: flag, message: text(), contact: text(), videoPath: text(), accentColor: color },
  { strict: 'all' },
);

export const cleanOutro: Clean<Outro> = (value) => {
  const record = asRecord(value);
  return record && outro({ ...record, enabled: record.enabled ?? false });
};

export const cleanBgm = recordOf<Bgm>(
  {
    // The user's own music has its file's path as id.
    id: text(1, 260),
    volume: between(types.MIN_BGM_VOLUME, types.MAX_BGM_VOLUME),
    fade: flag,
    ducking: flag,
    gain: (value) => (value === 1 ? null : between(1, types.MAX_BGM_GAIN)(value)),
  },
  { required: ['id', 'volume', 'fade', 'ducking'] },
);

const CARD_KEYS = ['round', 'border', 'frame', 'titleRoom', 'soft'];

export const cleanVideoCard: Clean<VideoCard> = (value) => {
  const record = asRecord(value);
  if (!record || Object.keys(record).some((key) => !CARD_KEYS.includes(key))) return null;
  const { round, ...rest } = record;
  if (round !== undefined && typeof round !== 'boolean') return null;
  const card = recordOf<VideoCard>(
    {
      round: onlyTrue,
      border: (border) => (border === 'auto' ? border : color(border)),
      frame: oneOf(types.CARD_FRAMES),
      titleRoom: onlyTrue,
      soft: onlyTrue,
    },
    { strict: 'all' },
  )({ ...rest, ...(round && { round }) });
  if (card?.border || card?.frame) delete card.soft;
  return card && Object.keys(card).length > 0 ? card : null;
};

const narrationLine = recordOf<NarrationLine>(
  {
    text: text(1, MAX_TTS_TEXT),
    path: text(1),
    seconds: (value) => (value === 0 ? null : between(0, limits.MAX_NARRATION_LINE_SECONDS)(value)),
    at: between(0, Number.MAX_VALUE),
    speed: oneOf<number>(TTS_SPEEDS),
    voice: text(1, 64),
    lang: text(1, 16),
    style: oneOf<string>(TTS_STYLE_KEYS),
    styleText: text(1, MAX_STYLE_TEXT),
  },
  { required: ['text', 'path', 'seconds', 'at'], strict: 'all' },
);

/** One invalid line makes the list useless, because the joined sound file would no longer match it. */
export const cleanNarrationLines: Clean<NarrationLine[]> = (value) => {
  if (!Array.isArray(value) || value.length === 0 || value.length > limits.MAX_NARRATION_LINES) return null;
  const lines = value.map(narrationLine).filter((line) => line !== null);
  return lines.length === value.length ? lines : null;
};

const moment = between(0, Number.MAX_VALUE);
const recordedSpeech = recordOf<VoiceRecording & RecordedSpeech>(
  {
    path: text(1),
    voice: text(1),
    spans: listOf(recordOf({ start: moment, end: moment }, { required: ['start', 'end'] })),
    speed: between(0.1, 10),
  },
  { required: ['path', 'voice', 'spans', 'speed'] },
);
const recordedDub = recordOf<VoiceRecording & RecordedDub>(
  {
    path: text(1),
    lang: text(1, 16),
    lines: listOf(
      recordOf({ text: text(1), from: moment, seconds: moment }, { required: ['text', 'from', 'seconds'] }),
    ),
  },
  { required: ['path', 'lang', 'lines'] },
);

const cleanNarration = recordOf<Narration>(
  {
    path: text(1),
    from: between(0, Number.MAX_VALUE, 3),
    volume: between(0, 1),
    lines: cleanNarrationLines,
    seconds: between(0, Number.MAX_VALUE, 3),
    recording: (value) => recordedSpeech(value) ?? recordedDub(value),
  },
  { required: ['path', 'from', 'volume'], strict: ['lines'] },
);

const EDGE = 1e-9;

/** Checks a rule for cutting pauses. `facts` allows the fields that say it has run, which templates may not have. */
export function isPauseAuto(value: unknown, { facts = false } = {}): value is PauseAuto {
  const rule = asRecord(value);
  const keys = facts ? ['overSeconds', 'keepSeconds', 'ran', 'cut'] : ['overSeconds', 'keepSeconds'];
  if (!rule || Object.keys(rule).some((key) => !keys.includes(key))) return false;
  const within = ({ min, max }: { min: number; max: number }) => between(min - EDGE, max + EDGE);
  const over = within(types.PAUSE_OVER_LIMITS)(rule.overSeconds);
  const keep = within(types.PAUSE_KEEP_LIMITS)(rule.keepSeconds);
  if (over === null || keep === null || keep > over + EDGE) return false;
  return (
    (rule.ran === undefined || rule.ran === true) &&
    (rule.cut === undefined || integer(0, 9999)(rule.cut) !== null)
  );
}

const titleSize = oneOf(types.TITLE_SIZES);

export const titleFields: FieldTable<TitleBlock> = {
  mode: oneOf(types.TITLE_MODES),
  line1: cappedText(limits.MAX_TITLE_LINE_CHARS.line1),
  line2: cappedText(limits.MAX_TITLE_LINE_CHARS.line2),
  line3: cappedText(limits.MAX_TITLE_LINE_CHARS.line3),
  line1Color: color,
  line2Color: color,
  line3Color: color,
  boxColor: color,
  line2BoxColor: color,
  tagColor: color,
  size: titleSize,
  line1Size: titleSize,
  line2Size: titleSize,
  line3Size: titleSize,
  fontPreset: presetName,
  line1FontPreset: presetName,
  line2FontPreset: presetName,
  line3FontPreset: presetName,
  fontFamily: presetName,
  boxOn: oneOf(types.TITLE_LINES),
  shadowBlur: anyNumber,
  letterSpacing: anyNumber,
  lineSpacing: anyNumber,
  scale: between(50, 200),
  fit: flag,
  bold: flag,
  italic: flag,
  underline: flag,
  positionPreset: oneOf(types.TEXT_POSITION_PRESETS),
  align: oneOf(types.TITLE_ALIGNS),
  background: oneOf(types.TITLE_BACKGROUNDS),
  // The title's shift in percent of the frame. It is limited further when the title is drawn.
  offsetX: between(-100, 100),
  offsetY: between(-100, 100),
  outline: stroke,
  outline2: stroke,
  outline3: stroke,
  glow: stroke,
  shadow: recordOf({ color, depth: anyNumber }, { required: ['color', 'depth'] }),
};

export const cleanTitleSpot = recordOf<types.TitleSpot>({
  positionPreset: titleFields.positionPreset,
  offsetY: titleFields.offsetY,
  room: integer(1, types.WHOLE_TITLE_ROOM),
  foundIn: text(1),
});

export const emphasisFields: FieldTable<EmphasisKeyword> = {
  id: text(1),
  text: text(1),
  color,
  applyTo: oneOf(['caption', 'title'] as const),
  style: oneOf(['highlight'] as const),
  scale: anyNumber,
  fontPreset: presetName,
};
export const cleanEmphasis = recordOf(emphasisFields, { required: ['id', 'text', 'color'] });

export const designFields: FieldTable<Design> = {
  aspect: oneOf(types.ASPECTS),
  layout: oneOf(types.LAYOUTS),
  renderQuality: oneOf(types.RENDER_QUALITIES),
  videoFidelity: oneOf(types.VIDEO_FIDELITIES),
  speed: passing(types.isSpeed),
  silenceTrimMode: oneOf(types.SILENCE_TRIM_MODES),
  pauseAuto: (value) => (isPauseAuto(value, { facts: true }) ? value : null),
  endFade: oneOf([false] as const),

  videoZoom: between(types.MIN_VIDEO_ZOOM, types.MAX_VIDEO_ZOOM),
  videoAlignX: percent,
  videoAlignY: percent,
  videoPlace: cleanVideoPlace,
  videoCard: cleanVideoCard,
  dualFrame: recordOf<DualFrame>(
    { split: between(types.MIN_DUAL_SPLIT, types.MAX_DUAL_SPLIT), top: cleanFrame, bottom: cleanFrame },
    { required: ['split', 'top', 'bottom'] },
  ),
  faceFollow: oneOf(types.FACE_FOLLOWS),
  faceZoomMax: between(types.MIN_VIDEO_ZOOM, types.MAX_VIDEO_ZOOM),
  autoLayout: text(1),
  personBlur: cleanPersonBlur,
  rotate: oneOf([90, 180, 270] as const),
  mirror: onlyTrue,
  sourceCrop: normalizeSourceCrop,
  keepSourceBars: onlyTrue,
  background: cleanBackground,

  captionStyle: oneOf(types.CAPTION_STYLES),
  hiddenCaptionStyle: oneOf(types.CAPTION_STYLES),
  captionFontPreset: presetName,
  captionFontFamily: text(),
  translationFontFamily: text(),
  captionScale: anyNumber,
  captionOffsetY: anyNumber,
  maxLineChars: anyNumber,
  captionLineMode: oneOf(types.CAPTION_LINE_MODES),
  captionBackground: oneOf(types.CAPTION_BACKGROUNDS),
  backgroundStrength: (value) =>
    types.isMemberOf(types.BACKGROUND_STRENGTHS, value) ? value : percent(value),
  captionLetterSpacing: between(-10, 30),
  captionLineSpacing: between(-20, 80),
  captionBold: onlyTrue,
  captionItalic: onlyTrue,
  captionUnderline: onlyTrue,
  captionWordTint: onlyTrue,
  captionAnimation: oneOf(CAPTION_ANIMATIONS),
  captionAnimationColor: text(),
  captionColor: color,
  captionBoxColor: color,
  captionAlign: oneOf(types.CAPTION_ALIGNS),
  captionShadow: recordOf<CaptionShadow>(
    { color, depth: anyNumber, blur: anyNumber, angle: anyNumber },
    { required: ['color', 'depth', 'blur', 'angle'] },
  ),
  captionOutlines: listOf(stroke),
  captionBilingual: oneOf(types.BILINGUAL_POSITIONS),
  fillCaptionGaps: flag,
  emphasis: listOf(cleanEmphasis),
  emphasisBold: onlyTrue,
  emphasisEffect: recordOf({ effect: oneOf(LAYER_EFFECTS), color }, { required: ['effect', 'color'] }),

  title: recordOf(titleFields, { required: ['mode'] }),
  brand: cleanBrand,
  intro: recordOf({ videoPath: text(1) }, { required: ['videoPath'] }),
  outro: cleanOutro,
  thumbnail: recordOf({ enabled: flag, imagePath: text(1) }, { required: ['enabled'] }),
  layers: listOf(cleanLayer, types.MAX_LAYERS),
  subtitleCover: recordOf<types.SubtitleCover>(
    {
      band: recordOf({ x: share, y: share, w: share, h: share }, { required: ['x', 'y', 'w', 'h'] }),
      layers: listOf(text(1), types.MAX_LAYERS),
    },
    { required: ['layers'] },
  ),

  sourceVolume: between(0, 2),
  removeMusic: onlyTrue,
  musicLevel: oneOf(types.MUSIC_LEVELS),
  voiceEnhance: oneOf(types.VOICE_ENHANCEMENTS),
  bgm: cleanBgm,
  narration: cleanNarration,
  sfx: listOf(
    recordOf<SfxCue>(
      { id: text(1), sound: text(1), at: between(0, Number.MAX_VALUE), volume: between(0.1, 2) },
      { required: ['sound', 'at'] },
    ),
    limits.MAX_SFX,
  ),
  audioWave: recordOf({ style: oneOf(types.AUDIO_WAVE_STYLES), color }, { required: ['style', 'color'] }),
  translation: asRecord,
};

export const cleanDesign = recordOf(designFields);
