// Places viewer comments in a clip: when each card appears, where it stands, and the commands that add it.
import type { Box } from '#geometry/crop-framing.ts';
import { motionDefaultPlace } from '#motion/default-place.ts';
import { motionSize } from '#motion/motion-size.ts';
import { clamp } from '#shared/numbers.ts';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  type Clip,
  clipSpeed,
  MAX_LAYERS,
  type MotionLayer,
  roundSeconds,
} from '#shared/project/project-types.ts';
import type { Point } from '#shared/render/caption-types.ts';
import type { Size } from '#shared/render/render-types.ts';
import { clipCaptionRows } from '../script/clip-caption-rows.ts';
import { tidy } from '../script/speech.ts';
import { commentCardsOf, hiddenParts } from './comment-cards.ts';
import { commentKeywords } from './comment-keywords.ts';
import { type CommentItem, isGeneratedComment, mixedCommentLines } from './comment-lines.ts';
import { NICKNAMES } from './ko-comments.ts';
import { coveredArea, leastCoveredTop } from './least-covered.ts';

export const MAX_COMMENTS = 10;
const SECONDS = { usual: 3, least: 1.6, gap: 0.3, shortest: 0.5 };
/** Shares of the frame that a platform's own buttons and texts may cover. */
const MARGINS = { top: 0.1, bottom: 0.2 };
const UPRIGHT: Size = { width: 1080, height: 1920 };

interface CommentTime {
  from: number;
  to: number;
  /** True when the card appears after a caption with its keyword was said. */
  timed: boolean;
}

/**
 * Lets the card whose turn is nearest begin at a given time, and moves the others out of its way. All still fit into
 * `length`.
 */
function beginOneAt(
  at: number,
  inTurn: readonly { start: number; timed: boolean }[],
  { length, seconds, step }: { length: number; seconds: number; step: number },
): void {
  const last = length - seconds;
  const wanted = clamp(at, 0, Math.max(0, last));
  const ways = inTurn.map(({ start }) => Math.abs(start - wanted));
  const fewestBefore = inTurn.length - 1 - Math.floor((last - wanted) / step);
  const turn = Math.min(Math.floor(wanted / step), Math.max(ways.indexOf(Math.min(...ways)), fewestBefore));
  const start = Math.min(wanted, last - (inTurn.length - 1 - turn) * step);
  for (const [index, card] of inTurn.entries()) {
    const limit = start + (index - turn) * step;
    if (index === turn) Object.assign(card, { start, timed: false });
    else card.start = index < turn ? Math.min(card.start, limit) : Math.max(card.start, limit);
  }
}

/** With `at`, one of the cards begins there. */
export function commentTimes(clip: Clip, items: readonly CommentItem[], at?: number): (CommentTime | null)[] {
  const length = joinedLength(clip);
  if (length <= 0) return items.map(() => null);
  let count = items.length;
  const share = () => Math.min(SECONDS.usual, length / count - SECONDS.gap);
  while (count > 1 && share() < SECONDS.least) count -= 1;
  const seconds = Math.max(share(), SECONDS.shortest);

  const keywords = commentKeywords(clip).map((word) => word.toLowerCase());
  const within = (text: string, words: string[]) => words.filter((word) => text.toLowerCase().includes(word));
  const free = clipCaptionRows(clip);
  const cards = items.slice(0, count).map(({ text }, index) => {
    const own = within(text, keywords);
    const hits = free.map((row) => within(row.text, own).length);
    const most = hits.reduce((best, hit) => Math.max(best, hit), 0);
    const [row] = most > 0 ? free.splice(hits.indexOf(most), 1) : [];
    const start = row ? row.outEnd * clipSpeed(clip) : ((index + 0.5) * length) / count - seconds / 2;
    return { start, timed: row !== undefined };
  });

  const inTurn = cards.toSorted((one, other) => one.start - other.start);
  const step = seconds + SECONDS.gap;
  if (at !== undefined) beginOneAt(at, inTurn, { length, seconds, step });
  let earliest = 0;
  for (const card of inTurn) {
    card.start = Math.max(earliest, Math.min(card.start, length - seconds));
    earliest = card.start + step;
  }
  let latest = length - seconds;
  for (const card of inTurn.toReversed()) {
    card.start = Math.max(0, Math.min(card.start, latest));
    latest = card.start - step;
  }
  return items.map((_, index) => {
    if (index >= count) return null;
    const { start, timed } = cards[index]!;
    return { from: roundSeconds(start), to: roundSeconds(Math.min(length, start + seconds)), timed };
  });
}

/** Returns one place for a set of cards, as close to the usual place as title and captions allow. */
export function commentPlace(
  cardLines: readonly string[][],
  avoid: readonly Box[],
  canvas: Size,
  look?: MotionLayer['look'],
): Point {
  const usual = motionDefaultPlace('comment');
  if (avoid.length === 0) return usual;
  const sizes = cardLines.map((lines) => motionSize({ template: 'comment', lines, look }, canvas));
  const width = Math.max(0, ...sizes.map((size) => size.width));
  const height = Math.max(0, ...sizes.map((size) => size.height));
  const lowest = 1 - MARGINS.bottom - height;
  const [top, bottom] = lowest >= MARGINS.top ? [MARGINS.top, lowest] : [0, Math.max(0, 1 - height)];
  const card = { ...usual, w: width, h: height };
  if (usual.y >= top && usual.y <= bottom && coveredArea(card, avoid) === 0) return usual;
  return { x: usual.x, y: leastCoveredTop(card, avoid, top, bottom) };
}

interface Surroundings {
  newId: () => string;
  avoid?: readonly Box[];
  canvas?: Size;
}

interface CardOptions extends Surroundings, Pick<MotionLayer, 'theme' | 'look'> {
  /** The time at which one of the cards begins. */
  from?: number;
}

export const commentCardLines = ({ nick, text, likes }: CommentItem) => [nick, text, likes].filter(Boolean);

function commentCards(clip: Clip, wanted: readonly CommentItem[], options: CardOptions) {
  const { theme, newId, avoid = [], canvas = UPRIGHT, look, from: start } = options;
  const items = wanted.slice(0, MAX_COMMENTS);
  const { x, y } = commentPlace(items.map(commentCardLines), avoid, canvas, look);
  return commentTimes(clip, items, start)
    .flatMap((time, index) => {
      if (!time) return [];
      const { from, to, timed } = time;
      const lines = commentCardLines(items[index]!);
      const layer: MotionLayer = {
        id: newId(),
        kind: 'motion',
        template: 'comment',
        theme,
        from,
        to,
        x,
        y,
        lines,
        masked: true,
      };
      const hide = hiddenParts(lines);
      if (hide.length > 0) layer.hide = hide;
      if (look) layer.look = look;
      return { layer, timed };
    })
    .slice(0, Math.max(0, MAX_LAYERS - (clip.design.layers?.length ?? 0)));
}

const adding = (clip: Clip, cards: { layer: MotionLayer }[]) =>
  cards.map(({ layer }) => ({ type: 'add-layer', clipId: clip.id, layer }) as const);

export function commentLayerCommands(clip: Clip, items: readonly CommentItem[], options: CardOptions) {
  const cards = commentCards(clip, items, options);
  return {
    commands: adding(clip, cards),
    timed: cards.filter(({ timed }) => timed).length,
    dropped: Math.min(items.length, MAX_COMMENTS) - cards.length,
  };
}

const DRAGGED = 0.001;
const isAt = (card: Point, place: Point) =>
  Math.max(Math.abs(card.x - place.x), Math.abs(card.y - place.y)) <= DRAGGED;

/**
 * Returns the cards with a generated comment that the user has neither changed nor moved. The cards of one set share a
 * place and never meet.
 */
export function untouchedCards(clip: Clip, { avoid = [], canvas = UPRIGHT }: Omit<Surroundings, 'newId'>) {
  const cards = commentCardsOf(clip);
  return cards.filter((card) => {
    const { lines, look, from, to } = card;
    const [nick = '', text = '', ...typed] = lines;
    if (typed.length > 0 || !NICKNAMES.includes(nick) || !isGeneratedComment(clip, text)) return false;
    const others = cards.filter((other) => other !== card);
    if (others.some((other) => other.from < to && from < other.to)) return false;
    return (
      others.some((other) => isAt(card, other)) || isAt(card, commentPlace([lines], avoid, canvas, look))
    );
  });
}

/**
 * Gives the untouched cards new comments, and the look and place of this card. `kept` is the number of other cards that
 * stay as they are.
 */
export function regenerateComments(
  clip: Clip,
  layerId: string,
  surroundings: Omit<Surroundings, 'newId'>,
): { commands: EditCommand[]; count: number; kept: number } {
  const cards = commentCardsOf(clip);
  const card = cards.find(({ id }) => id === layerId);
  if (!card) return { commands: [], count: 0, kept: 0 };
  const { theme = null, look = null, masked = null, x, y } = card;
  const used = new Set(cards.map(({ lines }) => tidy(lines[1] ?? '')));
  const fresh = mixedCommentLines(clip, 2 * cards.length).filter(({ text }) => !used.has(text));
  const commands = untouchedCards(clip, surroundings)
    .filter((other) => other !== card)
    .slice(0, fresh.length)
    .map(({ id, lines: [nick = ''] }, index): EditCommand => {
      const lines = [nick, fresh[index]!.text];
      const patch = { lines, hide: hiddenParts(lines), theme, look, masked, x, y };
      return { type: 'update-layer', clipId: clip.id, layerId: id, patch };
    });
  return { commands, count: commands.length, kept: cards.length - 1 - commands.length };
}
