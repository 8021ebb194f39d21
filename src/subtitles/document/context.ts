/**
 * What the parts of one subtitle document hand to each other. Settled once per document, then only read. Types
 * only: the parts import this file and never each other, but for `ass-document`, which puts them together.
 */
import type {
  CaptionAnimation,
  CaptionEvent,
  CaptionRenderOptions,
  CaptionStyleOptions,
  DecorationLayer,
  EmphasisKeyword,
  PlayRes,
  WordOverlayEntry,
} from '../../captions/types.ts';
import type { TextColumn } from '../../render/geometry/backgrounds.ts';
import type { MeasuredFonts } from '../word-advance.ts';

export interface DocumentContext {
  options: CaptionRenderOptions;
  layout: string;
  playRes: PlayRes;
  /** From the 1080×1920 grid, on which every length is set, to the document's. */
  scale: number;
  /** Length of the body in seconds, before the clip's speed. */
  duration: number;
  /** `#RRGGBB` of a light canvas that shows around the video; null when it is dark or hidden. */
  lightCanvas: string | null;
  /** The square room's column, in which title and brand name stand. */
  column: TextColumn | null;
  fonts: MeasuredFonts;
}

/** How the captions of a document look. */
export interface CaptionSettings {
  /** False: the user switched captions off, and nothing that belongs to them is written. */
  drawn: boolean;
  /** The `Default` style, colours and alignment chosen by the user included. */
  style: CaptionStyleOptions;
  family: string;
  letterSpacing: number;
  /** The copies of each caption event, bottom to top; the last one is the caption itself. */
  decoration: readonly DecorationLayer[];
  /** Extra pixels between lines. Unless it is 0, a caption of several lines is one event per line. */
  lineGap: number;
  /** Tags at the head of every emphasised word. */
  emphasisTags: string;
  /** The emphasis keywords with colours that read where the captions stand. */
  keywords: readonly EmphasisKeyword[];
  /** The same darkening for other keywords; those that `keep` names stay. */
  readable: (
    keywords: readonly EmphasisKeyword[],
    keep?: (keyword: EmphasisKeyword) => boolean,
  ) => readonly EmphasisKeyword[];
  /** Style colour (`&HAABBGGRR`) of the word being spoken. */
  activeColor: (mode: CaptionAnimation) => string;
  /** Vertical margin of an event: a single line at the bottom stands where the first of two would. */
  eventMarginV: (lineCount: number) => number;
}

/** What is drawn beside the caption lines, at places worked out from the font's measures. */
export interface WordShapes {
  /** The events, their texts rebuilt where highlighter boxes stand behind words. */
  events: readonly CaptionEvent[];
  /** What colours the words of the caption lines. */
  textKeywords: readonly EmphasisKeyword[];
  /** For each event whose lit word is drawn above its line: the words that the line hides meanwhile. */
  overlayPlans: ReadonlyMap<CaptionEvent, (WordOverlayEntry | null)[]>;
  /** Style colour of the `WordBox` style. */
  wordBoxColor: string;
  /** `Dialogue:` lines, in drawing order. */
  wordBoxes: string[];
  highlights: string[];
  overlays: string[];
}
