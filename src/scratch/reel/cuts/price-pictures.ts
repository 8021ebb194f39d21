/** A price looks better on a picture than on a plain colour, so text cards with a price borrow one. */
import type { SceneRole } from '#shared/scratch/plan.ts';
import { type ReelScene, showsPicture } from '../reel-scene.ts';
import { createPictureUses } from './repeats.ts';

const ROLE_RANKS: Partial<Record<SceneRole, number>> = { use: 0, benefit: 0, proof: 1, hook: 1 };

const isPricedCard = (scene: ReelScene | undefined) => scene?.kind === 'card' && scene.priced === true;

function onPicture(card: ReelScene, { kind, path, photoKind, fill }: ReelScene): ReelScene {
  const { color: _color, word: _word, fontPath: _font, menuFrom: _menu, ...own } = card;
  return { ...own, kind, path, photoKind, fill };
}

/** Onto the picture of its menu, else the nearest. The last scene moves only onto its menu. */
export function pricePictureScenes(scenes: readonly ReelScene[]): ReelScene[] {
  const list = [...scenes];
  const uses = createPictureUses();
  for (const scene of list) if (scene.kind !== 'card') uses.count(scene);

  function nearest(index: number): ReelScene | undefined {
    const outwards = list
      .flatMap((_, step) => [list[index - step - 1], list[index + step + 1]])
      .filter(showsPicture);
    return outwards.find(uses.allows) ?? outwards[0];
  }

  for (const [index, card] of scenes.entries()) {
    if (!isPricedCard(card)) continue;
    const menu = list[card.menuFrom ?? -1];
    const target = showsPicture(menu) ? menu : index < list.length - 1 && nearest(index);
    if (!target) continue;
    list[index] = { ...onPicture(card, target), origin: target.origin ?? card.origin, again: true };
    uses.count(target);
  }
  return list;
}

/** Lower is better; null for what would make a dull end. */
function endRankOf(scene: ReelScene): number | null {
  if (!showsPicture(scene) || (scene.photoKind && scene.photoKind !== 'lifestyle')) return null;
  const kindRank = ['image', 'photo', 'stock'].indexOf(scene.kind);
  return kindRank * 3 + ((scene.role && ROLE_RANKS[scene.role]) ?? 2);
}

/** The last scene on the best earlier picture, never its neighbour's; null when it stays. */
export function endPictureScene(scenes: readonly ReelScene[]): ReelScene | null {
  const last = scenes.at(-1);
  if (!last || !isPricedCard(last)) return null;
  const [best] = scenes
    .slice(0, -2)
    .filter((scene) => endRankOf(scene) !== null)
    .reverse()
    .sort((one, other) => endRankOf(one)! - endRankOf(other)!);
  return best ? { ...onPicture(last, best), motion: best.motion } : null;
}
