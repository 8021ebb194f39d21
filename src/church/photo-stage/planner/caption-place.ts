/**
 * Decides where the caption goes on a photo that fills the board: at the bottom, at the top or beside a person, but
 * never on a face.
 */
import type { Box } from '#geometry/crop-framing.ts';
import { boardOf, FULL_BOARD, pxRect } from '../kit/board.ts';
import { CAPTION_INSET, CAPTION_SHARE, CAPTION_TOP } from '../kit/media-scene.ts';
import { safeBottom } from '../kit/scrims.ts';
import { leadingOf, sizeOf } from '../kit/text-block.ts';
import type { StageAspect, StageMedia, StageScene, ThemeTokens } from '../plan/stage-plan.ts';
import type { Look } from './arrange.ts';
import { cellRatio } from './cells.ts';
import { widthOf } from './line-breaks.ts';
import { breakLongWords, captionLines } from './text-fit.ts';
import { facesInCell, headAround } from './views.ts';

/** Most lines of a narrow caption beside a face. */
const LINES_BESIDE = 4;
/** Pixels between such a caption and the person's hair. */
const GAP = 24;
/** Penalty for covering hair, where covering a face counts as 1. */
const HAIR_COST = 0.2;

function sharedArea(one: Box, other: Box): number {
  const across = Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x);
  const down = Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y);
  return Math.max(0, across) * Math.max(0, down);
}

/** Returns the caption with its line breaks and its place. With `isLowTaken`, something else is at the bottom. */
export function placeCaption(
  { theme, aspect }: { theme: ThemeTokens; aspect: StageAspect },
  look: Look,
  cell: StageMedia,
  { caption, isLowTaken }: { caption: string; isLowTaken: boolean },
): { text: string } & Pick<StageScene, 'capTop'> {
  const board = boardOf(aspect);
  const inset = CAPTION_INSET[aspect];
  const size = sizeOf(theme, 'mid');
  const faces = facesInCell(look, cellRatio(FULL_BOARD, board), cell).map((face) =>
    pxRect(face, board.width, board.height),
  );
  const heads = faces.map(headAround);

  const column = { size, width: CAPTION_SHARE.onPhoto * board.width };
  const beside = { size, width: Math.min(column.width, ...heads.map(({ x }) => x - GAP - inset)) };
  const texts = [captionLines(caption, column)];
  if (beside.width > 0 && breakLongWords(caption, beside) === caption) {
    const narrow = captionLines(caption, beside);
    if (narrow.split('\n').length <= LINES_BESIDE) texts.push(narrow);
  }

  const costOf = (box: Box) =>
    faces.reduce((sum, face) => sum + sharedArea(box, face), 0) +
    HAIR_COST * heads.reduce((sum, head) => sum + sharedArea(box, head), 0);
  const places = texts.flatMap((text) => {
    const lines = text.split('\n');
    const [w, h] = [
      Math.max(...lines.map((line) => widthOf(line, column))),
      lines.length * size * leadingOf('mid'),
    ];
    const low = safeBottom({ aspect, height: board.height }, board.height - inset) - h;
    const high = { text, capTop: true as const, cost: costOf({ x: inset, y: CAPTION_TOP[aspect], w, h }) };
    return isLowTaken ? [high] : [{ text, cost: costOf({ x: inset, y: low, w, h }) }, high];
  });
  const { cost: _, ...best } = places.reduce((best, place) => (place.cost < best.cost ? place : best));
  return best;
}
