/** The records that the modules of the render engine hand to each other. Types only. */

import type { HiddenInSource } from '#layers/compositor/hide-places.ts';
import type { JoinedSeconds, PlayedSeconds, SegmentSeconds, SourceSeconds } from '../clocks.ts';
import type {
  Aspect,
  Color,
  CutFrame,
  CutTransition,
  DualFrame,
  FaceSummary,
  Layer,
  Layout,
  Narration,
  PersonBlur,
  Rotation,
  SilenceTrimMode,
  SourceCrop,
  FramePart as StillFraming,
  TransitionLength,
  VIDEO_TONES,
  VideoCard,
  VideoPlace,
  VOICE_ENHANCEMENTS,
} from '../project/project-types.ts';
import type { CutCaption, PlayRes, RenderCandidate, TitlePayload } from './caption-types.ts';
import type { AudioWave, PayloadCandidate, SegmentAngle } from './render-payload.ts';

export interface Size {
  width: number;
  height: number;
}

/** Whether a frame keeps room for text around the video. With "wide", the video there has the shape of most sources. */
export type TextRoom = boolean | 'wide';

/** What ffprobe reports about a media file; null for unknown values. The size is the one at which players show it. */
export interface MediaInfo {
  durationSeconds: number | null;
  width: number | null;
  height: number | null;
  codec: string | null;
  hasAudio: boolean;
}

/** One pause of a source. A silence map is a list of pauses, sorted by start and without overlaps. */
export interface SilenceInterval {
  startSeconds: SourceSeconds;
  endSeconds: SourceSeconds;
}

// ---- Framing ----------------------------------------------------------------------------------------------

/** A position of the crop window with its speed, in align units (0 to 100) per second. */
export interface FacePathKey {
  t: number;
  alignX: number;
  alignY: number;
  vx: number;
  vy: number;
}

/** How the crop window moves from its place in the previous cut to its place in this one. */
export interface FacePathEase {
  at: number;
  seconds: number;
  zoom: number;
  /** The centre of the window in the previous cut, in shares of the source. */
  cx: number;
  cy: number;
  /** The size of the window at zoom 1, in shares of the source. */
  baseW: number;
  baseH: number;
  /** The zoom in the middle of the move. */
  via?: number;
  aspect?: number;
}

/** The path of a crop window that moves during a cut. Times count from the cut's start. */
export interface FacePath {
  zoom: number;
  keys: FacePathKey[];
  ease?: FacePathEase;
}

/** The visible part of the source: zoom from 1 to 3, aligns from 0 to 100 with 50 in the middle. */
export interface FramePart extends StillFraming {
  path?: FacePath;
}

/** The framing of a cut that follows a face. If it has a path, the other values are those at the cut's start. */
export interface FaceFraming extends FramePart {
  zoom: number;
  alignX: number;
  alignY: number;
}

// ---- The plan ---------------------------------------------------------------------------------------------

/**
 * One rendered cut, or a piece of one (`<cut id>-cue-<k>`). A field that doesn't apply is absent, never null or false,
 * so that unused features leave no trace in the plan file.
 */
export interface PlanSegment {
  id: string;
  startSeconds: SourceSeconds;
  endSeconds: SourceSeconds;
  /** The length on the body: the source length divided by `rate`. */
  durationSeconds: number;
  /** The cut's range before its edges were trimmed. */
  originalStartSeconds?: SourceSeconds;
  originalEndSeconds?: SourceSeconds;
  /** The rate and the source length are set only when the cut has a speed of its own. */
  rate?: number;
  sourceDurationSeconds?: number;
  boundaryEditedByUser?: true;
  coldOpen?: true;
  repeat?: true;
  layout?: Layout;
  face?: FaceSummary;
  frame?: CutFrame;
  mirror?: true;
  /** False switches the clip's effect off. */
  personBlur?: false | PersonBlur;
  focus?: 'top' | 'bottom';
  dualTop?: StillFraming;
  faceTrack?: number[][];
  faceTrackGaps?: number[][];
  /** The source range in which the face was tracked. */
  faceTrackRange?: [from: number, to: number];
  speed?: number;
  angle?: SegmentAngle;
  faceInAngle?: true;
  transitionIn?: CutTransition;
  transitionLength?: TransitionLength;
  transitionSound?: string;
  text: string;
  purpose: string;
  captions: CutCaption[];
  captionsExcludedMarked?: true;
  excludedCaptionIndexes?: number[];
}

/** A cut edge that moved because of aligned words. */
export interface PrecisionCutAdjustment {
  segmentId: string;
  startFrom: number;
  startTo: number;
  endFrom: number;
  endTo: number;
  reason: 'precision-first-last-word';
}

export interface EndingPayload {
  mode: 'brand-info';
  brandName: string;
  message: string;
  contact: string;
  accentColor: Color;
  markPath?: string;
  markPlacement?: 'above' | 'left';
}

export interface BrandOverlay {
  brandName: string;
  markPath: string | null;
  placement: 'auto' | 'top-left' | 'top-center' | 'top-right' | 'bottom-left' | 'bottom-center';
  size: 'normal' | 'small';
  template: string | null;
  cta?: string;
  markPx?: number;
  namePx?: number;
  nameFont?: string;
  nameColor?: Color;
}

export interface BackgroundImage {
  path: string;
  /** How much the picture is darkened, 0 to 0.8. */
  dim: number;
  /** The EXIF orientation, set only for a rotated picture (2 to 8). */
  orientation?: number;
}

export interface PlacedSfx {
  sound: string;
  /** Seconds from the start of the body as it plays. */
  atSeconds: PlayedSeconds;
  volume: number;
}

/**
 * Everything that decides how a clip is rendered. All code whose result must match the finished video builds this
 * record.
 */
export interface RenderPlan {
  /** The path of the file that is read: the source or a prepared copy of it. Empty when the payload names none. */
  videoPath: string;
  candidate: PayloadCandidate;
  sourceMediaInfo: MediaInfo | null;
  /** Width divided by height of the clip's tallest picture, after cropping and rotating. Absent when unknown. */
  sourceAspect?: number;
  silenceTrimMode: SilenceTrimMode;
  /** The cuts before repeated scenes were removed. */
  requestedSegments: PlanSegment[];
  segments: PlanSegment[];
  /** The body's length before the clip's speed. */
  durationSeconds: JoinedSeconds;
  renderCandidate: RenderCandidate;
  titlePayload: TitlePayload | null;
  endingPayload: EndingPayload | null;
  introCoverEnabled: boolean;
  fadeOutEnabled: boolean;
  /** How long the body goes on after its last word, before the clip's speed. */
  endRestSeconds: JoinedSeconds;
  voiceEnhancement: (typeof VOICE_ENHANCEMENTS)[number];
  playbackSpeed: number;
  /** The silences that are used to trim the edges of cuts. Empty when trimming is off. */
  silenceMap: SilenceInterval[];
  /** The measured silences, even when trimming is off. */
  measuredSilenceMap: SilenceInterval[];
  precisionCutAdjustments: PrecisionCutAdjustment[];
  brandOverlay: BrandOverlay | null;
  /** The font family for measuring the brand's name. Absent without a name. */
  brandCaptionFamily?: string;
  narration: Narration | null;
  /** The user's narration has been deleted. This stops only the film, because nothing else needs its sound. */
  isNarrationGone: boolean;
  backgroundImage: BackgroundImage | null;
  backgroundWarning: 'background-unavailable' | null;
  angleWarning: 'angle-unavailable' | null;
  musicRemovalWarning: 'music-removal-missing' | null;
  segmentLayoutWarnings: string[];
  /** The layers with their times on the body; null when none is drawn. */
  layers: Layer[] | null;
  layerWarnings: string[];
  renderSize: Size;
  aspect: Aspect;
  playRes: PlayRes;
  squareRoom: TextRoom;
  sfx: PlacedSfx[];
}

// ---- Drawing ----------------------------------------------------------------------------------------------

/** The mask of the persons in one cut, as the filter graph needs it. */
export interface PersonMask {
  path: string;
  /** Where the first needed frame begins in the file. */
  startByte: number;
  /** Seconds between the input's start and its first picture. */
  delay: number;
  fps: number;
  width: number;
  height: number;
  sourceWidth: number;
  sourceHeight: number;
  /** The source's colour matrix by its name in ffmpeg's `scale` filter. */
  sourceMatrix: string;
  sourceFullRange: boolean;
  /** The source's time base and each mask frame's time in it. Both are present or absent. */
  tb?: string;
  ticks?: number[];
}

/** The options for the video filter graph. An absent field switches its feature off. */
export interface VideoFilterOptions {
  /** The size of the finished picture; 720×1280 when absent. */
  renderSize?: Size;
  playRes?: PlayRes;
  frameRate?: number;
  /**
   * Takes `rate` frames a second from the source, beginning at second `from` of the input. Absent to take all frames.
   */
  sourceFrames?: { rate: number; from: number };
  /** The seconds into the cut at which the picture begins. Windows that follow a face need them. */
  cutSeconds?: number;
  /** The body's length before the clip's speed. */
  durationSeconds?: number;
  speed?: number;
  /** The cut's own rate, when it is drawn as a separate piece. */
  segmentRate?: number;
  fadeIn?: boolean;
  fadeInColor?: string;
  fadeOut?: boolean;
  /** Played seconds after the last word. The fade-out takes no more than these. */
  endRest?: PlayedSeconds;
  /** The plan's layout, used when the pieces are joined. */
  layout?: Layout;
  videoTone?: (typeof VIDEO_TONES)[number];
  canvasBackground?: string;
  backgroundImage?: BackgroundImage | null;
  dualFrame?: DualFrame | null;
  /** The one person that fills the frame in a cut made for two, and the source's visible aspect. */
  segmentFocus?: 'top' | 'bottom';
  focusAspect?: number;
  videoZoom?: number;
  videoAlignX?: number;
  videoAlignY?: number;
  segmentFrame?: FramePart;
  faceFraming?: FaceFraming | null;
  sourceCrop?: SourceCrop;
  /** Filters that turn the source into progressive pictures with square pixels. */
  plainPicture?: readonly string[];
  /** The filter that converts the source's colours to those in which filter graphs draw. */
  sourceColours?: string;
  rotate?: Rotation;
  mirror?: boolean;
  videoPlace?: VideoPlace;
  placeAspect?: number;
  videoCard?: VideoCard;
  squareRoom?: TextRoom;
  /** What mosaics hide in the source's picture. */
  hidden?: HiddenInSource;
  layers?: Layer[] | null;
  /** Facts about the videos of layers, by their path. */
  layerVideos?: Record<string, LayerVideo>;
  audioWave?: AudioWave;
  /** Width divided by height of the stored picture. */
  sourceAspect?: number | null;
  waveCaptionY?: number;
  waveCaptionScale?: number;
  brandOverlay?: BrandOverlay | null;
  brandCaptionFamily?: string;
  personBlur?: { look: PersonBlur; mask: PersonMask };
}

/** What a filter graph needs so that a layer's video looks as it does in a player. */
export interface LayerVideo {
  /** Filters that turn the video into progressive pictures with square pixels. */
  plain: readonly string[];
  /** The rotation in degrees, clockwise. */
  turn: number;
  /** The filter that converts the video's colours. */
  colours: string;
  /** The path of a prepared copy that is read instead of the video. */
  copy?: string;
}

/** The moment of a clip that a still picture shows. */
export interface FrameScene {
  segment: PlanSegment;
  /** Seconds since the cut's start on the body. The cut's captions use the same clock. */
  relativeSecond: SegmentSeconds;
  sourceSecond: SourceSeconds;
  captionText: string;
  /** The ids of the stored lines that this caption was made from, used to find their translations. */
  captionIds?: string[];
}

export interface RenderResult {
  outputPath: string;
  /** Absent when there are no warnings. */
  warnings?: string[];
  /** The body's length as it plays, without cards. */
  durationSeconds: PlayedSeconds;
  segmentsCount: number;
  requestedSegmentsCount: number;
  removedSegmentsCount: number;
  renderPlanPath: string | null;
  renderSize: Size;
  frameRate: number;
  videoPreset: string;
  videoCrf: string;
  audioBitrate: string;
  bgmTrack: { id: string; label: string } | null;
  renderedSegments: Pick<PlanSegment, 'id' | 'startSeconds' | 'endSeconds' | 'durationSeconds'>[];
}
