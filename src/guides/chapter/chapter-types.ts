// Defines a chapter as the parser returns it. `html` fields and list items contain inline HTML. Titles and figures
// contain plain text.

export const BOX_TONES = ['goal', 'note', 'warn', 'case', 'try', 'number', 'check'] as const;
export type BoxTone = (typeof BOX_TONES)[number];

export interface EbookImage {
  /** `img/<book>/<name>.webp` */
  src: string;
  alt: string;
  caption: string;
  credit: string;
}

export interface CompareSide {
  head: string;
  items: string[];
}

export type EbookFigure = { title: string } & (
  | { type: 'bars'; items: { label: string; value: number }[]; unit?: string; note?: number }
  | { type: 'flow'; steps: string[] }
  | { type: 'matrix'; x: string[]; y: string[]; cells: string[] }
  | { type: 'stat'; items: { value: string; label: string }[]; note?: string }
  | { type: 'compare'; left: CompareSide; right: CompareSide }
);
export type FigureOf<Type> = Extract<EbookFigure, { type: Type }>;

interface SourceItem {
  n: number;
  html: string;
  /** Date of the last check of the page as YYYY-MM-DD. Empty when it was never checked. */
  date: string;
}

export type EbookBlock =
  | { kind: 'h2'; id: string; html: string }
  | { kind: 'h3' | 'p'; html: string }
  | { kind: 'list'; ordered: boolean; items: string[] }
  | { kind: 'check'; items: string[] }
  | { kind: 'box'; tone: BoxTone; title: string; blocks: EbookBlock[] }
  | { kind: 'table'; head: string[]; rows: string[][] }
  | { kind: 'figure'; figure: EbookFigure }
  | { kind: 'image'; images: EbookImage[] }
  | { kind: 'sources'; items: SourceItem[] }
  | { kind: 'opener'; html: string; image: EbookImage }
  | { kind: 'promise'; title: string; blocks: EbookBlock[] };

export interface EbookChapter {
  title: string;
  blocks: EbookBlock[];
  /** Errors in the text. The rest of the chapter is still included. */
  problems: string[];
  /** Number of characters without white space. */
  chars: number;
}

export interface ChapterParseState {
  problems: string[];
  /** Footnote numbers in the order in which they first appear. */
  notes: Set<number>;
  heads: number;
}

/** Returns all blocks, with those inside a box or a promise directly after it. */
export const allBlocks = (blocks: readonly EbookBlock[]): EbookBlock[] =>
  blocks.flatMap((block) => [block, ...('blocks' in block ? allBlocks(block.blocks) : [])]);

export const picturesOf = (blocks: readonly EbookBlock[]): EbookImage[] =>
  allBlocks(blocks).flatMap((block) =>
    block.kind === 'image' ? block.images : block.kind === 'opener' ? block.image : [],
  );
