/** Chooses the photos and clips of a film and their order. */
import type { PhotoCell, PhotoContent } from '../plan/photo-content.ts';
import { hammingOf, type PageLook, ZERO_HASH } from '../plan/photo-look.ts';

/** The facts about a photo or clip that the planner uses. */
export type Look = Omit<PageLook, 'path' | 'thumbUrl'>;

export interface Shot {
  cell: PhotoCell;
  look: Look;
}

interface Arrangement {
  shown: Shot[];
  /** `like` is the id of a sharper, similar photo that is shown instead. It is null for photos beyond `MAX_SHOTS`. */
  aside: (Shot & { like: string | null })[];
}

/** With this many photos, and their cards and name plates, a plan stays within its limit of scenes. */
export const MAX_SHOTS = 300;
const TWIN_BITS = 6;
/** Photos taken within this many milliseconds belong together. */
export const BURST_MS = 10_000;
/** Photos that were cut out by hand differ less in width. */
const SMALL_COPY = 0.9;

function byTimeTaken({ look: one }: Shot, { look: other }: Shot): number {
  if (!one.takenAt || !other.takenAt) return Number(!one.takenAt) - Number(!other.takenAt);
  return one.takenAt < other.takenAt ? -1 : Number(one.takenAt > other.takenAt);
}

/**
 * Whether two photos that look alike can show the same moment. People in front of one wall and cards of one design look
 * alike, too. Without times, only a copy counts, which is the same or clearly smaller.
 */
function isSameMoment({ look: large }: Shot, { look: small }: Shot): boolean {
  if (large.takenAt && small.takenAt)
    return Math.abs(Date.parse(large.takenAt) - Date.parse(small.takenAt)) <= BURST_MS;
  const isSame = large.print !== undefined && large.print === small.print;
  return isSame || small.width < SMALL_COPY * large.width;
}

const pixelsOf = ({ look }: Shot) => look.width * look.height;

/**
 * Maps photos to a sharper, nearly identical one. A small copy looks as sharp as its original when both are measured, so
 * the size counts first. Photos that the user restored or captioned are left out.
 */
function twinsOf(shots: Shot[]): Map<Shot, Shot> {
  const photos = shots.filter(({ look }) => look.kind === 'photo' && look.hash !== ZERO_HASH);
  const sharpest: Shot[] = [];
  const twins = new Map<Shot, Shot>();
  const bySharpness = photos.toSorted(
    (one, other) => pixelsOf(other) - pixelsOf(one) || other.look.sharp - one.look.sharp,
  );
  for (const shot of bySharpness) {
    const twin = sharpest.find(
      (other) => hammingOf(other.look.hash, shot.look.hash) <= TWIN_BITS && isSameMoment(other, shot),
    );
    if (!twin) sharpest.push(shot);
    else if (!shot.cell.kept && !shot.cell.caption?.trim()) twins.set(shot, twin);
  }
  return twins;
}

/** Leaves out cells whose file wasn't examined. Until the user changes the order, photos without a time come last. */
export function arrangeMedia(
  looks: readonly Look[],
  content: Pick<PhotoContent, 'media' | 'reordered'>,
): Arrangement {
  const byFile = new Map(looks.map((look) => [look.file, look]));
  const shots = content.media.flatMap((cell) =>
    byFile.has(cell.id) ? [{ cell, look: byFile.get(cell.id)! }] : [],
  );
  if (!content.reordered) shots.sort(byTimeTaken);
  const twins = twinsOf(shots);
  const distinct = shots.filter((shot) => !twins.has(shot));
  const aside = [...shots.filter((shot) => twins.has(shot)), ...distinct.slice(MAX_SHOTS)];
  return {
    shown: distinct.slice(0, MAX_SHOTS),
    aside: aside.map((shot) => ({ ...shot, like: twins.get(shot)?.cell.id ?? null })),
  };
}
