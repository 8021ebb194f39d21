/**
 * Changes the layout of the card for a church's projection screen: a large name, the mark beside or above it, and
 * everything centred. If the card has an unexpected form, only its name is enlarged.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { roundPicture } from '#media/ffmpeg/round-picture.ts';
import type { CardGraph } from '#render/encode/cards.ts';
import type { ChurchDeps } from '../../hub/church-deps.ts';
import {
  type CardStyle,
  dialogueText,
  inkWidthEm,
  movableStyleOf,
  playResOf,
  type StyleChange,
  styleOf,
  textWidthEm,
  withStyle,
  wrapLines,
} from './card-text.ts';

const TAIL_CARD_ASS = 'stock-tail.ass';
/** Font size of the name, as a share of the frame's height. */
const TAIL_NAME_HEIGHT = 0.135;
const ROW_MAX_WIDTH = 0.84;
/** Share of its width by which a round mark looks narrower than it is. */
const MARK_INSET = 0.08;

// Sizes and distances around the name, in font sizes.
const INK_TOP = 0.125;
const INK_HEIGHT = 0.75;
const GAP_ACCENT_SUB = 0.8;

// Sizes and distances around the mark, in heights of the name's letters.
const TAIL_MARK_RATIO = 1.75;
const ROW_MARK_RATIO = 1.6;
const GAP_MARK_NAME = 0.2;
const GAP_ROW = 0.25;
const GAP_NAME_NEXT = 0.45;

/** The mark's position in the filter text, and its diameter in pixels. */
type Mark = { offset: number; size: number };

interface Card {
  resX: number;
  resY: number;
  /** Pixels for each unit of the subtitle document. `sx` is horizontal, `sy` vertical. */
  sx: number;
  sy: number;
  main: CardStyle;
  mark: Mark | null;
}

/** Mark and name together, in the units of the document. */
interface Head {
  height: number;
  name: StyleChange & { size: number };
  /** Distance from the top of this block to the name's letters. */
  nameTop: number;
  /** `size` and `x` are pixels. `top` is the distance from the top of the block. */
  mark: { size: number; x: number; top: number };
}

export const markFilterOf = (size: number, x: number, y: number) =>
  `;[2:v]${roundPicture(size)}[mark];[card][mark]overlay=x=${x}:y=${y}[v]`;

/** Returns null when the filter graph isn't that of a simple card, or when the mark is centred. */
function graphShape({ inputs, filterComplex: filter }: CardGraph) {
  const frame = /:s=(\d+)x(\d+):/.exec(inputs.find((input) => input.startsWith('color=')) ?? '');
  if (!frame) return null;
  const [width, height] = [Number(frame[1]), Number(frame[2])];
  if (!filter.includes('[2:v]'))
    return filter.endsWith('[v]') && !filter.includes('[mark]') ? { width, height, mark: null } : null;
  const segment = /;\[2:v\]scale=(\d+):.*overlay=x=(-?\d+):y=(-?\d+)\[v\]$/.exec(filter);
  if (!segment) return null;
  const [size, x, y] = segment.slice(1).map(Number) as [number, number, number];
  const isKnown =
    segment[0] === markFilterOf(size, x, y) && Math.abs(x - Math.round((width - size) / 2)) <= 1;
  return isKnown ? { width, height, mark: { size, offset: segment.index } } : null;
}

const roomOf = ({ marginL, marginR }: CardStyle, resX: number) => resX - marginL - marginR;
const fittingSize = (main: CardStyle, resX: number, name: string) =>
  Math.floor(roomOf(main, resX) / Math.max(1, textWidthEm(name)));
const nameSize = (main: CardStyle, resX: number, resY: number, name: string) =>
  Math.max(main.size, Math.min(Math.round(resY * TAIL_NAME_HEIGHT), fittingSize(main, resX, name)));
const marginFor = (inkTop: number, size: number) => Math.max(0, Math.round(inkTop - INK_TOP * size));

function enlargeTailName(ass: string, name: string): string {
  const [resX, resY, main] = [playResOf(ass, 'X'), playResOf(ass, 'Y'), movableStyleOf(ass, 'CardMain')];
  if (!resX || !resY || !main) return ass;
  const size = nameSize(main, resX, resY, name);
  if (size === main.size) return ass;
  const enlarged = withStyle(ass, main, { size });
  const [accent, sub] = [styleOf(ass, 'CardAccent'), styleOf(ass, 'CardSub')];
  if (!accent || !Number.isFinite(accent.marginV)) return enlarged;
  const accentTop = Math.round(main.marginV + (accent.marginV - main.marginV) * (size / main.size));
  const moved = withStyle(enlarged, accent, { marginV: accentTop });
  if (!sub || !Number.isFinite(sub.marginV)) return moved;
  return withStyle(moved, sub, { marginV: accentTop + sub.marginV - accent.marginV });
}

/** Places the mark left of the name. Returns null when the name would have to be smaller for that. */
function rowLayout({ resX, sx, sy, main, mark }: Card, name: string, largest: number): Head | null {
  if (!mark || main.alignment !== '8') return null;
  const widthEm = ROW_MARK_RATIO * INK_HEIGHT + GAP_ROW * INK_HEIGHT + inkWidthEm(name);
  const size = Math.min(largest, Math.floor(Math.min(roomOf(main, resX), ROW_MAX_WIDTH * resX) / widthEm));
  if (size < main.size) return null;
  const ink = size * INK_HEIGHT;
  const markPx = Math.max(mark.size, Math.round(ROW_MARK_RATIO * ink * sy));
  const [markW, markH, nameW] = [markPx / sx, markPx / sy, inkWidthEm(name) * size];
  const height = Math.max(markH, ink);
  const left = (resX - (markW + GAP_ROW * ink + nameW)) / 2 - (MARK_INSET * markW) / 2;
  const nameCentre = left + markW + GAP_ROW * ink + nameW / 2;
  return {
    height,
    // A centred line stands in the middle between its margins.
    name: { size, marginL: Math.max(0, Math.round(2 * nameCentre - resX + main.marginR)) },
    nameTop: (height - ink) / 2,
    mark: { size: markPx, x: Math.round(left * sx), top: (height - markH) / 2 },
  };
}

function stackedLayout({ resX, sx, sy, mark }: Card, size: number): Head {
  const ink = size * INK_HEIGHT;
  const markPx = mark ? Math.max(mark.size, Math.round(TAIL_MARK_RATIO * ink * sy)) : 0;
  const nameTop = mark ? markPx / sy + GAP_MARK_NAME * ink : 0;
  return {
    height: nameTop + ink,
    name: { size },
    nameTop,
    mark: { size: markPx, x: Math.round((resX * sx - markPx) / 2), top: 0 },
  };
}

export function layoutTailCard(
  ass: string,
  graph: CardGraph,
  name: string,
): { ass: string; graph: CardGraph } {
  const [resX, resY, shape] = [playResOf(ass, 'X'), playResOf(ass, 'Y'), graphShape(graph)];
  const [main, accent, sub] = ['CardMain', 'CardAccent', 'CardSub'].map((each) => movableStyleOf(ass, each));
  if (!shape || !resX || !resY || !main || !accent || !sub || fittingSize(main, resX, name) < main.size)
    return { ass: enlargeTailName(ass, name), graph };

  const card = { resX, resY, sx: shape.width / resX, sy: shape.height / resY, main, mark: shape.mark };
  const size = nameSize(main, resX, resY, name);
  const head = rowLayout(card, name, size) ?? stackedLayout(card, size);

  // The other lines follow below. A line without text takes no space.
  let height = head.height;
  let gap = GAP_NAME_NEXT * head.name.size * INK_HEIGHT;
  const lines = Object.entries({ CardAccent: accent, CardSub: sub }).map(([styleName, style]) => {
    const count = wrapLines(dialogueText(ass, styleName), style.size, roomOf(style, resX));
    if (count === 0) return { style, below: head.height };
    const below = height + gap;
    height = below + (count - 1 + INK_HEIGHT) * style.size;
    gap = GAP_ACCENT_SUB * style.size;
    return { style, below };
  });
  const top = Math.max(0, (resY - height) / 2);

  let laid = withStyle(ass, main, { ...head.name, marginV: marginFor(top + head.nameTop, head.name.size) });
  for (const { style, below } of lines)
    laid = withStyle(laid, style, { marginV: marginFor(top + below, style.size) });
  if (!card.mark) return { ass: laid, graph };
  const mark = markFilterOf(head.mark.size, head.mark.x, Math.round((top + head.mark.top) * card.sy));
  return {
    ass: laid,
    graph: { ...graph, filterComplex: graph.filterComplex.slice(0, card.mark.offset) + mark },
  };
}

/** The filter graph refers to the document by its path, so the file itself is changed. */
export const tailCard =
  (cardGraph: ChurchDeps['cardGraph'], name: string): ChurchDeps['cardGraph'] =>
  async (card) => {
    const built = await cardGraph(card);
    const path = join(card.tempDir, TAIL_CARD_ASS);
    const text = await readFile(path, 'utf8').catch(() => null);
    if (!built || text === null) return built;
    const { ass, graph } = layoutTailCard(text, built, name);
    if (ass !== text) await writeFile(path, ass);
    return graph;
  };
