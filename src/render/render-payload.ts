/**
 * The one record that describes a short. The editor writes it; films, stills, the stage, caption rows and the
 * exports are all made from it. A key stands in it only when its feature is on. The core trusts none of it:
 * whoever reads a field cleans it and falls back to its default.
 */
import type {
  CaptionLineMode,
  CaptionStyle,
  EmphasisKeyword,
  LineWord,
  StoredCue,
  TextPositionPreset,
  TitleLineName,
} from '../captions/types.ts';

export const ASPECTS = ['9:16', '16:9', '1:1', '4:5', '3:4', '4:3', '5:4'] as const;
export type Aspect = (typeof ASPECTS)[number];

export const LAYOUTS = [
  'blur-background',
  'original-fit',
  'square-title',
  'top-gradient',
  'bottom-info',
] as const;
export type Layout = (typeof LAYOUTS)[number];

export const SILENCE_TRIM_MODES = ['off', 'light', 'normal'] as const;
export type SilenceTrimMode = (typeof SILENCE_TRIM_MODES)[number];

export const ROTATIONS = [0, 90, 180, 270] as const;
export type Rotation = (typeof ROTATIONS)[number];

export const SEGMENT_TRANSITIONS = [
  'fade',
  'flash',
  'zoom',
  'dissolve',
  'blur',
  'pixel',
  'slide-left',
  'slide-right',
  'slide-up',
  'slide-down',
  'wipe-left',
  'wipe-right',
  'wipe-up',
  'wipe-down',
  'circle',
  'clock',
  'cross-zoom',
  'flip',
  'move-dissolve',
] as const;
export type SegmentTransition = (typeof SEGMENT_TRANSITIONS)[number];

export const TRANSITION_LENGTHS = ['short', 'long'] as const;
export type TransitionLength = (typeof TRANSITION_LENGTHS)[number];

export const FACE_FOLLOW_MODES = ['track', 'punch', 'smooth'] as const;
export type FaceFollow = (typeof FACE_FOLLOW_MODES)[number];

export const VIDEO_TONES = ['original', 'grayscale', 'soft', 'clear'] as const;
export type VideoTone = (typeof VIDEO_TONES)[number];

export const VOICE_ENHANCEMENTS = ['off', 'standard', 'clear', 'clean'] as const;
export type VoiceEnhancement = (typeof VOICE_ENHANCEMENTS)[number];

/** The names a colour may have beside `#rgb` and `#rrggbb`. */
export const PALETTE_COLORS = ['green', 'yellow', 'blue', 'orange', 'cyan', 'white', 'ink'] as const;
export type PaletteColor = (typeof PALETTE_COLORS)[number];
export type Color = PaletteColor | (string & {});

export const CANVAS_BACKGROUNDS = ['black', 'white', 'navy', 'gray', 'ivory', 'brand'] as const;

export const CAPTION_STYLES: readonly CaptionStyle[] = [
  'outline',
  'box',
  'large-bottom',
  'square-card',
  'none',
];
export const CAPTION_LINE_MODES: readonly CaptionLineMode[] = ['auto', 'one', 'two'];

export const CAPTION_BACKGROUNDS = ['none', 'box', 'bar', 'card'] as const;
export type CaptionBackground = (typeof CAPTION_BACKGROUNDS)[number];

export const TITLE_BACKGROUNDS = ['none', 'top-bar', 'box'] as const;
export type TitleBackground = (typeof TITLE_BACKGROUNDS)[number];

export const BACKGROUND_STRENGTHS = ['light', 'normal', 'strong'] as const;
export type BackgroundStrength = (typeof BACKGROUND_STRENGTHS)[number] | number;

export const TEXT_POSITION_PRESETS: readonly TextPositionPreset[] = [
  'title-top-caption-bottom',
  'title-bottom-caption-top',
  'title-top-caption-video',
  'title-top-right-caption-bottom',
  'title-top-left-caption-bottom',
  'no-title-caption-bottom',
  'bottom-info',
  'title-middle-caption-bottom',
];

export const TITLE_SIZES = ['small', 'normal', 'large', 'xlarge'] as const;
export type TitleSize = (typeof TITLE_SIZES)[number];

export const BRAND_PLACEMENTS = [
  'auto',
  'top-left',
  'top-center',
  'top-right',
  'bottom-left',
  'bottom-center',
  'off',
] as const;
export type BrandPlacement = (typeof BRAND_PLACEMENTS)[number];

export const PERSON_BLUR_MODES = ['blur', 'dim', 'mono'] as const;
export interface PersonBlur {
  /** 0 to 100. */
  amount: number;
  mode: (typeof PERSON_BLUR_MODES)[number];
}

export const LAYER_KINDS = ['image', 'video', 'text', 'blur', 'effect', 'rank', 'motion'] as const;
/** What every layer has; the fields of its kind stand beside these. Places are shares of the frame. */
export interface Layer {
  id?: string;
  kind: (typeof LAYER_KINDS)[number];
  /** Joined seconds. */
  from: number;
  to: number;
  x: number;
  y: number;
  [field: string]: unknown;
}

/** A crop of the picture: zoom 1 to 3, aligns 0 to 100 with 50 in the middle. */
export interface SegmentFrame {
  zoom?: number;
  alignX?: number;
  alignY?: number;
}

/** Two views of the source, one above the other; `split` is the upper one's share of the height. */
export interface DualFrame {
  split?: number;
  top?: SegmentFrame;
  bottom?: SegmentFrame;
}

/** A box in shares of the source picture. */
export interface SourceCrop {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** The centre of the video on the frame, and its size as a share of the layout's own box. */
export interface VideoPlace {
  x: number;
  y: number;
  size: number;
}

export interface VideoCard {
  round?: true;
  border?: 'auto' | Color;
  frame?: 'glass' | 'phone';
  soft?: true;
  titleRoom?: true;
}

/** Where a person's face sits: shares of the source picture, and the source's width over its height. */
export interface FaceSummary {
  cx: number;
  cy: number;
  h: number;
  aspect: number;
  /** The side the person looks to, -1 to 1. */
  look?: number;
  shot?: 'medium';
  move?: true;
  /** Seconds over which the crop eases in from the cut before. */
  blend?: number;
  via?: true;
}

/** Source second, centre and height of a face, then whatever the tracker added. */
export type FaceTrackRow = [time: number, cx: number, cy: number, h: number, ...rest: unknown[]];

/** A second camera's file; `offset` is its time minus the source's. */
export interface SegmentAngle {
  path: string;
  offset: number;
}

/** One line of a cut as the editor sends it. Times count from the cut's start. */
export interface PayloadCaption {
  startSeconds?: number;
  endSeconds?: number;
  text?: string;
  id?: string;
  /** Kept for its speech, but not drawn. */
  hidden?: boolean;
  silent?: boolean;
  cues?: StoredCue[];
  words?: LineWord[];
  mergedCaptionIds?: string[];
  /** Goes on with the text of the cut before. */
  continues?: boolean;
  /** The line's place in the cut as the payload carried it. */
  sourceIndex?: number;
  /** Taken out of the cut together with its sound. */
  excluded?: boolean;
  translation?: { language: string; text: string };
}

/** One stretch of the source, in the order the clip plays them. */
export interface RenderCut {
  id?: string;
  sourceStartSeconds: number;
  sourceEndSeconds: number;
  boundaryEditedByUser?: boolean;
  coldOpen?: boolean;
  repeat?: boolean;
  layout?: Layout;
  face?: FaceSummary;
  frame?: SegmentFrame;
  dualTop?: SegmentFrame;
  mirror?: boolean;
  personBlur?: false | PersonBlur;
  focus?: 'top' | 'bottom';
  faceTrack?: FaceTrackRow[];
  faceTrackGaps?: [start: number, end: number][];
  speed?: number;
  angle?: SegmentAngle;
  faceInAngle?: boolean;
  transitionIn?: SegmentTransition;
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
  /** The range of a clip without cuts, and its captions. */
  startSeconds?: number;
  endSeconds?: number;
  captions?: PayloadCaption[];
  segments?: RenderCut[];
}

export interface ColorWidth {
  color: Color;
  width: number;
}

export interface TextShadow {
  color?: Color;
  depth?: number;
  blur?: number;
  angle?: number;
}

export interface PayloadTitle {
  mode: 'intro' | 'fixed';
  line1?: string;
  line2?: string;
  line3?: string;
  /** Older names of the first two lines and of the second one's colour. */
  text?: string;
  accentText?: string;
  accentColor?: Color;
  line1Color?: Color;
  line2Color?: Color;
  line3Color?: Color;
  size?: TitleSize;
  line1Size?: TitleSize;
  line2Size?: TitleSize;
  line3Size?: TitleSize;
  /** Percent, 50 to 200; replaces the named sizes of lines without a size of their own. */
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
  outline?: ColorWidth;
  outline2?: ColorWidth;
  outline3?: ColorWidth;
  glow?: ColorWidth;
  shadow?: TextShadow;
  shadowBlur?: number;
  line1FontPreset?: string;
  line2FontPreset?: string;
  line3FontPreset?: string;
  fontFamily?: string;
  boxColor?: Color;
  line2BoxColor?: Color;
  boxOn?: TitleLineName;
  tagColor?: Color;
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

export interface PayloadBrandOverlay {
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

export interface SfxCue {
  sound: string;
  /** Source seconds. */
  at: number;
  volume?: number;
}

export interface PayloadBgm {
  id: string;
  volume?: number;
  fade?: boolean;
  ducking?: boolean;
  gain?: number;
}

/** `from` is in played seconds. */
export interface Narration {
  path: string;
  from: number;
  volume: number;
}

export interface AudioWave {
  style: 'wave' | 'bars';
  color?: Color;
}

export interface RenderPayload {
  // Source, cuts and timing
  videoPath?: string;
  candidate?: PayloadCandidate;
  removeMusic?: boolean;
  musicLevel?: number;
  silenceTrimMode?: SilenceTrimMode;
  speed?: number;
  /** Words with times measured by alignment. */
  precisionWords?: unknown[];
  captionOffsetSeconds?: number;

  // Frame and picture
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
  canvasBackground?: (typeof CANVAS_BACKGROUNDS)[number] | (string & {});
  backgroundImage?: { path: string; dim?: number };
  videoCard?: VideoCard;
  videoTone?: VideoTone;
  faceFollow?: FaceFollow;
  faceZoomMax?: number;
  personBlur?: PersonBlur;
  /** The project whose person masks are read. */
  personMaskProject?: string;
  audioWave?: AudioWave;
  sourceAspectRatio?: number;

  // Captions and text
  captionStyle?: CaptionStyle;
  captionLineMode?: CaptionLineMode;
  captionLineBalance?: boolean;
  maxLineChars?: number;
  captionBackground?: CaptionBackground;
  titleBackground?: TitleBackground;
  backgroundStrength?: BackgroundStrength;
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
  emphasisEffect?: { effect: 'focus-lines' | 'speed-lines'; color?: Color };
  captionLetterSpacing?: number;
  captionLineSpacing?: number;
  captionBold?: boolean;
  captionItalic?: boolean;
  captionUnderline?: boolean;
  captionWordTint?: boolean;
  captionAnimation?: string;
  captionAnimationColor?: Color;
  captionColor?: Color;
  captionBoxColor?: Color;
  captionAlign?: 'left' | 'right';
  captionShadow?: TextShadow;
  captionOutlines?: ColorWidth[];
  captionBilingual?: 'above' | 'below';
  captionRtl?: boolean;
  fillCaptionGaps?: boolean;
  preserveCaptionCues?: boolean;

  // Title, cards and attached videos
  title?: PayloadTitle;
  introCover?: boolean;
  ending?: PayloadEnding;
  effects?: { fadeOut?: boolean };
  introVideo?: { path: string };
  endingVideo?: { path: string };
  thumbnailImage?: string;
  /** Source second of the scene that the file begins with. */
  thumbnailAt?: number;

  // Sound
  audio?: { voiceEnhancement?: VoiceEnhancement; cutFade?: boolean };
  sourceVolume?: number;
  bgm?: PayloadBgm;
  narration?: Narration;
  sfx?: SfxCue[];

  // Overlays
  brandOverlay?: PayloadBrandOverlay;
  layers?: Layer[];

  // What is asked of one request, not part of the clip's look
  bypassFrameCache?: boolean;
  previewMode?: 'quick' | 'segment' | 'full';
  previewProfile?: 'legacy';
}
