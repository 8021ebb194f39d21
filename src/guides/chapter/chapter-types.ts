// A chapter as the parser gives it. `html` fields and list items are inline HTML; titles and figures hold plain text.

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
  /** When somebody last opened the page, as YYYY-MM-DD; empty while nobody has. */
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
  /** What is wrong with the text. The rest of it is still there. */
  problems: string[];
  /** How much there is to read, without white space. */
  chars: number;
}

export interface ChapterParseState {
  problems: string[];
  /** The footnote numbers, in the order of their first marks. */
  notes: Set<number>;
  heads: number;
}

/** Each block, and after a box or a promise those inside it. */
export const allBlocks = (blocks: readonly EbookBlock[]): EbookBlock[] =>
  blocks.flatMap((block) => [block, ...('blocks' in block ? allBlocks(block.blocks) : [])]);

export const picturesOf = (blocks: readonly EbookBlock[]): EbookImage[] =>
  allBlocks(blocks).flatMap((block) =>
    block.kind === 'image' ? block.images : block.kind === 'opener' ? block.image : [],
  );
