/** Prevents a picture from being shown in too many scenes. */
import { isPictureKind, type PictureFacts, type ReelScene, showsPicture } from '../reel-scene.ts';

const REPEAT_MAX = 2;

type Shown = Partial<Pick<PictureFacts, 'origin' | 'path'>>;

const keyOf = (shown: Shown | undefined) => shown?.origin || shown?.path || '';
export const isScreen = ({ photoKind }: Pick<PictureFacts, 'photoKind'>): boolean => photoKind === 'screen';

type PictureUses = ReturnType<typeof createPictureUses>;

/** Counts the scenes in which each picture is shown. */
export function createPictureUses() {
  const counts = new Map<string, number>();
  const of = (shown: Shown) => counts.get(keyOf(shown)) ?? 0;
  return {
    of,
    allows: (shown: Shown) => of(shown) < REPEAT_MAX,
    count(shown: Shown): void {
      if (keyOf(shown)) counts.set(keyOf(shown), of(shown) + 1);
    },
  };
}

function swapPicture<Scene extends ReelScene>(scene: Scene, from: Partial<ReelScene>, again?: true): Scene {
  const {
    kind = 'photo',
    path,
    origin,
    photoKind,
    src,
    fill,
    textBoxes,
    faces,
    crop,
    raised,
    rows,
    blends,
  } = from;
  const shown = { kind, path, origin, photoKind, src, fill, textBoxes, faces, crop, raised, rows, blends };
  return { ...scene, ...shown, pairPath: undefined, again };
}

/** Replaces the third showing of a picture by a spare photo, or else by the picture of an earlier scene. */
export function limitRepeats<Scene extends ReelScene>(
  scenes: readonly Scene[],
  spares: readonly PictureFacts[],
): { list: Scene[]; uses: PictureUses } {
  const list = [...scenes];
  const uses = createPictureUses();

  function replaced(scene: Scene, index: number): Scene {
    const isAlike = (other: Partial<PictureFacts>) => isScreen(other) === isScreen(scene);
    const spare = spares.findLast((each) => isAlike(each) && uses.of(each) === 0);
    if (spare) return swapPicture(scene, spare);
    const beside = [keyOf(list[index - 1]), keyOf(list[index + 1])];
    const earlier = list
      .slice(0, index - 1)
      .findLast(
        (each) => showsPicture(each) && isAlike(each) && uses.allows(each) && !beside.includes(keyOf(each)),
      );
    return earlier ? swapPicture(scene, earlier, true) : scene;
  }

  for (const [index, scene] of scenes.entries()) {
    // A price stays on the picture of its product.
    if (isPictureKind(scene.kind) && !scene.priced && !uses.allows(scene))
      list[index] = replaced(scene, index);
    uses.count(list[index]!);
  }
  return { list, uses };
}
