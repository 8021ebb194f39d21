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

/** Returns the colour of a line that has only one, or else null. */
function plainColour({ bitmap, width }: Bitmap, line: number): string | null {
  const [from, to] = [4 * line * width, 4 * (line + 1) * width];
  for (let at = from; at < to; at += 1)
    if (Math.abs(bitmap[at]! - bitmap[from + (at % 4)]!) > PLAIN) return null;
  return [0, 1, 2].map((channel) => Math.round(bitmap[from + channel]! / PLAIN)).join();
}

/** Returns the lines that contain more than the screen's background. */
function busyLines(screen: Bitmap): number[] {
  const colours = Array.from({ length: screen.height }, (_, line) => plainColour(screen, line));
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
