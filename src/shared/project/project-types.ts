// The record of an open project, as the page holds it and the core saves it to project.json. Records are never changed
// in place. Fields that are off are absent, never null.

import type { JoinedSeconds, PlayedSeconds, SegmentSeconds, SourceSeconds } from '../clocks.ts';
import { clamp, roundTo } from '../numbers.ts';
import type { CaptionAnimation } from './captions/caption-animations.ts';
import type { BlendMode } from './layers/blend-modes.ts';
import type { LayerEffect } from './looks/effect-catalogue.ts';

export const CAPTION_PALETTE_COLORS = ['green', 'yellow', 'blue', 'orange', 'cyan', 'white', 'ink'] as const;
export const LAYOUTS = [
  'blur-background',
  'original-fit',
  'square-title',
  'top-gradient',
  'bottom-info',
] as const;
export const CAPTION_STYLES = ['outline', 'box', 'large-bottom', 'square-card', 'none'] as const;
export const ASPECTS = ['9:16', '16:9', '4:3', '1:1', '4:5', '3:4', '5:4'] as const;
/** On these frames a title stands in an upper corner. */
export const WIDE_ASPECTS: readonly (string | undefined)[] = ['16:9', '4:3', '5:4'];
export const SILENCE_TRIM_MODES = ['off', 'light', 'normal'] as const;
export const CAPTION_LINE_MODES = ['auto', 'one', 'two'] as const;
export const CAPTION_BACKGROUNDS = ['none', 'box', 'bar', 'card'] as const;
export const BACKGROUND_STRENGTHS = ['light', 'normal', 'strong'] as const;
export const CANVAS_BACKGROUND_COLORS = ['black', 'white', 'navy', 'gray', 'ivory', 'brand'] as const;
export const BRAND_PLACEMENTS = [
  'auto',
  'top-left',
  'top-center',
  'top-right',
  'bottom-left',
  'bottom-center',
  'off',
] as const;
export const BRAND_SIZES = ['small', 'normal'] as const;
export const TITLE_MODES = ['none', 'fixed', 'intro'] as const;
export const TITLE_SIZES = ['small', 'normal', 'large', 'xlarge'] as const;
export const TITLE_SIZE_PERCENT = { small: 90, normal: 100, large: 112, xlarge: 124 } as const;
export const TITLE_ALIGNS = ['left', 'center', 'right'] as const;
export const TITLE_BACKGROUNDS = ['none', 'top-bar', 'box'] as const;
export const TITLE_LINES = ['line1', 'line2', 'line3'] as const;
export const TEXT_POSITION_PRESETS = [
  'title-top-caption-bottom',
  'title-bottom-caption-top',
  'title-top-caption-video',
  'title-top-right-caption-bottom',
  'title-top-left-caption-bottom',
  'no-title-caption-bottom',
  'bottom-info',
  'title-middle-caption-bottom',
] as const;
export const BILINGUAL_POSITIONS = ['below', 'above', 'only'] as const;
export const RENDER_QUALITIES = ['hd', 'fhd'] as const;
export const VIDEO_FIDELITIES = ['standard', 'high'] as const;
export const VIDEO_TONES = ['original', 'grayscale', 'soft', 'clear'] as const;
export const FACE_FOLLOWS = ['track', 'punch', 'smooth'] as const;
export const VOICE_ENHANCEMENTS = ['off', 'standard', 'clear', 'clean'] as const;
export const CARD_FRAMES = ['glass', 'phone'] as const;
export const CAPTION_ALIGNS = ['left', 'right'] as const;
export const AUDIO_WAVE_STYLES = ['wave', 'bars'] as const;
export const PERSON_BLUR_MODES = ['blur', 'dim', 'mono'] as const;
export const TRANSITIONS = [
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
/** An absent length means the normal one. */
export const TRANSITION_LENGTHS = ['short', 'long'] as const;
export const TEXT_LAYER_ANIMS = ['fade', 'slide-up', 'slide-left', 'typing'] as const;
export const IMAGE_LAYER_ANIMS = [
  'bounce',
  'float',
  'shake',
  'pulse',
  'heartbeat',
  'pop',
  'spin',
  'wiggle',
] as const;
export const TEMPLATE_TAGS = ['clean', 'variety', 'info', 'mood'] as const;
export const MUSIC_LEVELS = [0.5] as const;
export const ROTATIONS = [0, 90, 180, 270] as const;
export const SPEED_CHIPS = [0.5, 0.75, 1, 1.1, 1.25, 1.5, 2] as const;

export const MIN_SPEED = 0.5;
export const MAX_SPEED = 2;
/** The shortest cut, compared in whole milliseconds by `cutKept`. */
export const MIN_SEGMENT_SECONDS = 0.5;
export const MIN_VIDEO_ZOOM = 1;
export const MAX_VIDEO_ZOOM = 3;
export const MIN_DUAL_SPLIT = 0.2;
export const MAX_DUAL_SPLIT = 0.8;
export const MIN_PLACE_SIZE = 0.2;
export const MAX_PLACE_SIZE = 1;
export const MAX_BACKGROUND_DIM = 0.8;
export const DEFAULT_BGM_VOLUME = 0.18;
export const MIN_BGM_VOLUME = 0.02;
export const MAX_BGM_VOLUME = 0.35;
export const MAX_BGM_GAIN = 8;
/**
 * Limits in seconds for the rule that cuts pauses: the pauses it cuts are longer than the first value, and the second
 * value remains.
 */
export const PAUSE_OVER_LIMITS = { min: 0.2, max: 3 } as const;
export const PAUSE_KEEP_LIMITS = { min: 0.1, max: 1 } as const;
export const MAX_LAYERS = 20;
export const MAX_RANK_ITEMS = 7;
export const MAX_RANK_LABEL = 24;
/** The smallest and largest height of the brand's logo, in whole pixels of a frame 1920 pixels high. */
export const BRAND_MARK_PX = [32, 200] as const;
export const BRAND_NAME_PX = [24, 96] as const;

type Member<List extends readonly unknown[]> = List[number];

export type PaletteColor = Member<typeof CAPTION_PALETTE_COLORS>;
export type HexColor = `#${string}`;
/** A colour of the palette or a hex colour. */
export type Color = PaletteColor | HexColor;
export type Layout = Member<typeof LAYOUTS>;
export type CaptionStyle = Member<typeof CAPTION_STYLES>;
export type Aspect = Member<typeof ASPECTS>;
export type SilenceTrimMode = Member<typeof SILENCE_TRIM_MODES>;
export type TextPositionPreset = Member<typeof TEXT_POSITION_PRESETS>;
export type TitleSize = Member<typeof TITLE_SIZES>;
export type TitleLine = Member<typeof TITLE_LINES>;
export type BrandPlacement = Member<typeof BRAND_PLACEMENTS>;
export type CutTransition = Member<typeof TRANSITIONS>;
export type TransitionLength = Member<typeof TRANSITION_LENGTHS>;
export type Rotation = Member<typeof ROTATIONS>;

// ── The source and what was said in it ──────────────────────────────────────────────────────────────────

/** A church's sermon on its server. */
export interface SourceSermon {
  id: string;
  title: string;
  scripture: string;
}

export interface ProjectSource {
  path: string;
  name: string;
  /** 0 when the file's media information is missing, as are width and height. */
  durationSeconds: SourceSeconds;
  width: number;
  height: number;
  /** SHA-1 of the file's size, modification time and first MiB. Shows whether the file was changed or replaced. */
  fingerprint: string;
  /**
   * The fingerprint that the file had when another video took the place of an earlier one, such as one with a redrawn
   * scene. It stays when the file is only moved.
   */
  version?: string;
  playbackUrl: string;
  channelName?: string;
  originalTitle?: string;
  /** The attribution that a licensed source requires. */
  credit?: Record<string, unknown>;
  youtube?: Record<string, unknown>;
  /** The part that the user chose of a longer video. */
  section?: { from: SourceSeconds; to: SourceSeconds };
  /** The file holds more than the chosen `section`. Set only together with it. */
  sectionInFile?: true;
  /** The sermon in the video, when the user has named one. */
  sermon?: SourceSermon;
  /** The file has no sound, so there is no speech to transcribe. */
  silent?: true;
  /** The result of the check for sideways and upside-down videos. */
  upright?: Record<string, unknown>;
  sizeBytes?: number;
  sourceUrl?: string;
  scratch?: ScratchSource;
}

/** A source that was made from single scenes instead of being filmed. */
export interface ScratchSource {
  template: string;
  ai: boolean;
  scenes: ScratchScene[];
  credits?: { text: string; url: string; sourceUrl: string }[];
  cuts?: true;
}

export interface ScratchScene {
  start: SourceSeconds;
  end: SourceSeconds;
  pick: string;
  image?: string;
  motion?: number;
  /** The corrected line for which the scene's card was made. */
  said?: string;
  /** What the scene's text card says. Absent when the scene shows a picture. */
  word?: string;
}

/** A range of word indexes, both ends included. */
export interface WordRange {
  from: number;
  to: number;
}

export interface TranscriptWord {
  /** The word's position in the list `words`. */
  index: number;
  text: string;
  start: SourceSeconds;
  end: SourceSeconds;
  /** The confidence of the speech recognition, 0 to 1. */
  p: number;
}

export interface TranscriptSentence {
  index: number;
  text: string;
  start: SourceSeconds;
  end: SourceSeconds;
  wordStart: number;
  /** The sentence's last word, included. */
  wordEnd: number;
  /** The text has a figure that the user corrected, in more or fewer words than were heard. */
  corrected?: true;
}

/** [start, end, speaker] */
export type SpeakerRow = [SourceSeconds, SourceSeconds, string];

export interface Transcript {
  language: string;
  words: TranscriptWord[];
  sentences: TranscriptSentence[];
  /** Who made the transcript. Absent when this computer did. */
  provider?: string;
  transcriptionModel?: string;
  /** `kept` means that word times are estimates, and that measuring them was given up. */
  timing?: 'estimated' | 'aligned' | 'kept';
  timingVersion?: number;
  speakers?: SpeakerRow[];
  exactRanges?: WordRange[];
  retimeRanges?: WordRange[];
  precisionRanges?: WordRange[];
  precisionAttemptedRanges?: WordRange[];
}

// ── Clips, cuts and caption lines ───────────────────────────────────────────────────────────────────────

export interface Project {
  id: string;
  name: string;
  version: 1;
  createdAt: string;
  /** Set by the page at each save. Lists of projects sort by it. */
  updatedAt: string;
  source?: ProjectSource;
  transcript?: Transcript;
  clips: Clip[];
  dictionary: DictionaryEntry[];
  recommendations?: RecommendSession;
  /** The thumbnails and the waveform that were prepared for the timeline. */
  timeline?: Record<string, unknown>;
  angles?: CameraAngle[];
  /** Exactly measured speaker turns, with the source that they belong to. */
  preciseSpeakers?: PreciseSpeakers;
}

export interface DictionaryEntry {
  from: string;
  to: string;
  addedAt: string;
}

export interface PreciseSpeakers {
  sourcePath: string;
  ranges: [SourceSeconds, SourceSeconds][];
  speakers: SpeakerRow[];
}

/** The last proposal of clips. */
export interface RecommendSession {
  id: string;
  /** The key of the transcript that the proposals were made from (`transcriptKeyOf`). */
  transcriptKey: string;
  candidates: RecommendCandidate[];
  /** The ids of the clips that were made, by candidate id. */
  clipIds: Record<string, string>;
  genre?: string;
  /** The clip length that the user asked for. */
  length?: string;
  instructions?: string;
  /** The part of the source that was searched. */
  range?: { from: SourceSeconds; to: SourceSeconds };
  look?: string | null;
  /** The clip lengths, when the user asked for two at once. */
  lengths?: string[];
  view?: CandidateView;
  /** The music for clips that are made from these proposals. `picks` names the user's own tracks by candidate. */
  bgm?: { auto?: boolean; picks?: Record<string, string> };
  hook?: { kind: HookKind };
  cover?: { auto: boolean; band: CoverBand | null };
  translate?: 'keep' | 'both' | 'only';
  translateTo?: string;
  talk?: boolean;
  /** What other requests have brought and isn't shown now, the latest last. It is paid for. */
  earlier?: readonly SceneSet[];
  /** The ids of the orders that have brought all these scenes, so that none is added twice. */
  orders?: readonly string[];
  [field: string]: unknown;
}

/** Proposed scenes, with what was asked for. */
export type SceneSet = Pick<
  RecommendSession,
  'candidates' | 'genre' | 'length' | 'lengths' | 'instructions' | 'range'
>;

/** `copy` plays the opening line a second time at its own place. `move` plays it only at the start. */
export const HOOK_KINDS = ['copy', 'move'] as const;
export type HookKind = Member<typeof HOOK_KINDS>;

/** The place of subtitles that are burned into the source, in shares of its picture. */
export type CoverBand = Record<'x' | 'y' | 'w' | 'h', number>;

/** The state in which the user left the cards of candidates. */
export interface CandidateView {
  picked: string[];
  sort: 'score' | 'time' | 'length';
  length: 'all' | 'short' | 'mid' | 'long';
}

export interface RecommendCandidate {
  id: string;
  title: string;
  hook: string;
  reason: string;
  startSeconds: SourceSeconds;
  endSeconds: SourceSeconds;
  emphasisKeywords: { text: string; color: string }[];
  score?: number;
  /** A clip of several ranges, in the order of the story. */
  pieces?: CandidatePiece[];
  /** The proposed `pieces`, kept once the user has changed one. */
  originalPieces?: CandidatePiece[];
  mood?: string;
  hookAt?: SourceSpan;
  imageQueries?: unknown;
  guide?: unknown;
  /** The candidate comes from a search for a scene. */
  origin?: 'search';
  [field: string]: unknown;
}

export interface CandidatePiece {
  startSeconds: SourceSeconds;
  endSeconds: SourceSeconds;
  note?: string;
}

export interface SourceSpan {
  start: SourceSeconds;
  end: SourceSeconds;
}

export interface Clip {
  id: string;
  /** The clip's name in lists and of its files. */
  title: string;
  /**
   * The name that the clip got automatically. `title` follows the words of the film's title until the user changes the
   * name.
   */
  firstTitle?: string;
  hook: string;
  design: Design;
  /**
   * The place that the application found for the title; without one, the title stands at its usual place. Absent once
   * the user has placed the title.
   */
  autoTitle?: TitleSpot;
  /** The user has moved the captions. A look leaves them there if it has the same usual place for them. */
  captionsPlaced?: true;
  /** The cuts in playing order. */
  segments: Segment[];
  pick?: ClipPick;
  plan?: ClipPlan;
  exportedAt?: string;
  /** The `clipDigest` of the clip when its film was last made. */
  exportedDigest?: string;
  /** The keys of the review items that the user dismissed, newest last. */
  reviewSkip?: string[];
  /** Figures that were corrected in the clip's captions, and that nobody says any more. */
  oldFigures?: string[];
  /** The pauses for which the user chose whether they are cut, by the pause's key. */
  pausePicks?: Record<string, boolean>;
  /** The music that was chosen for the clip, and by whom. */
  bgmPick?: { by: string; id: string };
  /** The lyric sheet of a worship video. Other clips have none. */
  lyrics?: Lyrics;
}

export interface Lyrics {
  lines: readonly LyricLine[];
  /** The sung words that the server recognised. New lines get their times from them without another request. */
  words?: SungWord[];
}

export interface LyricLine {
  id: string;
  text: string;
  /** Absent until the line has a time. */
  time?: SourceSpan;
  unsure?: true;
  /** The text that the server recognised, when it differs from the line. */
  heard?: string;
}

export interface SungWord extends SourceSpan {
  text: string;
  unsure?: true;
  heard?: string;
}

/** Why the clip was proposed. */
export interface ClipPick {
  score?: number;
  reason?: string;
  imageQueries?: { q: string; at?: SourceSeconds }[];
  hookAt?: SourceSpan;
  guide?: Record<string, unknown>;
}

/** What was kept and left out when a long video was cut as a whole. */
export interface ClipPlan {
  sourceSeconds: number;
  keptSeconds: number;
  tempo?: 'normal' | 'fast';
  fillers?: number;
  pauses?: number;
  summary?: string;
  chapters?: PlanChapter[];
  suggest?: { fillers: boolean; numbers: boolean; chapters: boolean };
}

export interface PlanChapter {
  title: string;
  start: SourceSeconds;
  end: SourceSeconds;
  reason?: string;
  tone?: string;
}

/** One cut: a stretch of the source. */
export interface Segment extends SegmentTracks {
  id: string;
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
  /** The caption lines, sorted by `fromSeconds`. */
  captions: Caption[];
  /** The user moved an edge of the cut, so it no longer moves automatically. */
  boundaryEditedByUser: boolean;
  layout?: Layout;
  face?: FaceSummary;
  frame?: FramePart;
  /** The framing that the application found for the person in the cut. It counts while the user has chosen none. */
  autoFrame?: CutFrame;
  /** Takes precedence over the clip's `mirror`. */
  mirror?: boolean;
  /** False switches the blur off in this cut, whatever the clip has. */
  personBlur?: PersonBlur | false;
  /** The person that fills the frame alone in this cut, in a clip that shows two persons. */
  focus?: 'top' | 'bottom';
  focusAuto?: true;
  dualTop?: FramePart;
  followPick?: PersonSeed;
  faceZoom?: number;
  /** Absent when the cut has the clip's speed. */
  speed?: number;
  /** The id of the camera angle that the cut shows; absent for the source itself. */
  angle?: string;
  /** The camera angle in whose picture the faces were found. */
  faceAngle?: string;
  /** The cut opens the clip, out of order. A clip has at most one. */
  coldOpen?: true;
  /** The opening cut repeats a moment that comes again later. */
  teaser?: true;
  /** The cut shows source that another cut shows too, on purpose. */
  repeat?: true;
  transitionIn?: CutTransition;
  /** The transition's length and sound exist only together with `transitionIn`. */
  transitionLength?: TransitionLength;
  transitionSound?: string;
}

/** The faces found in a cut over time. Times are source seconds, positions are shares of the frame. */
export interface SegmentTracks {
  /** Rows of [time, centre x, centre y, height] */
  faceTrack?: number[][];
  /** Rows of [start, end] during which no face was seen */
  faceTrackGaps?: number[][];
  /** Rows of [time, centre x, centre y, height, person, look?] for the persons 0 and 1, sorted by time */
  faceTrackPeople?: number[][];
  /** Rows of [start, end, person] during which that person wasn't seen */
  faceTrackPeopleGaps?: number[][];
  /** The moments at which the picture changes inside the cut. */
  shots?: SourceSeconds[];
}

/** A summary of the faces in a cut. Positions are shares of the stored source frame. */
export interface FaceSummary {
  cx: number;
  cy: number;
  h: number;
  /** Width divided by height of the frame in which the face was found. */
  aspect: number;
  /** The direction in which the face looks, from -1 (left) to 1 (right), never 0. */
  look?: number;
  shot?: 'medium';
  move?: true;
  blend?: number;
  via?: true;
}

/** The part of the video that the user chose to show: zoom from 1 to 3, aligns in percent. */
export interface FramePart {
  zoom?: number;
  alignX?: number;
  alignY?: number;
}

/** The framing of a cut. It is that of the first shot where the camera changes inside the cut. */
export interface CutFrame extends FramePart {
  /** The framings of the later shots, in order of time. */
  shots?: ShotFrame[];
}

export interface ShotFrame extends FramePart {
  start: SourceSeconds;
}

/** Identifies a person by the place where their face was seen. */
export interface PersonSeed {
  cx: number;
  cy: number;
  h: number;
}

export interface PersonBlur {
  amount: number;
  mode: (typeof PERSON_BLUR_MODES)[number];
}

/** One caption line of a cut. */
export interface Caption {
  captionId: string;
  text: string;
  fromSeconds: SegmentSeconds;
  toSeconds: SegmentSeconds;
  /** Times that the user set, in source seconds. Such a line keeps its place when cuts change. */
  hand?: { from: SourceSeconds; to: SourceSeconds };
  cues?: Cue[];
  /** The time of this line is cut out of the clip. */
  excluded?: true;
  /** The line isn't shown, but its time stays in the clip. */
  hidden?: true;
  editedByUser?: true;
  lyric?: true;
  /** The transcript words of the line, first and last included; null for a line without words. */
  wordStart: number | null;
  wordEnd: number | null;
  translation?: CaptionTranslation;
}

export interface CaptionTranslation {
  language: string;
  text: string;
  /** The original text that was translated, when a pause was cut out of it and the line is only a part of it. */
  whole?: string;
}

/** One piece of a caption line. Times count from the line's start. */
export interface Cue {
  text: string;
  from: number;
  to: number;
}

export interface CameraAngle {
  id: string;
  path: string;
  name: string;
  /** Seconds to add to a source time to get the time in this camera's file. */
  offset: number;
  durationSeconds: number;
  width: number;
  height: number;
  confidence?: number;
  playbackUrl?: string;
}

// ── The look and sound of a clip ────────────────────────────────────────────────────────────────────────

export interface Design {
  aspect?: Aspect;
  layout?: Layout;
  renderQuality?: (typeof RENDER_QUALITIES)[number];
  videoFidelity?: (typeof VIDEO_FIDELITIES)[number];
  speed?: number;
  silenceTrimMode?: SilenceTrimMode;
  pauseAuto?: PauseAuto;
  /** False switches the closing fade off. True is never stored. */
  endFade?: false;

  videoZoom?: number;
  videoAlignX?: number;
  videoAlignY?: number;
  videoPlace?: VideoPlace;
  videoCard?: VideoCard;
  dualFrame?: DualFrame;
  faceFollow?: (typeof FACE_FOLLOWS)[number];
  faceZoomMax?: number;
  /** The reason for a layout that was chosen automatically. */
  autoLayout?: string;
  personBlur?: PersonBlur;
  rotate?: Rotation;
  mirror?: true;
  sourceCrop?: SourceCrop;
  /** The black bars of the source aren't cropped away. */
  keepSourceBars?: true;
  background?: Background;

  captionStyle?: CaptionStyle;
  /** The caption style before captions were switched off. */
  hiddenCaptionStyle?: CaptionStyle;
  captionFontPreset?: string;
  captionFontFamily?: string;
  translationFontFamily?: string;
  captionScale?: number;
  captionOffsetY?: number;
  maxLineChars?: number;
  captionLineMode?: (typeof CAPTION_LINE_MODES)[number];
  captionBackground?: (typeof CAPTION_BACKGROUNDS)[number];
  /** A named strength, or the opacity in percent. */
  backgroundStrength?: (typeof BACKGROUND_STRENGTHS)[number] | number;
  captionLetterSpacing?: number;
  captionLineSpacing?: number;
  captionBold?: true;
  captionItalic?: true;
  captionUnderline?: true;
  captionWordTint?: true;
  captionAnimation?: CaptionAnimation;
  captionAnimationColor?: string;
  captionColor?: Color;
  captionBoxColor?: Color;
  captionAlign?: (typeof CAPTION_ALIGNS)[number];
  captionShadow?: CaptionShadow;
  captionOutlines?: Stroke[];
  captionBilingual?: (typeof BILINGUAL_POSITIONS)[number];
  fillCaptionGaps?: boolean;
  emphasis?: EmphasisKeyword[];
  emphasisBold?: true;
  emphasisEffect?: { effect: LayerEffect; color: Color };

  title?: TitleBlock;
  brand?: Brand;
  intro?: { videoPath: string };
  outro?: Outro;
  thumbnail?: Thumbnail;
  layers?: Layer[];
  subtitleCover?: SubtitleCover;

  sourceVolume?: number;
  removeMusic?: true;
  musicLevel?: (typeof MUSIC_LEVELS)[number];
  voiceEnhance?: (typeof VOICE_ENHANCEMENTS)[number];
  bgm?: Bgm;
  narration?: Narration;
  sfx?: SfxCue[];
  audioWave?: { style: (typeof AUDIO_WAVE_STYLES)[number]; color: Color };
  /** The settings with which the clip's translation was made. */
  translation?: Record<string, unknown>;
}

/** The rule that cuts pauses longer than `overSeconds` down to `keepSeconds`. */
export interface PauseAuto {
  overSeconds: number;
  keepSeconds: number;
  /** The rule has run in this clip. Templates never contain this field. */
  ran?: true;
  cut?: number;
}

export interface VideoPlace {
  x: number;
  y: number;
  size: number;
}

export interface VideoCard {
  round?: true;
  border?: 'auto' | Color;
  frame?: (typeof CARD_FRAMES)[number];
  titleRoom?: true;
  soft?: true;
}

export interface DualFrame {
  split: number;
  top: FramePart;
  bottom: FramePart;
}

/** The cropped part of the source, in shares of its stored frame. */
export interface SourceCrop {
  x: number;
  y: number;
  w: number;
  h: number;
}

export type Background =
  | { kind: 'blur' }
  | { kind: 'color'; color: (typeof CANVAS_BACKGROUND_COLORS)[number] | HexColor }
  | { kind: 'image'; path: string; dim: number };

export interface Stroke {
  color: Color;
  width: number;
}

export interface CaptionShadow {
  color: Color;
  depth: number;
  blur: number;
  angle: number;
}

export interface EmphasisKeyword {
  id: string;
  text: string;
  color: Color;
  /** Where the keyword is emphasised. Absent for both captions and title. */
  applyTo?: 'caption' | 'title';
  style?: 'highlight';
  /** The keyword's size in the title, relative to its line. */
  scale?: number;
  fontPreset?: string;
}

export interface TitleBlock {
  mode: (typeof TITLE_MODES)[number];
  line1?: string;
  line2?: string;
  line3?: string;
  line1Color?: Color;
  line2Color?: Color;
  line3Color?: Color;
  boxColor?: Color;
  line2BoxColor?: Color;
  tagColor?: Color;
  size?: TitleSize;
  line1Size?: TitleSize;
  line2Size?: TitleSize;
  line3Size?: TitleSize;
  fontPreset?: string;
  line1FontPreset?: string;
  line2FontPreset?: string;
  line3FontPreset?: string;
  fontFamily?: string;
  boxOn?: TitleLine;
  shadowBlur?: number;
  letterSpacing?: number;
  lineSpacing?: number;
  /** The title's size in percent. Replaces the named sizes. */
  scale?: number;
  fit?: boolean;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  positionPreset?: TextPositionPreset;
  align?: (typeof TITLE_ALIGNS)[number];
  background?: (typeof TITLE_BACKGROUNDS)[number];
  /** The title's shift in percent of the frame: up to 20 to each side, up to 50 up or down. */
  offsetX?: number;
  offsetY?: number;
  outline?: Stroke;
  outline2?: Stroke;
  outline3?: Stroke;
  glow?: Stroke;
  shadow?: { color: Color; depth: number };
}

/** The room that a title has on a wide frame without a head beside it. */
export const WHOLE_TITLE_ROOM = 45;

export interface TitleSpot extends Pick<TitleBlock, 'positionPreset' | 'offsetY'> {
  /** How much of a wide frame's width the title may take beside a head, in percent. */
  room?: number;
  /** The `arrangementOf` in which the place was found. It holds there. Earlier versions didn't keep it. */
  foundIn?: string;
}

export interface Brand {
  name?: string;
  markPath?: string;
  cta?: string;
  placement?: BrandPlacement;
  size?: (typeof BRAND_SIZES)[number];
  /** Six hex digits in lower case. */
  color?: HexColor;
  markPx?: number;
  namePx?: number;
  nameFont?: string;
  nameColor?: Color;
}

export interface Outro {
  enabled: boolean;
  message?: string;
  contact?: string;
  videoPath?: string;
  accentColor?: Color;
}

export interface Thumbnail {
  enabled: boolean;
  imagePath?: string;
}

export interface Bgm {
  id: string;
  volume: number;
  fade: boolean;
  ducking: boolean;
  /** Makes a quiet track louder. `bgmLevel` gives the resulting level. */
  gain?: number;
}

export interface Narration {
  path: string;
  from: PlayedSeconds;
  volume: number;
  /** The spoken sentences from which the file at `path` was joined. */
  lines?: NarrationLine[];
  /** The clip's length when the sentences were joined. */
  seconds?: PlayedSeconds;
  /** Of a voice that replaces the source's sound. */
  recording?: VoiceRecording;
}

/** A voice as it was paid for. After later cuts, the narration's own file is cut from it. */
export type VoiceRecording = { path: string } & (RecordedSpeech | RecordedDub);

/** This voice for these stretches of the source, one after another, in a clip of this speed. */
export interface RecordedSpeech {
  voice: string;
  spans: { start: SourceSeconds; end: SourceSeconds }[];
  speed: number;
}

export interface RecordedDub {
  lang: string;
  /** Where each line is heard in the recording. */
  lines: { text: string; from: number; seconds: number }[];
}

export interface NarrationLine {
  text: string;
  path: string;
  seconds: number;
  at: PlayedSeconds;
  speed?: number;
  voice?: string;
  lang?: string;
  style?: string;
  styleText?: string;
}

export interface SfxCue {
  id?: string;
  sound: string;
  at: SourceSeconds;
  volume?: number;
}

// ── Layers: everything that lies over the video ─────────────────────────────────────────────────────────

export interface LayerBase {
  id: string;
  from: JoinedSeconds;
  to: JoinedSeconds;
  /** The layer's top left corner in shares of the frame, unless its kind says otherwise. */
  x: number;
  y: number;
  /** The layer lasts as long as the clip, whatever the clip's length becomes. */
  pinned?: true;
  /** The layer is part of the brand's name and logo, which are placed automatically. */
  brandRow?: { part: 'name' | 'mark'; spot: BrandPlacement };
  /**
   * The moments between which an element was laid, for how long, and the times that it has instead while its cuts are
   * shorter. It counts until the user gives the element other times.
   */
  scene?: { from: JoinedSeconds; to: JoinedSeconds; start: SceneMoment; end: SceneMoment; seconds: number };
  /** The place that the application found, and the one that was wanted. The layer is placed again while it is there. */
  found?: { at: LayerSpot; wanted: LayerSpot };
}

/** A moment of the source in a cut; without a time, the edge of the cut. */
export interface SceneMoment {
  cut: string;
  time?: SourceSeconds;
}

export interface LayerSpot {
  x: number;
  y: number;
  w?: number;
}

/**
 * A place in shares of the stored picture that is hidden during some seconds of the source. The strength is that for a
 * picture as wide as the frame.
 */
export interface PicturePlace {
  start: SourceSeconds;
  end: SourceSeconds;
  x: number;
  y: number;
  w: number;
  h: number;
  strength: number;
  /** How far the place moves until its end, under a crop that glides. */
  dx?: number;
  dy?: number;
  /** The camera angle whose picture it is; absent for the source itself. */
  angle?: string;
}

export interface ImageLayer extends LayerBase {
  kind: 'image';
  path: string;
  w: number;
  opacity?: number;
  anim?: (typeof IMAGE_LAYER_ANIMS)[number];
  animated?: { frames: number; fps: number; seconds: number };
  flip?: true;
  fill?: true;
  round?: true;
}

export interface VideoLayer extends LayerBase {
  kind: 'video';
  path: string;
  w: number;
  opacity?: number;
  start?: number;
  fill?: true;
}

export interface TextLayer extends LayerBase {
  kind: 'text';
  text: string;
  size?: number;
  color?: Color;
  fontPreset?: string;
  fontFamily?: string;
  anim?: (typeof TEXT_LAYER_ANIMS)[number];
  box?: Color;
  outline?: Stroke;
  shadow?: { color: Color; depth: number };
  bold?: true;
  italic?: true;
  align?: 'center';
  opacity?: number;
}

export interface BlurLayer extends LayerBase {
  kind: 'blur';
  w: number;
  h: number;
  strength?: number;
  /**
   * What the mosaic hides in the source's picture, wherever the film shows it. Mosaics of older projects lack this until
   * their clip is edited or filmed. The box itself then only hides inserted pictures.
   */
  hides?: PicturePlace[];
  /** The place of an inserted picture on which the box stays, in shares of that picture's width. */
  inPicture?: { id: string; x: number; y: number; w: number; h: number };
}

/** Blurs that were laid over the subtitles burned into the source. */
export interface SubtitleCover {
  /**
   * The place of the subtitles in shares of the stored picture. The blurs are laid anew wherever it appears. Absent if
   * it wasn't found, or after the user has changed one of them.
   */
  band?: { x: number; y: number; w: number; h: number };
  /** The ids of the blur layers. Empty while the clip doesn't show the subtitles. */
  layers: string[];
}

export interface EffectLayer extends LayerBase {
  kind: 'effect';
  effect: LayerEffect;
  color?: Color;
  blend?: BlendMode;
  opacity?: number;
  rate?: number;
  loop?: true;
}

export interface RankLayer extends LayerBase {
  kind: 'rank';
  items: { label: string; value?: number }[];
  color?: Color;
}

export interface MotionLayer extends LayerBase {
  kind: 'motion';
  template: string;
  theme?: string;
  lines: string[];
  masked?: true;
  hide?: ('date' | 'likes')[];
  tail?: 'down';
  /** The small line above a set's title. Empty for none; absent for the one that comes with the set's look. */
  kicker?: string;
  look?: 'instagram' | 'tiktok';
  still?: true;
}

export type Layer = ImageLayer | VideoLayer | TextLayer | BlurLayer | EffectLayer | RankLayer | MotionLayer;
export type LayerKind = Layer['kind'];

// ── Small checks ────────────────────────────────────────────────────────────────────────────────────────

export function isMemberOf<Item>(list: readonly Item[], value: unknown): value is Item {
  return list.includes(value as Item);
}

/** Rounds to whole milliseconds, as times are stored. */
export function roundSeconds(seconds: number): number {
  return roundTo(seconds, 3);
}

/** Whether a cut is long enough. Compares whole milliseconds, because 0.564 - 0.064 is less than 0.5 in floats. */
export function cutKept(start: SourceSeconds, end: SourceSeconds): boolean {
  return Math.round(end * 1000) - Math.round(start * 1000) >= MIN_SEGMENT_SECONDS * 1000;
}

/** Whether the value is a speed from 0.5 to 2, in steps of 0.05. */
export function isSpeed(value: unknown): value is number {
  return (
    typeof value === 'number' &&
    value >= MIN_SPEED &&
    value <= MAX_SPEED &&
    Math.round(value * 20) / 20 === value
  );
}

export function isHexColor(value: unknown): value is HexColor {
  return typeof value === 'string' && /^#(?:[0-9a-f]{3}|[0-9a-f]{6})$/i.test(value);
}

export function isColor(value: unknown): value is Color {
  return isMemberOf(CAPTION_PALETTE_COLORS, value) || isHexColor(value);
}

/** Whether the value is a colour of six hex digits. Such colours are stored in lower case. */
export function isBrandColor(value: unknown): value is HexColor {
  return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);
}

/** The level at which background music is mixed. */
export function bgmLevel({ volume, gain }: Pick<Bgm, 'volume' | 'gain'>): number {
  return gain !== undefined && gain > 1 ? volume * clamp(gain, 1, MAX_BGM_GAIN) : volume;
}

export function clipSpeed(clip: Clip): number {
  return isSpeed(clip.design.speed) ? clip.design.speed : 1;
}

/** A new id for a project, clip, cut, caption, layer or keyword. */
export function newId(): string {
  return crypto.randomUUID();
}

export function emptyProject(id: string, name: string, createdAt: string): Project {
  return { id, name, version: 1, createdAt, updatedAt: createdAt, clips: [], dictionary: [] };
}
