// Chooses what each scene of a new script shows. The user's own material comes first, then free material, then drawn
// pictures.
import { isChurch } from '#shared/edition.ts';
import type { ScenePick, SceneRole } from '#shared/scratch/plan.ts';
import { askedOn } from '#shared/scratch/price-label.ts';
import { pricesIn } from '#shared/scratch/prices.ts';
import type { ScratchPhoto } from '../asking/input.ts';
import type { ScratchPlanRequest } from '../asking/plan-request.ts';
import { templateOf } from '../ko-templates.ts';
import { cleanPlan } from './clean-plan.ts';
import { ownPictures } from './image-reuse.ts';
import {
  hasProductPhotos,
  movingScenes,
  needsWideScenes,
  photoIndexOf,
  placePhotoScenes,
  suitsMotion,
} from './moving-scenes.ts';
import {
  type Choices,
  type ClipRef,
  isJunkTag,
  type MaterialContext,
  MOVING_BY_LENGTH,
  type PagePlan,
  type PhotoFacts,
  PICTURES_MAX,
  type ScratchPlanned,
  type ScratchScene,
} from './planned.ts';
import { addPriceCard } from './price-cards.ts';

/** A photo shown a third time would look like a lack of photos. */
const PHOTO_USES_MAX = 2;
/** At most one place is drawn, since a shop's video should mostly show the real shop. */
const PLACED_MAX = 1;

const AFTER_OWN_VIDEO: readonly ScenePick[] = ['photo', 'stock', 'image'];
const CHAINS: Readonly<Record<string, readonly ScenePick[]>> = {
  video: ['image', 'stock'],
  i2v: ['image', 'stock'],
  image: ['stock'],
  stock: ['image'],
  photo: ['stock', 'image'],
  'own-video': AFTER_OWN_VIDEO,
  'page-video': AFTER_OWN_VIDEO,
};

function isPossible(pick: ScenePick, scene: ScratchScene, context: MaterialContext): boolean {
  // A stock photo neither fits a drawn look nor shows the user's product.
  if (pick === 'stock')
    return context.stockOn && context.look === 'photo' && Boolean(scene.stock) && !scene.showsProduct;
  return pick === 'photo' ? context.photosOn && scene.photo !== undefined : context.imageOn;
}

export function fallbackPick(
  failed: string,
  scene: ScratchScene,
  context: MaterialContext,
  tried?: readonly ScenePick[],
): ScenePick {
  // Without knowing what was tried before, stock photos and drawn pictures would replace each other endlessly.
  const chain = failed === 'stock' && !tried ? [] : (CHAINS[failed] ?? []);
  return chain.find((pick) => !tried?.includes(pick) && isPossible(pick, scene, context)) ?? 'card';
}

function defaultPicks(plan: PagePlan, context: MaterialContext): ScenePick[] {
  const prefersStock = templateOf(plan.template)?.subject === 'world';
  return plan.scenes.map((scene, index) => {
    // The first picture decides whether viewers stay, so it is always made for its line.
    const wanted = prefersStock && index > 0 ? 'stock' : 'image';
    return isPossible(wanted, scene, context) ? wanted : fallbackPick(wanted, scene, context, []);
  });
}

const isSameClip = (one: ClipRef, other: ClipRef) => one.video === other.video && one.clip === other.clip;

/** Lines with these roles are about the product itself. Others may tell of the people who use it. */
const PRODUCT_ROLES: readonly (SceneRole | undefined)[] = ['hook', 'use', 'benefit', 'offer'];

/** Returns the photo that a price may stand on. It shows what is sold, or at least belongs to no line about another thing. */
function pricedPhoto(
  { template, scenes, photoTags = [] }: PagePlan,
  facts: PhotoFacts,
  shown: readonly number[],
  price: number | null,
): number | undefined {
  const subject = templateOf(template)?.subject;
  const sold = subject === 'app' ? 'screen' : 'product';
  const isOther = (photo: number) =>
    scenes.some(
      (scene) => scene.photo === photo && !(subject === 'product' && PRODUCT_ROLES.includes(scene.role)),
    );
  /** The photo of another thing that is sold. */
  const hasOtherPrice = (photo: number) =>
    scenes.some((scene) => {
      const prices = scene.photo === photo ? pricesIn(scene.text) : [];
      return prices.length > 0 && !prices.some(({ value }) => value === price);
    });
  const bestOf = (photos: readonly number[]) =>
    photos.find((photo) => photoTags[photo] === 'item') ??
    photos.find((photo) => facts[photo]?.product || facts[photo]?.kind === sold) ??
    photos.find((photo) => !isOther(photo));
  return bestOf(shown.filter((photo) => !hasOtherPrice(photo))) ?? bestOf(shown);
}

/**
 * Assigns the user's material. Photos and clips that the script names go to their scenes. The rest goes to scenes that
 * would otherwise be drawn.
 */
function placeMaterials(
  plan: PagePlan,
  clips: readonly ClipRef[],
  facts: PhotoFacts,
  context: MaterialContext,
): Choices {
  const picks = defaultPicks(plan, context);
  const source: Choices['source'] = picks.map(() => null);
  const usesOf = (photo: number) => source.filter((each) => photoIndexOf(each) === photo).length;
  const isFree = (clip: ClipRef) => !source.some((each) => each?.kind === 'clip' && isSameClip(each, clip));
  const givePhoto = (at: number, index: number) => {
    picks[at] = 'photo';
    source[at] = { kind: 'photo', index };
  };
  const giveClip = (at: number, clip: ClipRef) => {
    picks[at] = 'own-video';
    source[at] = { kind: 'clip', ...clip };
  };
  const open = () => [...plan.scenes.entries()].filter(([at]) => !source[at]);

  for (const [at, { clip, photo, card }] of open()) {
    if (clip && clips.some((each) => isSameClip(each, clip)) && isFree(clip)) giveClip(at, clip);
    else if (photo !== undefined && photo < facts.length && (card || usesOf(photo) < PHOTO_USES_MAX))
      givePhoto(at, photo);
  }
  if (context.look !== 'photo') return { picks, source };

  const shown = [...facts.keys()].filter(
    (photo) => !isJunkTag(plan.photoTags?.[photo]) && facts[photo]?.kind !== 'banner',
  );
  for (const [at, { role, card }] of open()) {
    // The user's own material shows the solution, so scenes about the problem don't use it.
    if (role === 'problem') continue;
    const [clip, photo] = [clips.find(isFree), shown.find((each) => usesOf(each) === 0)];
    const item = card?.kind === 'price' ? pricedPhoto(plan, facts, shown, askedOn(card.label)) : undefined;
    if (item !== undefined) givePhoto(at, item);
    else if (clip) giveClip(at, clip);
    else if (photo !== undefined) givePhoto(at, photo);
  }
  return { picks, source };
}

function withMovingScenes(
  plan: PagePlan,
  choices: Choices,
  facts: PhotoFacts,
  context: MaterialContext,
  count: number,
): Choices {
  const productScenes = context.look === 'photo' && hasProductPhotos(plan, facts);
  const wide = productScenes && needsWideScenes(plan, facts);
  const [picks, source] = [[...choices.picks], [...choices.source]];
  const displaced: number[] = [];
  for (const { index, ref } of movingScenes(plan, choices, facts, productScenes, wide).slice(0, count)) {
    picks[index] = 'i2v';
    source[index] = ref;
    if (ref.kind === 'product-scene' && ref.was !== undefined) displaced.push(ref.was);
  }
  for (const [at, { role }] of plan.scenes.entries()) {
    if (displaced.length === 0 || picks[at] !== 'image' || (wide && role === 'problem')) continue;
    picks[at] = 'photo';
    source[at] = { kind: 'photo', index: displaced.shift()! };
  }
  return { picks, source };
}

/** A video generated from text alone would match neither the drawn pictures around it nor the user's product. */
function withVideos(
  plan: PagePlan,
  { picks, source }: Choices,
  context: MaterialContext,
  count: number,
): ScenePick[] {
  const room =
    context.videoOn && context.look === 'photo' ? count - picks.filter((pick) => pick === 'i2v').length : 0;
  const moving = [...plan.scenes.entries()]
    .filter(
      ([at, scene]) => picks[at] === 'image' && !source[at] && !scene.showsProduct && suitsMotion(scene),
    )
    .slice(0, Math.max(0, room));
  return picks.map((pick, index) => (moving.some(([at]) => at === index) ? 'video' : pick));
}

/** Chooses once which scenes get their own picture, so that drawing one scene early doesn't change the others. */
function ownMarks(plan: PagePlan, { picks, source }: Choices): boolean[] {
  const first = plan.scenes.findIndex(({ role }, at) => role === 'problem' && picks[at] === 'image');
  const must = picks.map((_, at) => at === first || source[at]?.kind === 'place');
  const room = PICTURES_MAX - source.filter((each) => each?.kind === 'product-scene').length;
  return ownPictures(plan.scenes, picks, room, must);
}

/** Returns facts about the page's photos, in the order of the request. */
export const factsOf = <Photo extends Pick<ScratchPhoto, 'base64'>>(
  { input }: ScratchPlanRequest,
  photos: readonly Photo[],
) => (input.photos ?? []).map(({ base64 }) => photos.find((photo) => photo.base64 === base64));

/** Returns null when the server's answer contains no script. */
export function planWithPicks(
  raw: unknown,
  request: ScratchPlanRequest,
  offered: Omit<MaterialContext, 'look'>,
  planId: unknown,
  photos: readonly ScratchPhoto[],
): ScratchPlanned | null {
  const { product } = request.input;
  const cleaned = cleanPlan(raw, request);
  if (!cleaned) return null;
  const priced = addPriceCard(cleaned, product);
  const plan = { ...priced, scenes: priced.scenes.map((scene, id) => ({ ...scene, id })) };
  const context = { ...offered, look: templateOf(plan.template)!.look };
  const facts = context.photosOn ? factsOf(request, photos) : [];
  const videos = context.clipsOn ? (request.input.videos ?? []) : [];
  const clips = videos.flatMap((each, video) => each.clips.map((_, clip) => ({ video, clip })));
  const moving = MOVING_BY_LENGTH[request.seconds];

  let choices = placeMaterials(plan, clips, facts, context);
  if (context.i2vOn) choices = withMovingScenes(plan, choices, facts, context, moving);
  if (context.look === 'photo' && context.imageOn && !isChurch())
    choices = placePhotoScenes(
      plan,
      choices,
      facts,
      PLACED_MAX,
      context.i2vOn && needsWideScenes(plan, facts),
    );
  choices = { ...choices, picks: withVideos(plan, choices, context, moving) };

  return {
    plan,
    picks: choices.picks,
    own: ownMarks(plan, choices),
    ...(facts.length + clips.length > 0 && { source: choices.source }),
    ...(typeof planId === 'string' && /^[\da-f-]{36}$/i.test(planId) && { planId }),
  };
}
