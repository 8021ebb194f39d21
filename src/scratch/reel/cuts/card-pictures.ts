/**
 * Shows pictures of other scenes in scenes without one. A price looks better on a picture than on a plain colour, and a
 * scene without words of its own would be empty. Cards that repeat their lines stand between scenes with the same picture.
 */
import type { SceneRole } from '#shared/scratch/plan.ts';
import { type ReelScene, showsPicture } from '../reel-scene.ts';
import { createPictureUses } from './repeats.ts';

const ROLE_RANKS: Partial<Record<SceneRole, number>> = { use: 0, benefit: 0, proof: 1, hook: 1 };

const needsPicture = (scene: ReelScene | undefined) =>
  scene?.kind === 'card' && (scene.priced === true || scene.titled === true);

function onPicture(card: ReelScene, { kind, path, photoKind }: ReelScene): ReelScene {
  const {
    color: _color,
    word: _word,
    fontPath: _font,
    menuFrom: _menu,
    titled: _titled,
    echoes: _echoes,
    ...own
  } = card;
  return { ...own, kind, path, photoKind };
}

/** A price gets the picture of its menu item, else the nearest one. In the last scene it only gets that of its item. */
export function cardsOnPictures(scenes: readonly ReelScene[]): ReelScene[] {
  const list = [...scenes];
  const uses = createPictureUses();
  for (const scene of list) if (scene.kind !== 'card') uses.count(scene);

  function nearest(index: number, { echoes }: ReelScene): ReelScene | undefined {
    const beside = echoes ? [list[index - 1]?.path, list[index + 1]?.path] : [];
    const outwards = list
      .flatMap((_, step) => [list[index - step - 1], list[index + step + 1]])
      .filter(showsPicture)
      .filter(({ path }) => !beside.includes(path));
    return outwards.find(uses.allows) ?? outwards[0];
  }

  for (const [index, card] of scenes.entries()) {
    if (!needsPicture(card) && !card.echoes) continue;
    const menu = list[card.menuFrom ?? -1];
    const mayBorrow = index < list.length - 1 || card.titled;
    const target = showsPicture(menu) ? menu : mayBorrow && nearest(index, card);
    if (!target) continue;
    list[index] = { ...onPicture(card, target), origin: target.origin ?? card.origin, again: true };
    uses.count(target);
  }
  return list;
}

/** Rates a picture for the end of the reel. Lower is better, and null means that it would look dull. */
function endRankOf(scene: ReelScene): number | null {
  if (!showsPicture(scene) || (scene.photoKind && scene.photoKind !== 'lifestyle')) return null;
  const kindRank = ['image', 'photo', 'stock'].indexOf(scene.kind);
  return kindRank * 3 + ((scene.role && ROLE_RANKS[scene.role]) ?? 2);
}

/**
 * Shows the last scene on the best earlier picture, but not on that of the scene before it. Returns null when it stays
 * unchanged.
 */
export function endPictureScene(scenes: readonly ReelScene[]): ReelScene | null {
  const last = scenes.at(-1);
  if (!last || !needsPicture(last)) return null;
  const [best] = scenes
    .slice(0, -2)
    .filter((scene) => endRankOf(scene) !== null)
    .reverse()
    .sort((one, other) => endRankOf(one)! - endRankOf(other)!);
  return best ? { ...onPicture(last, best), motion: best.motion } : null;
}
