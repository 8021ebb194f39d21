/** Finds the rows of an app's screen, so that a close view cuts none of them in half. */
import type { Box } from '#geometry/crop-framing.ts';
import type { Bitmap } from '#media/pictures/upright.ts';
import { round3, sumOf } from '../reel-plan.ts';

/** Shares of the screen's height that a close view may show. */
const HEIGHT = { min: 1 / 1.6, max: 1 / 1.25 } as const;
/** Largest difference in each colour channel between the pixels of an empty line. */
const PLAIN = 10;
/**
 * Empty lines above and below the shown rows. A close view needs at least `min`, and more than `max` make it no better.
 */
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

/** Returns whole rows around the middle of the screen's content, or undefined when the rows can't be separated. */
export function closeRows(screen: Bitmap): Box | undefined {
  const { height } = screen;
  const busy = busyLines(screen);
  const middle = sumOf(busy) / busy.length;
  const roomAt = (edge: number) =>
    edge === 0 || edge === height
      ? ROOM.max
      : Math.min(ROOM.max, ...busy.map((line) => Math.abs(line + 0.5 - edge)));
  const edges = Array.from({ length: height + 1 }, (_, edge) => ({ edge, room: roomAt(edge) })).filter(
    ({ room }) => room >= ROOM.min,
  );
  const parts = edges.flatMap((top) =>
    edges.flatMap((bottom) => {
      const share = (bottom.edge - top.edge) / height;
      if (share < HEIGHT.min || share > HEIGHT.max) return [];
      return { top: top.edge, share, free: Math.min(top.room, bottom.room) };
    }),
  );
  const best = parts.reduce((most, { free }) => Math.max(most, free), 0);
  const offMiddle = ({ top, share }: (typeof parts)[number]) => Math.abs(top + (share * height) / 2 - middle);
  const [chosen] = parts
    .filter(({ free }) => free >= ALIKE * best)
    .sort((one, other) => offMiddle(one) - offMiddle(other));
  return chosen && { x: 0, y: round3(chosen.top / height), w: 1, h: round3(chosen.share) };
}
