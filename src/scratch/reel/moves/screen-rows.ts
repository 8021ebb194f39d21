/** Finds the rows of an app's screen, so that its close views cut none of them in half. */
import type { Box } from '#geometry/crop-framing.ts';
import type { Bitmap } from '#media/pictures/upright.ts';
import { round3 } from '../reel-plan.ts';

/** Greatest distance between the middle of a screen and the edge of its halves, as a share of its height. */
const OFF_MIDDLE_MAX = 0.15;
/** Largest difference in each colour channel between the pixels of an empty line. */
const PLAIN = 10;
/** Empty lines on both sides of the edge. It needs at least `min`, and more than `max` make it no better. */
const ROOM = { min: 2, max: 12 } as const;
/** An edge whose free space reaches this share of the largest one counts as equally good. */
const ALIKE = 0.75;

/** The frame of a menu stands within this share of the width, and has the same colour in all but this share of the lines. */
const FRAME = { side: 0.15, others: 0.08 } as const;

const isAlike = ({ bitmap }: Bitmap, one: number, other: number) =>
  [0, 1, 2].every((channel) => Math.abs(bitmap[4 * one + channel]! - bitmap[4 * other + channel]!) <= PLAIN);

/** Returns how many columns at both sides belong to a frame. It would make every line of a menu look filled. */
function frameWidth(screen: Bitmap): number {
  const { width, height } = screen;
  const middle = width * Math.floor(height / 2);
  const lines = Array.from({ length: height }, (_, line) => line * width);
  const isStanding = (column: number) =>
    lines.filter((start) => !isAlike(screen, start + column, middle + column)).length <=
    FRAME.others * height;
  const columns = Array.from({ length: Math.floor(FRAME.side * width) }, (_, at) => at + 1);
  const inner = columns.findLast(
    (column) =>
      !isAlike(screen, middle + column, middle + column - 1) && isStanding(column) && isStanding(column - 1),
  );
  return inner ?? 0;
}

/** Returns the colour of a line that has only one between the frame's sides, or else null. */
function plainColour(screen: Bitmap, line: number, side: number): string | null {
  const { bitmap, width } = screen;
  const first = line * width + side;
  for (let at = first; at < (line + 1) * width - side; at += 1) if (!isAlike(screen, at, first)) return null;
  return [0, 1, 2].map((channel) => Math.round(bitmap[4 * first + channel]! / PLAIN)).join();
}

/** Returns the lines that contain more than the screen's background. */
function busyLines(screen: Bitmap): number[] {
  const side = frameWidth(screen);
  const colours = Array.from({ length: screen.height }, (_, line) => plainColour(screen, line, side));
  const counts = new Map<string, number>();
  for (const colour of colours) if (colour) counts.set(colour, (counts.get(colour) ?? 0) + 1);
  const [ground] = [...counts].sort(([, one], [, other]) => other - one)[0] ?? [];
  return colours.flatMap((colour, line) => (colour && colour === ground ? [] : line));
}

/**
 * Divides a screen into its upper and its lower rows, near the middle and through no row. Returns undefined when the rows
 * can't be separated there.
 */
export function rowHalves(screen: Bitmap): [Box, Box] | undefined {
  const { height } = screen;
  const busy = busyLines(screen);
  const edges = Array.from({ length: height + 1 }, (_, edge) => ({
    edge,
    room: Math.min(ROOM.max, ...busy.map((line) => Math.abs(line + 0.5 - edge))),
    offMiddle: Math.abs(edge / height - 0.5),
  })).filter(({ room, offMiddle }) => room >= ROOM.min && offMiddle <= OFF_MIDDLE_MAX);
  const best = edges.reduce((most, { room }) => Math.max(most, room), 0);
  const [chosen] = edges
    .filter(({ room }) => room >= ALIKE * best)
    .sort((one, other) => one.offMiddle - other.offMiddle);
  if (!chosen) return undefined;
  const share = round3(chosen.edge / height);
  return [
    { x: 0, y: 0, w: 1, h: share },
    { x: 0, y: share, w: 1, h: round3(1 - share) },
  ];
}
