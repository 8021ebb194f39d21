/**
 * The records that captions and titles hand from one step to the next, on their way from the cuts of a clip to
 * the subtitle document. Types only: every module of `captions/` and `subtitles/` builds against this file.
 *
 * Times: "body" seconds are the cuts laid end to end, each at its own rate, before the clip's speed
 * (`JoinedSeconds`). Times inside a caption line count from the line's start and are plain numbers.
 * Optional fields are left out when they do not apply, never set to null.
 */

import type { JoinedSeconds, SegmentSeconds, SourceSeconds } from '../clocks.ts';
import type { CaptionAnimation } from '../project/caption-animations.ts';
import type {
  CAPTION_LINE_MODES,
  DualFrame,
  Layer,
  TextPositionPreset,
  TitleLine,
  VideoCard,
  VideoPlace,
} from '../project/project-types.ts';
import type { PayloadCandidate } from './render-payload.ts';
import type { BrandOverlay } from './render-types.ts';

export type { TextPositionPreset } from '../project/project-types.ts';

// ---- Frame and text choices -------------------------------------------------------------------------------

/** The coordinate grid of a subtitle document, in pixels. */
export interface PlayRes {
  x: number;
  y: number;
}

export interface Point {
  x: number;
  y: number;
}

export type CaptionLineMode = (typeof CAPTION_LINE_MODES)[number];

// ---- Lines of a cut ---------------------------------------------------------------------------------------

/** A stretch of silence. The clock is that of the list it stands in. */
export interface TimeGap<Time extends number = number> {
  startSeconds: Time;
  endSeconds: Time;
}

/** A transcript word of a caption line; seconds from the line's start, so a word may lie before it. */
export interface LineWord {
  text: string;
  from: number;
  to: number;
}

/** A cue the user fixed in caption editing, as stored. Old projects hold plain texts. */
export type StoredCue = string | { text?: string; fromSeconds?: number | null; toSeconds?: number | null };

/** A cue fixed by the user as the event builder reads it; both times null when none were stored. */
export interface CaptionCue {
  text: string;
  fromSeconds: number | null;
  toSeconds: number | null;
}

/** One caption line of a cut, normalised to the cut. A silent line is speech that is never drawn. */
export interface CutCaption {
  startSeconds: SegmentSeconds;
  endSeconds: SegmentSeconds;
  text: string;
  silent?: true;
  /** Its times were set by the user. */
  hand?: true;
  id?: string;
  cues?: StoredCue[];
  words?: LineWord[];
  mergedCaptionIds?: string[];
  /** The later part of a lyric line that spans cuts. */
  continues?: true;
  /** The line's position in the list the page sent. */
  sourceIndex?: number;
  excluded?: true;
}

/** What captions read of a cut of the render plan. The plan's own fields travel through untouched. */
export interface CaptionedCut {
  id: string;
  startSeconds: SourceSeconds;
  endSeconds: SourceSeconds;
  /** Length on the body, so the source length divided by `rate`. */
  durationSeconds: number;
  rate?: number;
  text?: string;
  captions?: CutCaption[];
  captionsExcludedMarked?: boolean;
  excludedCaptionIndexes?: unknown;
}

// ---- Render candidate -------------------------------------------------------------------------------------

/** One caption line on the body of a clip. */
export interface RenderCaption {
  startSeconds: JoinedSeconds;
  endSeconds: JoinedSeconds;
  text: string;
  id: string | null;
  cues?: StoredCue[];
  words?: LineWord[];
  mergedCaptionIds?: string[];
  /** Only on renders made for precise alignment. */
  sourceStartSeconds?: SourceSeconds;
  sourceEndSeconds?: SourceSeconds;
}

/** The candidate with what the render plan knows of it; the subtitle writer's input. */
export interface RenderCandidate extends Omit<PayloadCandidate, 'captions'> {
  /** Silences of the body. */
  speechGaps: TimeGap<JoinedSeconds>[];
  /** Body length. */
  durationSeconds: number;
  /** Old projects without cut lines bring the captions as the page sent them. */
  captions: Partial<RenderCaption>[];
  /** The cuts have more lines than a body of this length may have: the last ones are missing. */
  captionsCut?: true;
}

// ---- Caption events ---------------------------------------------------------------------------------------

/** Offsets in UTF-16 units; `to` is not included. */
export interface TextRange {
  from: number;
  to: number;
}

/** A word of a cue, or the white space between two. The tokens of a text join to it exactly. */
export interface WordToken extends TextRange {
  text: string;
  word: boolean;
}

type WordTimeLabel = 'aligned' | 'transcript' | 'proportional';

/** One white-space-separated word of a cue with its time on the body. */
export interface WordTiming {
  text: string;
  start: JoinedSeconds;
  end: JoinedSeconds;
  source: WordTimeLabel;
}

/** Where word times may come from. `lookupAlignedWord` is asked with the word's index and text. */
export interface WordTimeSource {
  lookupAlignedWord?: (index: number, text: string) => { start: number; end: number } | null | undefined;
  /** Index that belongs to the cue's first word; 0 when absent. */
  firstWordIndex?: number;
  /** "aligned" when absent. */
  label?: WordTimeLabel;
}

export interface KaraokeTiming {
  /** Never "none": a caption without animation has no timing. */
  mode: CaptionAnimation;
  cueText: string;
  words: WordTiming[];
}

/** One cue on the screen. Every consumer of captions reads this one list. */
export interface CaptionEvent {
  start: JoinedSeconds;
  end: JoinedSeconds;
  /** ASS text: one head block with fade and base tags, then the words with their emphasis colours. */
  text: string;
  karaoke?: KaraokeTiming;
  /** The cue text, only when an emphasis keyword uses the highlighter style. */
  plainText?: string;
  translationText?: string;
  translationLanguage?: string;
  captionId: string | null;
  /** The two stored lines that the render drew as one. */
  mergedCaptionIds: string[] | null;
  /** The cue's window, seconds from the start of its line's window, before the clean-up. */
  cueFromSeconds: number;
  cueToSeconds: number;
  cueIndex: number;
  /** Lines separated by a line feed. */
  cueText: string;
}

/** One cue as the caption panel, the timeline and the exports receive it. */
export interface CaptionRow {
  captionId: string | null;
  mergedCaptionIds: string[] | null;
  cueIndex: number;
  /** Seconds as played. */
  startSeconds: number;
  endSeconds: number;
  /** Seconds from the start of the cue's line: what caption editing stores. */
  fromSeconds: number;
  toSeconds: number;
  lines: string[];
  text: string;
  /** How much longer the cue stays than its window. */
  tailSeconds?: number;
}

// ---- Emphasis ---------------------------------------------------------------------------------------------

export type EmphasisTarget = 'caption' | 'title';

/** A word the user wants to stand out. `color` is a palette name or a hex colour. */
export interface EmphasisKeyword {
  text: string;
  color: string;
  /** Only false turns it off. */
  enabled?: boolean;
  /** "both" when absent. */
  applyTo?: EmphasisTarget | 'both';
  /** "highlight" draws a box behind the word; anything else colours the word. */
  style?: string;
  /** Titles only: size against the title line. */
  scale?: number;
  /** Titles only. */
  fontPreset?: string;
}

/** A part of a text; the spans of a text join to it exactly. A plain span has no colour. */
export interface EmphasisSpan {
  text: string;
  color: string | null;
  scale?: number;
  fontPreset?: string;
}

// ---- Options ----------------------------------------------------------------------------------------------

/** The translation line of a caption, by the caption's id as text. */
export type TranslationsById = Record<string, { language: string; text: string }>;

/**
 * What decides how a caption text is cut into cues and lines. `unknown` marks a choice as the page sent it:
 * it is read through its normaliser only.
 */
export interface CaptionTextOptions {
  captionLineMode?: unknown;
  captionStyle?: unknown;
  captionScale?: unknown;
  textPositionPreset?: unknown;
  /** Absent: the rules of a 9:16 frame. */
  playRes?: PlayRes;
  /** A whole number from 6 to 30 is honoured. */
  maxLineChars?: unknown;
  captionLineBalance?: boolean;
  captionFontPreset?: unknown;
  fontPreset?: unknown;
  captionFontFamily?: unknown;
}

/** What the caption event builder reads of the render options. */
export interface CaptionEventOptions extends CaptionTextOptions {
  captionOffsetSeconds?: unknown;
  preserveCaptionCues?: boolean;
  captionBackground?: unknown;
  /** Aligned words of the precise timing; null in practice. */
  precisionWords?: readonly unknown[] | null;
  captionAnimation?: unknown;
  fillCaptionGaps?: boolean;
  /** Cut ends on the body, for gap filling. */
  segmentBoundaries?: readonly JoinedSeconds[];
  /** Cut ends on the body, for the line-end hold. */
  cutBoundaries?: readonly JoinedSeconds[];
  translationsById?: TranslationsById | null;
}

/**
 * The caption and title settings of a payload, with what the render plan adds. Every road that shows captions
 * builds this one record. `unknown` again marks a choice as the page sent it.
 */
export interface CaptionRenderOptions extends CaptionEventOptions {
  titleBackground?: unknown;
  backgroundStrength?: unknown;
  fontPreset?: unknown;
  captionFontPreset?: unknown;
  titleFontPreset?: unknown;
  captionOffsetY?: unknown;
  captionPositionY?: unknown;
  canvasBackground?: unknown;
  videoCard?: VideoCard;
  videoPlace?: VideoPlace;
  dualFrame?: DualFrame;
  sourceAspectRatio?: number | null;
  emphasisKeywords?: readonly EmphasisKeyword[];
  captionLetterSpacing?: unknown;
  captionBold?: boolean;
  captionItalic?: boolean;
  captionUnderline?: boolean;
  captionWordTint?: boolean;
  captionLineSpacing?: unknown;
  captionAnimationColor?: unknown;
  captionColor?: unknown;
  captionBoxColor?: unknown;
  captionAlign?: unknown;
  emphasisBold?: unknown;
  emphasisEffect?: unknown;
  captionShadow?: unknown;
  captionOutlines?: unknown;
  captionBilingual?: unknown;
  translationFontFamily?: unknown;
  captionRtl?: boolean;

  // Added by the callers, from the render plan.
  onCaptionWarning?: (code: string) => void;
  onMissingLetter?: (letter: string) => void;
  title?: TitlePayload | null;
  brandOverlay?: BrandOverlay | null;
  layers?: readonly Layer[] | null;
  /** Still frames: the moment at which the layers are frozen. */
  freezeLayersAt?: number;
  squareRoom?: true;
  captionFontFamily?: unknown;
  /** Still frames: no animation, fades, word boxes or overlays. */
  staticFrame?: boolean;
  /** Still frames: all captions of the film. They decide together how high each of them stands. */
  filmCaptions?: readonly CaptionEvent[];
  /** Still frames: false outside the seconds of the call to action. */
  showsCall?: boolean;
  /** Shown aspect of a freely placed video. */
  placeAspect?: number;
}

// ---- Caption style and decoration -------------------------------------------------------------------------

/** The values of the ASS style that carries the captions, on the document's grid. */
export interface CaptionStyleOptions {
  fontSize: number;
  /** `&HAABBGGRR`, like the two below. */
  primaryColor: string;
  /** Also the colour of the box when `borderStyle` is 3. */
  outlineColor: string;
  backColor: string;
  /** 1: outline and shadow. 3: an opaque box behind each line. */
  borderStyle: 1 | 3;
  outline: number;
  shadow: number;
  bold: number;
  /** ASS numpad alignment. */
  alignment: number;
  marginL: number;
  marginR: number;
  marginV: number;
}

/** A ring around letters. `color` is an override colour, `&HBBGGRR&`. */
export interface OutlineRing {
  width: number;
  color: string;
}

/** The user's shadow and outline rings as override tags. */
export interface CaptionDecoration {
  /** Tags of the main line, without braces; may be empty. */
  prefixTags: string;
  /** The rings outside the innermost one, inside out; `bord` counts from the letters. */
  outerLayers: { bord: number; color: string }[];
  innerOutline: OutlineRing | null;
  /** "outlines-unavailable" when rings were asked for on a boxed caption. */
  warnings: string[];
}

/** One copy of a caption event, bottom to top; the last one is the caption itself. */
export interface DecorationLayer {
  /** Override tags without braces; may be empty. */
  tags: string;
  /** What this copy's text is outlined with; null: the style's own outline. */
  outline: OutlineRing | null;
}

// ---- Fonts and measuring ----------------------------------------------------------------------------------

/** How large the renderer draws a built-in font: pixels at font size 100 and scale 103 %. */
export interface FontMetrics {
  file: string;
  /** Font units per em. */
  upem: number;
  emPx: number;
  inkTop: number;
  inkBottom: number;
  /** Width of a Korean letter, at a horizontal scale of 100 %. */
  letter: number;
  /** Line pitch. */
  pitch: number;
}

/** Sum of a text's advance widths in font units. */
export interface AdvanceMeasure {
  (text: string): number;
  /** Whether the font holds every character that is not white space. */
  covers(text: string): boolean;
}

// ---- Word-timed animations --------------------------------------------------------------------------------

/** When a word is lit inside its final event. */
export interface LitWindow {
  /** The visible window on the body. */
  start: JoinedSeconds;
  end: JoinedSeconds;
  /** Whole milliseconds after the event's written start; `offMs` may be +Infinity. */
  onMs: number;
  offMs: number;
  /** The same window on the document's centisecond grid; `offCs` may be +Infinity. */
  onCs: number;
  offCs: number;
}

/** Parts of a cue drawn in the heavier font, with that font's measure in the caption font's units. */
interface HeavyEmphasis {
  ranges: TextRange[];
  measureAdvance: (text: string) => number;
}

/** What the place of a caption's words is computed from. Without the first three there is no layout. */
export interface WordGeometry {
  metrics?: FontMetrics | null;
  measureAdvance?: AdvanceMeasure | null;
  fontSize?: number;
  /** ASS numpad alignment, 2 when absent. */
  alignment?: number;
  /** The event's margin. */
  marginV?: number;
  marginL?: number;
  marginR?: number;
  playResX?: number;
  playResY?: number;
  /** Extra pixels between lines. */
  lineGap?: number;
  heavy?: HeavyEmphasis | null;
  letterSpacing?: number;
}

/** The box behind one word: whole pixels, and the word's time on the caller's clock. */
export interface WordBoxRect {
  text: string;
  start: number;
  end: number;
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** A lit word that is drawn a second time over its hidden place in the caption. */
export interface WordOverlayEntry extends TextRange {
  text: string;
  /** Middle of the word and of its line. */
  cx: number;
  cy: number;
  /** Largest horizontal scale in percent. */
  scaleX: number;
  startCs: number;
  endCs: number;
  /** When the caption line hides the word and shows it again, after the event's written start. */
  onMs: number;
  offMs: number;
  /** It stays to the caption's end and leaves with the caption's fade. */
  fadeOut: boolean;
}

/** What the writer passes for the animated text of one caption event and one decoration layer. */
export interface CueAnimationOptions {
  /** The final event, before rounding to centiseconds. */
  eventStart?: number;
  eventEnd?: number;
  emphasisKeywords?: readonly EmphasisKeyword[];
  target?: EmphasisTarget;
  styleName?: string;
  /** ASS style colours of the caption style. */
  baseColor?: string;
  outlineColor?: string;
  backColor?: string;
  /** Colour of the lit word. */
  activeColor?: string;
  outline?: number;
  outlineLayer?: OutlineRing | null;
  borderStyle?: number;
  /** Decoration tags of the layer being written, without braces. */
  layerTags?: string;
  /** Where the caption block stands; slides need it. */
  anchor?: Point | null;
  /** One entry per word of the cue, null for a word that is not lit. */
  wordOverlays?: (WordOverlayEntry | null)[] | null;
  escapeAssText: (value: unknown) => string;
  getAssOverrideColor: (color: unknown) => string;
  emphasisTags?: string;
  stream?: boolean;
}

/** The animated text of a caption event. For "none" only `text`, `mode` and `warnings` are given. */
export interface CueAnimation {
  /** `lead` followed by `body`; null: the caller writes the caption's own text. */
  text: string | null;
  /** Tags for the whole cue, in one brace group, or empty. */
  lead?: string;
  body?: string;
  /** The animation actually used. */
  mode: CaptionAnimation;
  warnings: string[];
  /** Slides only: the tags of `lead` beside the move. */
  motion?: string;
}

// ---- Titles -----------------------------------------------------------------------------------------------

/** A clip's title as the render plan cleans it. Fields typed `unknown` are read through their normaliser. */
export interface TitlePayload {
  mode: 'intro' | 'fixed';
  line1: string;
  line1Color: string;
  line2: string;
  line2Color: string;
  /** A percentage, or a size name. */
  size: number | string;
  line1Size: number | string;
  line2Size: number | string;
  align: 'left' | 'center' | 'right';
  positionPreset: TextPositionPreset;
  offsetX: number;
  offsetY: number;
  emphasisKeywords: EmphasisKeyword[];
  sourceAspectRatio: number | null;
  italic: boolean;
  underline: boolean;
  letterSpacing?: unknown;
  lineSpacing?: unknown;
  outline: unknown;
  shadow: unknown;
  line1FontPreset?: string;
  line2FontPreset?: string;
  boxColor?: string;
  fit?: true;
  fontFamily?: string;
  bold?: true;
  outline2?: unknown;
  glow?: unknown;
  shadowBlur?: number;
  boxOn?: TitleLine;
  line2BoxColor?: string;
  tagColor?: string;
  line3?: string;
  line3Color?: string;
  line3Size?: number | string;
  line3FontPreset?: string;
  outline3?: unknown;
  /** Names of lines 1 and 2 and of the second colour in older payloads. */
  text?: string;
  accentText?: string;
  accentColor?: string;
}

/** One row of a wrapped title line; `marginV` is its top edge. */
export interface TitleRow {
  text: string;
  marginV: number;
}

/** Where a title's lines stand and how large they are. Tops and sizes are pixels of the document's grid. */
export interface TitleStyleOptions {
  line1Size: number;
  line2Size: number;
  /** The third line's two values come together. */
  line3Size?: number;
  line1MarginV: number;
  line2MarginV: number;
  line3MarginV?: number;
  /** After wrapping; an empty list: one row at the line's own top. */
  line1Rows?: TitleRow[];
  line2Rows?: TitleRow[];
  line3Rows?: TitleRow[];
  /** 7 left, 8 centre, 9 right. */
  alignment: number;
  /** Percent, -20 to 20. */
  offsetX: number;
  /** Wide frames only: distance from the side edge, and the width at which rows fold. */
  edgeX?: number;
  wrapWidth?: number;
  /** Wide frames only: base size of line 3 on the 1080×1920 grid. */
  line3Base?: number;
  /** Extra pixels that enlarged words take below the last row. */
  wordGrowBottom?: number;
  /** The text column the title stands in, when there is one. */
  column?: { x: number; width: number } | null;
  anchorX?: number;
}

/** One title line with its font's measure; null where the text is empty or the font cannot be measured. */
export interface TitleLineMeasure {
  text: string;
  /** Width of any text in this line's font, in font units. */
  measure: (text: string) => number;
  upem: number;
  emPx: number;
}

/** Which title lines are drawn. */
export interface TitleLinesOn {
  line1: boolean;
  line2: boolean;
  line3?: true;
}

/** A line's style values before under-layers take part of its look. */
export interface TitleLookBase {
  outlineColour: string;
  backColour: string;
  borderStyle: 1 | 3;
  outline: number;
  shadow: number;
  boxed: boolean;
  boxFill: string | null;
  boxOutline: number;
  plainOutline: number;
  plainOutlineColour: string;
}

/** The same text drawn once more underneath, in a style of its own. */
export interface TitleUnderLayer {
  /** Appended to the line's style name. */
  suffix: 'Shade' | 'Glow' | 'Edge2' | 'Edge';
  /** Text colour; null: the line's own. */
  primary: string | null;
  outlineColour: string;
  backColour: string;
  outline: number;
  shadow: number;
  /** Tags at the start of its events; may be empty. */
  tags: string;
}

export interface TitleLineLook {
  outlineColour: string;
  borderStyle: 1 | 3;
  outline: number;
  shadow: number;
  /** In drawing order, the lowest first. */
  under: TitleUnderLayer[];
}
