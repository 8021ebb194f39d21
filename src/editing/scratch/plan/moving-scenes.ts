// Chooses scenes that gain most from a generated video, or from a drawn picture of the place instead of its photo.
import type { SceneRole } from '#shared/scratch/plan.ts';
import { saysPrice } from '#shared/scratch/prices.ts';
import { templateOf } from '../ko-templates.ts';
import type { Choices, PagePlan, PhotoFacts, SceneSource, ScratchScene } from './planned.ts';

/** Each list begins with the role of the scene that gains most. */
const MOVING_ROLES: readonly (SceneRole | undefined)[] = ['hook', 'use', 'benefit', undefined];
const PRODUCT_SCENE_ROLES: readonly (SceneRole | undefined)[] = ['use', 'benefit', 'hook', 'proof'];
const PLACING_ROLES: readonly (SceneRole | undefined)[] = ['hook', 'use', 'problem', 'cta'];

/** A card has to be read, so the picture below it stays still. */
const keepsStill = ({ card, text }: ScratchScene) => card !== undefined || saysPrice(text);

/** Whether the script describes a movement for this scene. */
export const suitsMotion = (scene: ScratchScene) => !keepsStill(scene) && Boolean(scene.video ?? scene.shots);

export const hasProductPhotos = ({ template }: PagePlan, facts: PhotoFacts) =>
  templateOf(template)?.subject === 'product' &&
  facts.some((photo) => photo?.product && photo.kind !== 'screen');

/** With fewer photos of the product in use than this, the wider scenes around it are drawn. */
const ENOUGH_LIFESTYLE = 3;

export const needsWideScenes = (plan: PagePlan, facts: PhotoFacts) =>
  hasProductPhotos(plan, facts) &&
  facts.filter((photo) => photo?.kind === 'lifestyle' && !photo.product).length < ENOUGH_LIFESTYLE;

export const photoIndexOf = (source?: SceneSource | null) =>
  source?.kind === 'photo' ? source.index : undefined;

/** Returns the most suitable scenes first. `ref` is the picture from which the video starts. */
export function movingScenes(
  plan: PagePlan,
  { picks, source }: Choices,
  facts: PhotoFacts,
  productScenes: boolean,
  wide: boolean,
): { index: number; ref: SceneSource }[] {
  const candidates = plan.scenes.flatMap((scene, index) => {
    const moves = suitsMotion(scene);
    const forProduct = productScenes && !moves && !keepsStill(scene);
    const place = (moves ? MOVING_ROLES : PRODUCT_SCENE_ROLES).indexOf(scene.role);
    if (picks[index] === 'own-video' || place < 0 || !(moves || forProduct)) return [];

    const [held, was] = [source[index], photoIndexOf(source[index])];
    const photo = was === undefined ? null : (facts[was] ?? {});
    if (forProduct && photo?.kind === 'lifestyle' && !photo.product) return [];
    const isScenery = photo !== null && !photo.product && (photo.kind ?? 'lifestyle') === 'lifestyle';
    const isDrawnWide = wide && productScenes && (scene.role === 'hook' || scene.role === 'use');
    const keeps = (isScenery && !forProduct && !isDrawnWide) || held?.kind === 'product-scene';
    if (!keeps && !productScenes) return [];
    const ref: SceneSource = keeps ? held! : { kind: 'product-scene', photo: 0, was };
    return { index, ref, rank: moves ? place : MOVING_ROLES.length + place };
  });
  return candidates.sort((one, other) => one.rank - other.rank).map(({ index, ref }) => ({ index, ref }));
}

/** Turns at most `cap` photo scenes into drawn pictures of the same place with something happening in it. */
export function placePhotoScenes(
  plan: PagePlan,
  choices: Choices,
  facts: PhotoFacts,
  cap: number,
  wide: boolean,
): Choices {
  const qualified = plan.scenes.flatMap((scene, index) => {
    const photo = photoIndexOf(choices.source[index]);
    if (choices.picks[index] !== 'photo' || photo === undefined || keepsStill(scene)) return [];
    const { space = false, kind } = facts[photo] ?? {};
    return space || (wide && kind === 'lifestyle') ? { index, photo, space, role: scene.role } : [];
  });
  const feature = wide ? qualified.find(({ role }) => role === 'benefit') : undefined;
  const rankOf = (each: (typeof qualified)[number]) =>
    each === feature
      ? -1
      : (each.role === 'hook' ? 0 : 100) + (each.space ? 0 : 10) + PLACING_ROLES.indexOf(each.role);
  const placed = qualified
    .filter((each) => each === feature || PLACING_ROLES.includes(each.role))
    .sort((one, other) => rankOf(one) - rankOf(other))
    .slice(0, Math.max(0, Math.floor(cap)));

  const [picks, source] = [[...choices.picks], [...choices.source]];
  for (const each of placed) {
    const { index, photo, role } = each;
    picks[index] = 'image';
    source[index] =
      role === 'problem' ? null : { kind: 'place', photo, ...(each === feature && { feature: true }) };
  }
  return { picks, source };
}
