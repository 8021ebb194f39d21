// Reads and writes the items of a rank board as lines of text, and finds where the board fits.
import { geometryFor } from '#geometry/render-geometry.ts';
import { decimalText } from '#shared/numbers.ts';
import { rankBoardHeight } from '#shared/project/layers/layer-kinds.ts';
import type { Aspect, RankLayer } from '#shared/project/project-types.ts';

type Items = RankLayer['items'];

/** Matches "사과: 1,200". A colon between digits belongs to a time or a score and doesn't count. */
const WITH_VALUE = /^(.*\S)\s*(?:(?<!\d):|:\s)\s*(-?\d[\d,]*(?:\.\d+)?)$/;

export function parseRankItems(text: string): Items {
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
    .map((line) => {
      const [, label, value] = WITH_VALUE.exec(line) ?? [];
      return label && value ? { label, value: Number(value.replaceAll(',', '')) } : { label: line };
    });
}

export const rankItemsText = (items: Items) =>
  items
    .map(({ label, value }) => (value === undefined ? label : `${label}: ${decimalText(value)}`))
    .join('\n');

/** Returns the share of the frame's height that a board leaves free. Below 0 the board doesn't fit. */
export function rankRoom(count: number, aspect: Aspect): number {
  const { width, height } = geometryFor(aspect).renderSize;
  return 1 - (rankBoardHeight(count) * width) / height;
}

/** Moves a board up until it fits. */
export const fittedRankY = (y: number, count: number, aspect: Aspect) =>
  Math.max(0, Math.min(y, Math.floor(rankRoom(count, aspect) * 1000) / 1000));
