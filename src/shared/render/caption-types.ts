/**
 * The records that captions and titles hand from one step to the next, on their way from the cuts of a clip to
 * the subtitle document. Types only: every module of `captions/` and `subtitles/` builds against this file.
 *
 * Times: "body" seconds are the cuts laid end to end, each at its own rate, before the clip's speed
 * (`JoinedSeconds`). Times inside a caption line count from the line's start and are plain numbers.
 * Optional fields are left out when they do not apply, never set to null.
 */

import type { JoinedSeconds, SegmentSeconds, SourceSeconds } from '../clocks.ts';
import type { CaptionAnimation } from '../project/captions/caption-animations.ts';
import type {
  CAPTION_LINE_MODES,
  Color,
  Layer,
  Stroke,
  TextPositionPreset,
  TitleSize,
} from '../project/project-types.ts';
import type { PayloadCandidate, PayloadTexts, PayloadTitle, RenderPayload } from './render-payload.ts';
import type { BrandOverlay, TextRoom } from './render-types.ts';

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

/** A stretch of silence, on the same clock as the list that contains it. */
export interface TimeGap<Time extends number = number> {
  startSeconds: Time;
  endSeconds: Time;
}

/** A transcript word of a caption line. Times count from the line's start, and are negative for words before it. */
export interface LineWord {
  text: string;
  from: number;
  to: number;
}

/** A piece of a caption line that the user fixed, as it is stored. Old projects hold plain texts. */
export type StoredCue = string | { text?: string; fromSeconds?: number | null; toSeconds?: number | null };

/**
 * A piece of a caption line that the user fixed, as captions are built from it. Both times are null when none were
 * stored.
 */
export interface CaptionCue {
  text: string;
  fromSeconds: number | null;
  toSeconds: number | null;
}

/** One caption line of a cut, with times inside the cut. A silent line stands for speech without a visible caption. */
export interface CutCaption {
  startSeconds: SegmentSeconds;
  endSeconds: SegmentSeconds;
  text: string;
  silent?: true;
  /** The user set this caption's times. */
  hand?: true;
  id?: string;
  cues?: StoredCue[];
  words?: LineWord[];
  mergedCaptionIds?: string[];
  /** The caption continues a lyric line from the previous cut. */
  continues?: true;
  /** The line's index in the list that the page sent. */
  sourceIndex?: number;
  excluded?: true;
}

/** The fields of a cut that captions need. Other fields of the render plan's cut are kept unchanged. */
export interface CaptionedCut {
  id: string;
  startSeconds: SourceSeconds;
  endSeconds: SourceSeconds;
  /** The cut's length on the body: its source length divided by `rate`. */
  durationSeconds: number;
  rate?: number;
  text?: string;
  captions?: CutCaption[];
  captionsExcludedMarked?: boolean;
  excludedCaptionIndexes?: number[];
}

// ---- Render candidate -------------------------------------------------------------------------------------

/** One caption line with its times on the body of a clip. */
export interface RenderCaption {
  startSeconds: JoinedSeconds;
  endSeconds: JoinedSeconds;
  text: string;
  id: string | null;
  cues?: StoredCue[];
  words?: LineWord[];
  mergedCaptionIds?: string[];
  /** Set only for renders that use precisely aligned words. */
  sourceStartSeconds?: SourceSeconds;
  sourceEndSeconds?: SourceSeconds;
}

/** The candidate with the render plan's facts, from which the subtitle document is written. */
export interface RenderCandidate extends Omit<PayloadCandidate, 'captions'> {
  /** The silences of the body, in order. */
  speechGaps: TimeGap<JoinedSeconds>[];
  /** The body's length before the clip's speed. */
  durationSeconds: number;
  /** Captions as the page sent them, for old projects whose cuts have no lines. */
  captions: Partial<RenderCaption>[];
  /** The clip has more caption lines than its length allows, so the last ones are missing. */
  captionsCut?: true;
}

// ---- Caption events ---------------------------------------------------------------------------------------

/** A part of a text by its UTF-16 offsets. `to` isn't included. */
export interface TextRange {
  from: number;
  to: number;
}

/** A word of a cue, or the white space between two words. All tokens together give the text exactly. */
export interface WordToken extends TextRange {
  text: string;
  word: boolean;
}

type WordTimeLabel = 'aligned' | 'transcript' | 'proportional';

/** One word of a cue with its time on the body. */
export interface WordTiming {
  text: string;
  start: JoinedSeconds;
  end: JoinedSeconds;
  source: WordTimeLabel;
}

/** Supplies exact word times. `lookupAlignedWord` gets a word's index and text. */
export interface WordTimeSource {
  lookupAlignedWord?: (index: number, text: string) => { start: number; end: number } | null | undefined;
  /** The index of the cue's first word; 0 when absent. */
  firstWordIndex?: number;
  /** The name of this kind of timing; "aligned" when absent. */
  label?: WordTimeLabel;
}

export interface KaraokeTiming {
  /** Never "none", because a caption without animation has no word times. */
  mode: CaptionAnimation;
  cueText: string;
  words: WordTiming[];
}

/** One caption as it appears on the screen. All code that shows captions reads this list of events. */
export interface CaptionEvent {
  start: JoinedSeconds;
  end: JoinedSeconds;
  /** The caption in ASS: one block with fade and base tags, then the words with their emphasis colours. */
  text: string;
  karaoke?: KaraokeTiming;
  /** The cue's text without tags. Set only when a keyword is emphasised by a highlighter box. */
  plainText?: string;
  translationText?: string;
  translationLanguage?: string;
  captionId: string | null;
  /** The ids of two stored lines that are shown as one caption. */
  mergedCaptionIds: string[] | null;
  /** The cue's time in seconds from the start of its line, before overlaps and gaps are cleaned up. */
  cueFromSeconds: number;
  cueToSeconds: number;
  cueIndex: number;
  /** The cue's text, with a line feed between its lines. */
  cueText: string;
}

/** One cue as the caption panel, the timeline and the exports receive it. */
export interface CaptionRow {
  captionId: string | null;
  mergedCaptionIds: string[] | null;
  cueIndex: number;
  /** Seconds of the clip as it plays. */
  startSeconds: number;
  endSeconds: number;
  /** Seconds from the start of the cue's line, as caption editing stores them. */
  fromSeconds: number;
  toSeconds: number;
  lines: string[];
  text: string;
  /** How much longer the cue stays on the screen than its own time. */
  tailSeconds?: number;
}

// ---- Emphasis ---------------------------------------------------------------------------------------------

export type EmphasisTarget = 'caption' | 'title';

/** A word that the user emphasises. `color` is a palette name or a hex colour. */
export interface EmphasisKeyword {
  text: string;
  color: string;
  /** Only false switches the keyword off. */
  enabled?: boolean;
  /** Where the keyword is emphasised; "both" when absent. */
  applyTo?: EmphasisTarget | 'both';
  /** "highlight" draws a box behind the word; anything else colours the word. */
  style?: string;
  /** The keyword's size relative to the title line. Captions ignore it. */
  scale?: number;
  /** The keyword's font in the title. Captions ignore it. */
  fontPreset?: string;
}

/** A part of a text with its emphasis. All spans together give the text exactly. A plain span has no colour. */
export interface EmphasisSpan {
  text: string;
  color: string | null;
  scale?: number;
  fontPreset?: string;
}

// ---- Options ----------------------------------------------------------------------------------------------

/** Translations of caption lines by caption id. */
export type TranslationsById = Record<string, { language: string; text: string }>;

/** Options that decide how a caption's text is divided into cues and lines. */
export interface CaptionTextOptions
  extends Pick<
    RenderPayload,
    | 'captionLineMode'
    | 'captionStyle'
    | 'captionScale'
    | 'textPositionPreset'
    | 'maxLineChars'
    | 'captionLineBalance'
    | 'captionFontPreset'
    | 'fontPreset'
    | 'captionFontFamily'
  > {
  /** The document's grid. When absent, the rules for a 9:16 frame apply. */
  playRes?: PlayRes;
  /** Returns the share of the frame's free width that a line takes. Lines with more than 1 are broken earlier. */
  widthShare?: (line: string) => number;
}

/** The render options that decide which captions appear when. */
export interface CaptionEventOptions
  extends CaptionTextOptions,
    Pick<
      RenderPayload,
      | 'captionOffsetSeconds'
      | 'preserveCaptionCues'
      | 'captionBackground'
      | 'captionAnimation'
      | 'fillCaptionGaps'
    > {
  /** Precisely aligned words. Always null in practice. */
  precisionWords?: RenderPayload['precisionWords'] | null;
  /** The ends of cuts on the body, used to close small gaps between captions. */
  segmentBoundaries?: readonly JoinedSeconds[];
  /** The ends of cuts on the body, beyond which no caption is held. */
  cutBoundaries?: readonly JoinedSeconds[];
  translationsById?: TranslationsById | null;
}

/**
 * The caption and title settings of a payload, with facts of the render plan. Preview, stills and films all build this
 * one record.
 */
export interface CaptionRenderOptions
  extends CaptionEventOptions,
    Omit<PayloadTexts, 'emphasisKeywords'>,
    Pick<RenderPayload, 'canvasBackground' | 'backgroundImage' | 'videoCard' | 'videoPlace' | 'dualFrame'> {
  sourceAspectRatio?: number | null;
  emphasisKeywords?: readonly EmphasisKeyword[];

  /** Measures a text in the captions' font, as a share of the font size. Estimated when absent. */
  captionEms?: (text: string) => number;

  // This field and the next ones are added from the render plan.
  onCaptionWarning?: (code: string) => void;
  onMissingLetter?: (letter: string) => void;
  title?: TitlePayload | null;
  brandOverlay?: BrandOverlay | null;
  layers?: readonly Layer[] | null;
  /** For still frames: the moment at which layers are frozen. */
  freezeLayersAt?: number;
  squareRoom?: TextRoom;
  /** The title stands alone on its own card, before the video. */
  titleCard?: boolean;
  /** For still frames: draws no animations, fades, word boxes or overlays. */
  staticFrame?: boolean;
  /** For still frames: all captions of the film, which together decide how high each caption stands. */
  filmCaptions?: readonly CaptionEvent[];
  /** For still frames: false when the moment lies outside the call to action. */
  showsCall?: boolean;
  /** Width divided by height of a freely placed video, as it is shown. */
  placeAspect?: number;
}

// ---- Caption style and decoration -------------------------------------------------------------------------

/** The values of the ASS style for captions, on the document's grid. */
export interface CaptionStyleOptions {
  fontSize: number;
  /** A colour as `&HAABBGGRR`, like the two below. */
  primaryColor: string;
  /** The outline's colour. With a `borderStyle` of 3 it colours the box. */
  outlineColor: string;
  backColor: string;
  /** 1 draws outline and shadow, 3 an opaque box behind each line. */
  borderStyle: 1 | 3;
  outline: number;
  shadow: number;
  bold: number;
  /** The position as on a numeric keypad, as ASS counts it: 2 is bottom centre. */
  alignment: number;
  marginL: number;
  marginR: number;
  marginV: number;
}

/** An outline around letters. `color` is an ASS override colour, `&HBBGGRR&`. */
export interface OutlineRing {
  width: number;
  color: string;
}

/** The shadow and outlines that the user chose, as ASS override tags. */
export interface CaptionDecoration {
  /** The tags for the main text, without braces. May be empty. */
  prefixTags: string;
  /** All outlines but the innermost, from the inside out. `bord` is the distance from the letters. */
  outerLayers: { bord: number; color: string }[];
  innerOutline: OutlineRing | null;
  /** Contains "outlines-unavailable" when outlines were chosen for a caption with a box. */
  warnings: string[];
}

/** One copy of a caption event. Copies are drawn from bottom to top, and the last one is the caption itself. */
export interface DecorationLayer {
  /** ASS override tags without braces. May be empty. */
  tags: string;
  /** The outline of this copy's text; null for the outline of the style. */
  outline: OutlineRing | null;
}

// ---- Fonts and measuring ----------------------------------------------------------------------------------

/** The measures of a built-in font in pixels, as the renderer draws it at font size 100 and a scale of 103 %. */
export interface FontMetrics {
  file: string;
  /** Font units per em. */
  upem: number;
  emPx: number;
  inkTop: number;
  inkBottom: number;
  /** The width of a Korean letter at a horizontal scale of 100 %. */
  letter: number;
  /** The distance from one line to the next. */
  pitch: number;
}

/** Measures the width of a text in font units, as the sum of its advance widths. */
export interface AdvanceMeasure {
  (text: string): number;
  /** Whether the font has every visible character of the text. */
  covers(text: string): boolean;
}

// ---- Word-timed animations --------------------------------------------------------------------------------

/** When a spoken word is highlighted inside its caption event. */
export interface LitWindow {
  /** The time on the body during which the highlight is visible. */
  start: JoinedSeconds;
  end: JoinedSeconds;
  /** Whole milliseconds after the event's start in the subtitle document. `offMs` may be +Infinity. */
  onMs: number;
  offMs: number;
  /** The same times in centiseconds, as the document writes them. `offCs` may be +Infinity. */
  onCs: number;
  offCs: number;
}

/** The parts of a cue in the heavier font, and a function that measures them in the caption font's units. */
interface HeavyEmphasis {
  ranges: TextRange[];
  measureAdvance: (text: string) => number;
}

/** The values from which the places of a caption's words are computed. None can be computed without the first three. */
export interface WordGeometry {
  metrics?: FontMetrics | null;
  measureAdvance?: AdvanceMeasure | null;
  fontSize?: number;
  /** The position as on a numeric keypad, as ASS counts it; 2 (bottom centre) when absent. */
  alignment?: number;
  /** The caption event's vertical margin in pixels. */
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

/** The box behind one word, in whole pixels, and the word's time on the clock of the caller. */
export interface WordBoxRect {
  text: string;
  start: number;
  end: number;
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** A highlighted word that is drawn a second time above the caption, in which its place stays hidden. */
export interface WordOverlayEntry extends TextRange {
  text: string;
  /** The horizontal centre of the word and the vertical centre of its line. */
  cx: number;
  cy: number;
  /** The largest horizontal scale that the word reaches, in percent. */
  scaleX: number;
  startCs: number;
  endCs: number;
  /** When the caption hides the word and shows it again, in milliseconds after the event's start in the document. */
  onMs: number;
  offMs: number;
  /** The word stays highlighted to the caption's end, and fades out together with it. */
  fadeOut: boolean;
}

/** The options for the animated text of one caption event in one decoration layer. */
export interface CueAnimationOptions {
  /** The event's start on the body, before it is rounded to centiseconds. */
  eventStart?: number;
  eventEnd?: number;
  emphasisKeywords?: readonly EmphasisKeyword[];
  target?: EmphasisTarget;
  styleName?: string;
  /** The text colour of the caption style, in the form of ASS styles. */
  baseColor?: string;
  outlineColor?: string;
  backColor?: string;
  /** The colour of the highlighted word. */
  activeColor?: string;
  outline?: number;
  outlineLayer?: OutlineRing | null;
  borderStyle?: number;
  /** The tags of the decoration layer that is being written, without braces. */
  layerTags?: string;
  /** The position of the caption block, needed for animations that move it. */
  anchor?: Point | null;
  /** One entry for each word of the cue; null for a word that isn't highlighted. */
  wordOverlays?: (WordOverlayEntry | null)[] | null;
  escapeAssText: (value: unknown) => string;
  getAssOverrideColor: (color: string | null | undefined) => string;
  emphasisTags?: string;
  stream?: boolean;
}

/** The animated text of a caption event. The animation "none" sets only `text`, `mode` and `warnings`. */
export interface CueAnimation {
  /** `lead` followed by `body`. Null when the caption's own text should be written. */
  text: string | null;
  /** The tags for the whole cue in one pair of braces, or an empty text. */
  lead?: string;
  body?: string;
  /** The animation that was used, which may differ from the chosen one. */
  mode: CaptionAnimation;
  warnings: string[];
  /** The tags of `lead` other than the move. Set only for animations that move the caption. */
  motion?: string;
}

// ---- Titles -----------------------------------------------------------------------------------------------

/** A clip's title with the defaults for all that the user didn't choose. */
export interface TitlePayload
  extends Pick<
    PayloadTitle,
    | 'letterSpacing'
    | 'lineSpacing'
    | 'line1FontPreset'
    | 'line2FontPreset'
    | 'line3FontPreset'
    | 'boxColor'
    | 'fit'
    | 'fontFamily'
    | 'bold'
    | 'outline2'
    | 'outline3'
    | 'glow'
    | 'shadowBlur'
    | 'boxOn'
    | 'line2BoxColor'
    | 'tagColor'
    | 'room'
    | 'line3'
    | 'line3Color'
  > {
  mode: 'intro' | 'fixed';
  line1: string;
  line1Color: Color;
  line2: string;
  line2Color: Color;
  /** The size in percent, or the name of a size. */
  size: number | TitleSize;
  line1Size: number | TitleSize;
  line2Size: number | TitleSize;
  line3Size?: number | TitleSize;
  align: 'left' | 'center' | 'right';
  positionPreset: TextPositionPreset;
  offsetX: number;
  offsetY: number;
  emphasisKeywords: EmphasisKeyword[];
  sourceAspectRatio: number | null;
  italic: boolean;
  underline: boolean;
  outline: Stroke | null;
  shadow: PayloadTitle['shadow'] | null;
}

/** One row of a wrapped title line. `marginV` is the row's top edge. */
export interface TitleRow {
  text: string;
  marginV: number;
}

/** The positions and sizes of a title's lines, in pixels of the document's grid. */
export interface TitleStyleOptions {
  line1Size: number;
  line2Size: number;
  /** Size and top of the third line. Both are present or absent. */
  line3Size?: number;
  line1MarginV: number;
  line2MarginV: number;
  line3MarginV?: number;
  /** The rows of a wrapped line. An empty list means one row at the line's own top. */
  line1Rows?: TitleRow[];
  line2Rows?: TitleRow[];
  line3Rows?: TitleRow[];
  /** ASS alignment: 7 is left, 8 is centre, 9 is right. */
  alignment: number;
  /** The horizontal shift in percent, -20 to 20. */
  offsetX: number;
  /** Only on wide frames: the distance from the side edge, and the width at which rows wrap. */
  edgeX?: number;
  wrapWidth?: number;
  /** Only on wide frames: the unscaled size of line 3 on the 1080×1920 grid. */
  line3Base?: number;
  /** The height in pixels that enlarged words need below the last row. */
  wordGrowBottom?: number;
  /** The text column that contains the title; null or absent when there is none. */
  column?: { x: number; width: number } | null;
  anchorX?: number;
}

/** One title line with a function that measures its font; null when the line is empty or its font can't be measured. */
export interface TitleLineMeasure {
  text: string;
  /** The width of any text in this line's font, in font units. */
  measure: (text: string) => number;
  upem: number;
  emPx: number;
  /** The upper and lower edge of usual letters in their row, as shares of the font size. The whole row if undefined. */
  ink?: { top: number; bottom: number };
}

/** Which title lines are drawn. */
export interface TitleLinesOn {
  line1: boolean;
  line2: boolean;
  line3?: true;
}

/** A title line's colours and outline before parts of its look are moved to copies underneath. */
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

/** A copy of the title's text that is drawn underneath in its own style. */
export interface TitleUnderLayer {
  /** The end of the copy's style name, after the line's own. */
  suffix: 'Shade' | 'Glow' | 'Edge2' | 'Edge';
  /** The copy's text colour; null for that of the line. */
  primary: string | null;
  outlineColour: string;
  backColour: string;
  outline: number;
  shadow: number;
  /** The ASS tags at the start of the copy's events. May be empty. */
  tags: string;
}

export interface TitleLineLook {
  outlineColour: string;
  borderStyle: 1 | 3;
  outline: number;
  shadow: number;
  /** The copies in drawing order, the lowest first. */
  under: TitleUnderLayer[];
}
