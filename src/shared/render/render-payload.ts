/**
 * The record that describes a short video. The editor writes it, and films, stills, the stage, caption rows and exports
 * are made from it. A key is present only when its feature is on. `readPayload` checks it once, where it
 * enters the core; an absent field has its default.
 */

import type { SourceSeconds } from '../clocks.ts';
import type { CaptionAnimation } from '../project/captions/caption-animations.ts';
import type { LayerEffect } from '../project/looks/effect-catalogue.ts';
import type {
  Aspect,
  AUDIO_WAVE_STYLES,
  BACKGROUND_STRENGTHS,
  BrandPlacement,
  CANVAS_BACKGROUND_COLORS,
  CAPTION_BACKGROUNDS,
  CaptionShadow,
  CaptionStyle,
  Color,
  CutFrame,
  CutTransition,
  DualFrame,
  FACE_FOLLOWS,
  FaceSummary,
  FramePart,
  HexColor,
  Layer,
  Layout,
  Narration,
  PersonBlur,
  Rotation,
  SfxCue,
  SilenceTrimMode,
  SourceCrop,
  Stroke,
  TextPositionPreset,
  TITLE_BACKGROUNDS,
  TitleLine,
  TitleSize,
  TransitionLength,
  VIDEO_TONES,
  VideoCard,
  VideoPlace,
  VOICE_ENHANCEMENTS,
} from '../project/project-types.ts';
import type { CaptionLineMode, EmphasisKeyword, LineWord, StoredCue } from './caption-types.ts';

// Payload fields accept the same values as those of the project record.
export type { Layer } from '../project/project-types.ts';
export { CAPTION_STYLES } from '../project/project-types.ts';

/** The file of a second camera. `offset` is its time minus the source's, in seconds. */
export interface SegmentAngle {
  path: string;
  offset: number;
}

/** One caption line of a cut as the editor sends it. Times count from the cut's start. */
export interface PayloadCaption {
  startSeconds?: number;
  endSeconds?: number;
  text?: string;
  id?: string;
  /** The user set the times of this line, so trimming silence doesn't move it. */
  hand?: boolean;
  /** The line marks speech, but isn't drawn. */
  hidden?: boolean;
  silent?: boolean;
  cues?: StoredCue[];
  words?: LineWord[];
  mergedCaptionIds?: string[];
  /** The line continues the text of the previous cut. */
  continues?: boolean;
  /** The line's index among the cut's lines in the payload. */
  sourceIndex?: number;
  /** The time of this line is cut out, with picture and sound. */
  excluded?: boolean;
  translation?: { language: string; text: string };
}

/** One stretch of the source. Cuts are listed in playing order. */
export interface RenderCut {
  id?: string;
  sourceStartSeconds: number;
  sourceEndSeconds: number;
  boundaryEditedByUser?: boolean;
  coldOpen?: boolean;
  repeat?: boolean;
  layout?: Layout;
  face?: FaceSummary;
  frame?: CutFrame;
  dualTop?: FramePart;
  mirror?: boolean;
  personBlur?: false | PersonBlur;
  focus?: 'top' | 'bottom';
  faceTrack?: number[][];
  faceTrackGaps?: number[][];
  speed?: number;
  angle?: SegmentAngle;
  faceInAngle?: boolean;
  transitionIn?: CutTransition;
  transitionLength?: TransitionLength;
  transitionSound?: string;
  text?: string;
  purpose?: string;
  captions?: PayloadCaption[];
  excludedCaptionIndexes?: number[];
}

export interface PayloadCandidate {
  id?: string;
  title?: string;
  hook?: string;
  reason?: string;
  /** The source range of a clip without cuts. Its captions follow. */
  startSeconds?: number;
  endSeconds?: number;
  captions?: PayloadCaption[];
  segments?: RenderCut[];
}

export interface PayloadTitle {
  mode: 'intro' | 'fixed';
  line1?: string;
  line2?: string;
  line3?: string;
  line1Color?: Color;
  line2Color?: Color;
  line3Color?: Color;
  size?: TitleSize;
  line1Size?: TitleSize;
  line2Size?: TitleSize;
  line3Size?: TitleSize;
  /** The title's size in percent, 50 to 200. Replaces the named sizes of lines without their own size. */
  scale?: number;
  align?: 'left' | 'center' | 'right';
  positionPreset?: TextPositionPreset;
  offsetX?: number;
  offsetY?: number;
  emphasisKeywords?: EmphasisKeyword[];
  sourceAspectRatio?: number;
  italic?: boolean;
  underline?: boolean;
  bold?: boolean;
  fit?: boolean;
  letterSpacing?: number;
  lineSpacing?: number;
  outline?: Stroke;
  outline2?: Stroke;
  outline3?: Stroke;
  glow?: Stroke;
  shadow?: Pick<CaptionShadow, 'color' | 'depth'> & { angle?: number };
  shadowBlur?: number;
  line1FontPreset?: string;
  line2FontPreset?: string;
  line3FontPreset?: string;
  fontFamily?: string;
  boxColor?: Color;
  line2BoxColor?: Color;
  boxOn?: TitleLine;
  tagColor?: Color;
  /** How much of a wide frame's width the title may take, in percent. Absent for large ones, as on thumbnails. */
  room?: number;
}

export interface PayloadEnding {
  mode: 'brand-info';
  brandName?: string;
  message?: string;
  contact?: string;
  accentColor?: Color;
  markPath?: string;
  markPlacement?: 'above' | 'left';
}

interface PayloadBrandOverlay {
  brandName?: string;
  markPath?: string;
  placement?: BrandPlacement;
  size?: 'normal' | 'small';
  template?: string;
  cta?: string;
  markPx?: number;
  namePx?: number;
  nameFont?: string;
  nameColor?: Color;
}

interface PayloadBgm {
  id: string;
  volume?: number;
  fade?: boolean;
  ducking?: boolean;
  gain?: number;
}

export interface AudioWave {
  style: (typeof AUDIO_WAVE_STYLES)[number];
  color?: Color;
}

/** A word whose time in the source was measured by the aligner. */
export interface PrecisionWord {
  captionId: string;
  /** The word's place in its caption line. */
  wordIndex: number;
  text: string;
  start: SourceSeconds;
  end?: SourceSeconds;
  /** From 0 to 1. */
  confidence?: number;
  /** The word has characters that the aligner doesn't know. */
  unknownChars?: string;
  /** How many characters were aligned, such as "3/4". */
  alignedChars?: string;
}

/** The settings for captions and texts. `caption-render-options` decides for each whether it reaches the captions. */
export interface PayloadTexts {
  captionStyle?: CaptionStyle;
  captionLineMode?: CaptionLineMode;
  captionLineBalance?: boolean;
  maxLineChars?: number;
  captionBackground?: (typeof CAPTION_BACKGROUNDS)[number];
  titleBackground?: (typeof TITLE_BACKGROUNDS)[number];
  backgroundStrength?: (typeof BACKGROUND_STRENGTHS)[number] | number;
  fontPreset?: string;
  captionFontPreset?: string;
  titleFontPreset?: string;
  captionFontFamily?: string;
  translationFontFamily?: string;
  textPositionPreset?: TextPositionPreset;
  captionOffsetY?: number;
  captionPositionY?: number;
  captionScale?: number;
  emphasisKeywords?: EmphasisKeyword[];
  emphasisBold?: boolean;
  emphasisEffect?: { effect: LayerEffect; color?: Color };
  captionLetterSpacing?: number;
  captionLineSpacing?: number;
  captionBold?: boolean;
  captionItalic?: boolean;
  captionUnderline?: boolean;
  captionWordTint?: boolean;
  captionAnimation?: CaptionAnimation;
  captionAnimationColor?: Color;
  captionColor?: Color;
  captionBoxColor?: Color;
  captionAlign?: 'left' | 'right';
  captionShadow?: Omit<CaptionShadow, 'blur'> & { blur?: number };
  captionOutlines?: Stroke[];
  captionBilingual?: 'above' | 'below';
  captionRtl?: boolean;
  /** Ids of captions that aren't drawn, because the picture shows their words. */
  captionsOnCards?: string[];
  fillCaptionGaps?: boolean;
  preserveCaptionCues?: boolean;
}

export interface RenderPayload extends PayloadTexts {
  // Fields for source, cuts and timing
  videoPath?: string;
  candidate?: PayloadCandidate;
  removeMusic?: boolean;
  musicLevel?: number;
  silenceTrimMode?: SilenceTrimMode;
  speed?: number;
  precisionWords?: PrecisionWord[];
  captionOffsetSeconds?: number;

  // Fields for frame and picture
  aspect?: Aspect;
  renderQuality?: 'hd';
  videoFidelity?: 'high';
  layout?: Layout;
  dualFrame?: DualFrame;
  videoZoom?: number;
  videoAlignX?: number;
  videoAlignY?: number;
  videoPlace?: VideoPlace;
  sourceCrop?: SourceCrop;
  rotate?: Rotation;
  mirror?: boolean;
  canvasBackground?: (typeof CANVAS_BACKGROUND_COLORS)[number] | HexColor;
  backgroundImage?: { path: string; dim?: number };
  videoCard?: VideoCard;
  videoTone?: (typeof VIDEO_TONES)[number];
  faceFollow?: (typeof FACE_FOLLOWS)[number];
  faceZoomMax?: number;
  personBlur?: PersonBlur;
  /** The id of the project whose person masks are used. */
  personMaskProject?: string;
  audioWave?: AudioWave;
  sourceAspectRatio?: number;

  // Fields for title, cards and attached videos
  title?: PayloadTitle;
  introCover?: boolean;
  ending?: PayloadEnding;
  effects?: { fadeOut?: boolean };
  introVideo?: { path: string };
  endingVideo?: { path: string };
  thumbnailImage?: string;
  /** The source second of the scene that the file shows first, as its thumbnail. */
  thumbnailAt?: number;

  // Fields for sound
  audio?: { voiceEnhancement?: (typeof VOICE_ENHANCEMENTS)[number]; cutFade?: boolean };
  sourceVolume?: number;
  bgm?: PayloadBgm;
  narration?: Narration;
  sfx?: SfxCue[];

  // Fields for overlays
  brandOverlay?: PayloadBrandOverlay;
  layers?: Layer[];

  // Fields for a single request, which don't change the clip's look
  bypassFrameCache?: boolean;
  previewMode?: 'quick' | 'segment' | 'full';
  previewProfile?: 'legacy';
}
