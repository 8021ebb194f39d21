/** The records that the modules of the render engine hand to each other. Types only. */

import type { JoinedSeconds, PlayedSeconds, SegmentSeconds, SourceSeconds } from '../clocks.ts';
import type {
  Aspect,
  Color,
  CutTransition,
  DualFrame,
  FaceSummary,
  Layer,
  Layout,
  Narration,
  PersonBlur,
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

/** What ffprobe tells of a media file; null where it does not. The size is that of the stored picture. */
export interface MediaInfo {
  durationSeconds: number | null;
  width: number | null;
  height: number | null;
  codec: string | null;
  hasAudio: boolean;
  /** Width over height of one pixel; absent when pixels are square. */
  pixelAspect?: number;
}

/** One pause of a source. A silence map is the list of them, sorted by start, without overlaps. */
export interface SilenceInterval {
  startSeconds: SourceSeconds;
  endSeconds: SourceSeconds;
}

// ---- Framing ----------------------------------------------------------------------------------------------

/** A place of the crop window and its speed, in align units (0 to 100) per second. */
export interface FacePathKey {
  t: number;
  alignX: number;
  alignY: number;
  vx: number;
  vy: number;
}

/** How the window comes over from where the cut before left it. */
export interface FacePathEase {
  at: number;
  seconds: number;
  zoom: number;
  /** Centre of the earlier window, in shares of the source. */
  cx: number;
  cy: number;
  /** The window's share of the source at zoom 1. */
  baseW: number;
  baseH: number;
  /** Zoom to pass through on the way. */
  via?: number;
  aspect?: number;
}

/** A crop window that moves inside a cut; times count from the cut's start. */
export interface FacePath {
  zoom: number;
  keys: FacePathKey[];
  ease?: FacePathEase;
}

/** A crop framing: zoom 1 to 3, aligns 0 to 100 with 50 in the middle. */
export interface FramePart extends StillFraming {
  path?: FacePath;
}

/** The framing that face following gives a cut. With a path, the other values are those at the cut's start. */
export interface FaceFraming extends FramePart {
  zoom: number;
  alignX: number;
  alignY: number;
}

// ---- The plan ---------------------------------------------------------------------------------------------

/**
 * One rendered cut, or a piece of one (`<cut id>-cue-<k>`). A field that does not apply is absent, never null or
 * false, so that a clip without a feature leaves no trace of it in the plan file.
 */
export interface PlanSegment {
  id: string;
  startSeconds: SourceSeconds;
  endSeconds: SourceSeconds;
  /** Length on the body: the source length divided by `rate`. */
  durationSeconds: number;
  /** The range before its edges were trimmed. */
  originalStartSeconds?: SourceSeconds;
  originalEndSeconds?: SourceSeconds;
  /** Both only when the cut's own speed differs from the clip's. */
  rate?: number;
  sourceDurationSeconds?: number;
  boundaryEditedByUser?: true;
  coldOpen?: true;
  repeat?: true;
  layout?: Layout;
  face?: FaceSummary;
  frame?: StillFraming;
  mirror?: true;
  /** As the payload holds it, false included. */
  personBlur?: false | PersonBlur | null;
  focus?: 'top' | 'bottom';
  dualTop?: StillFraming;
  faceTrack?: number[][];
  faceTrackGaps?: number[][];
  /** The source range that the track was made for. */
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
  excludedCaptionIndexes?: unknown[];
}

/** A cut edge that aligned words moved. */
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
  /** 0 to 0.8. */
  dim: number;
  /** EXIF orientation, only when the picture is turned (2 to 8). */
  orientation?: number;
}

export interface PlacedSfx {
  sound: string;
  /** From the start of the body as played. */
  atSeconds: PlayedSeconds;
  volume: number;
}

/** What a clip renders to. Every road that must agree with the finished video builds this one record. */
export interface RenderPlan {
  /** The file that is read: the source or one of its plates; empty when the payload names none. */
  videoPath: string;
  candidate: PayloadCandidate;
  sourceMediaInfo: MediaInfo | null;
  /** Width over height of the highest picture that the clip shows, cropped and turned; only when known. */
  sourceAspect?: number;
  silenceTrimMode: SilenceTrimMode;
  /** The cuts before doubles were removed. */
  requestedSegments: PlanSegment[];
  segments: PlanSegment[];
  /** Body length before the clip's speed. */
  durationSeconds: JoinedSeconds;
  renderCandidate: RenderCandidate;
  titlePayload: TitlePayload | null;
  endingPayload: EndingPayload | null;
  introCoverEnabled: boolean;
  fadeOutEnabled: boolean;
  voiceEnhancement: (typeof VOICE_ENHANCEMENTS)[number];
  playbackSpeed: number;
  /** The map that trims cut edges: empty when trimming is off. */
  silenceMap: SilenceInterval[];
  /** The map as measured, also when trimming is off. */
  measuredSilenceMap: SilenceInterval[];
  precisionCutAdjustments: PrecisionCutAdjustment[];
  brandOverlay: BrandOverlay | null;
  /** The family that measures the brand name; only with a name. */
  brandCaptionFamily?: string;
  narration: Narration | null;
  backgroundImage: BackgroundImage | null;
  backgroundWarning: 'background-unavailable' | null;
  musicRemovalWarning: 'music-removal-missing' | null;
  segmentLayoutWarnings: string[];
  /** Times on the body; null when none is drawn. */
  layers: Layer[] | null;
  layerWarnings: string[];
  renderSize: Size;
  aspect: Aspect;
  playRes: PlayRes;
  squareRoom: boolean;
  sfx: PlacedSfx[];
}

// ---- Drawing ----------------------------------------------------------------------------------------------

/** The person mask of one cut, as the filter graph reads it. */
export interface PersonMask {
  path: string;
  startFrame: number;
  fps: number;
  width: number;
  height: number;
  sourceWidth: number;
  sourceHeight: number;
  /** The source's colour matrix, as the `scale` filter calls it. */
  sourceMatrix: string;
  sourceFullRange: boolean;
  /** The source's time base, and each mask frame's time in it; both or neither. */
  tb?: string;
  ticks?: number[];
}

/** What the video filter graph is built from. Every field may be absent: the feature is then off. */
export interface VideoFilterOptions {
  /** 720×1280 when absent. */
  renderSize?: Size;
  playRes?: PlayRes;
  frameRate?: number;
  /** So many frames a second are taken of the source, from this second of the input on; all of them when absent. */
  sourceFrames?: { rate: number; from: number };
  /** How far into its cut the picture begins: a window that follows a face goes by it. */
  cutSeconds?: number;
  /** Body length before the clip's speed. */
  durationSeconds?: number;
  speed?: number;
  /** Extra rate of a cut that is drawn as a piece. */
  segmentRate?: number;
  fadeIn?: boolean;
  fadeInColor?: string;
  fadeOut?: boolean;
  /** The plan's layout, read by the pass over the joined pieces. */
  layout?: Layout;
  videoTone?: (typeof VIDEO_TONES)[number];
  canvasBackground?: string;
  backgroundImage?: BackgroundImage | null;
  dualFrame?: DualFrame | null;
  /** One person of a two-frame cut on the whole frame, and the source's shown aspect. */
  segmentFocus?: 'top' | 'bottom';
  focusAspect?: number;
  videoZoom?: number;
  videoAlignX?: number;
  videoAlignY?: number;
  segmentFrame?: StillFraming;
  faceFraming?: FaceFraming | null;
  sourceCrop?: SourceCrop;
  /** The filters that give the source whole pictures of square pixels. */
  plainPicture?: readonly string[];
  /** The filter that brings the source's picture to the colours in which graphs draw. */
  sourceColours?: string;
  rotate?: number;
  mirror?: boolean;
  videoPlace?: VideoPlace;
  placeAspect?: number;
  videoCard?: VideoCard;
  squareRoom?: boolean;
  layers?: Layer[] | null;
  /** By path. */
  layerVideos?: Record<string, LayerVideo>;
  audioWave?: AudioWave;
  /** The stored picture's width over its height. */
  sourceAspect?: number | null;
  waveCaptionY?: number;
  waveCaptionScale?: number;
  brandOverlay?: BrandOverlay | null;
  brandCaptionFamily?: string;
  personBlur?: { look: PersonBlur; mask: PersonMask };
}

/** What a graph needs to show the file of a video layer as a player does. */
export interface LayerVideo {
  /** The filters that give it whole pictures of square pixels. */
  plain: readonly string[];
  /** Degrees, clockwise. */
  turn: number;
  /** The filter that brings in its colours. */
  colours: string;
  /** Read in its place. */
  copy?: string;
}

/** The moment that a still shows. */
export interface FrameScene {
  segment: PlanSegment;
  /** Seconds into the cut on the body, the clock of its captions. */
  relativeSecond: SegmentSeconds;
  sourceSecond: SourceSeconds;
  captionText: string;
  /** The stored lines that it was drawn from, for their translations. */
  captionIds?: string[];
}

/** What a finished render answers. */
export interface RenderResult {
  outputPath: string;
  /** Only when there is at least one. */
  warnings?: string[];
  /** The body as played, without cards. */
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
