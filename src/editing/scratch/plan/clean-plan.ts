// Checks the server's script. Its text is untrusted, so nothing is used before it was cleaned here.
import { clamp, roundTo } from '#shared/numbers.ts';
import { isMemberOf } from '#shared/project/project-types.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { SCENE_ROLES, SCENES_MAX, type ShotNote } from '#shared/scratch/plan.ts';
import type { ScratchPlanRequest } from '../asking/plan-request.ts';
import { planAsks } from '../asking/wishes.ts';
import { FIRST_TEMPLATE, hasRoles, templateOf } from '../ko-templates.ts';
import { isIndexOf, oneLine, SPEAKING_SPEED } from '../text.ts';
import { LIMITS, type PagePlan, SCENES_MIN, type ScratchScene } from './planned.ts';
import { movePriceCard } from './price-cards.ts';

const IDEA_MAX = 600;
const ACTION = /^[A-Za-z\d ,.'"!?;:()/&-]+$/;
const SHOT = /^[A-Za-z\d ,.'/:()&-]+$/;
const BRANDS_MAX = 5;
/** The discount behind a price, which would be wrong as soon as that is corrected: 39,000원 → 19,900원 (49%). */
const DISCOUNT = / *\([^()\d]*\d+ ?%[^()\d]*\)$/;

export const sceneSeconds = (seconds: number) => roundTo(clamp(seconds, 1.5, 10), 1);

const textsOf = (value: unknown, limit: number) =>
  listOf(value)
    .map((text) => oneLine(text, limit))
    .filter(Boolean);

export function cleanPlanScene(
  raw: unknown,
  photoCount: number,
  clipCounts: readonly number[],
  productMarks: boolean,
  roles: boolean,
): ScratchScene | null {
  const told = asRecord(raw) ?? {};
  const text = oneLine(told.text, LIMITS.line);
  if (!text) return null;
  const isTimed = typeof told.seconds === 'number' && Number.isFinite(told.seconds) && told.seconds > 0;
  const seconds = sceneSeconds(isTimed ? (told.seconds as number) : text.length / SPEAKING_SPEED.ko);
  const scene: ScratchScene = { text, seconds, image: oneLine(told.image, IDEA_MAX) || text };

  const [stock, video] = [oneLine(told.stock, 60), oneLine(told.video, IDEA_MAX)];
  const kind = oneLine(asRecord(told.card)?.kind, 12).toLowerCase();
  const label = oneLine(asRecord(told.card)?.label, LIMITS.label).replace(
    kind === 'price' ? DISCOUNT : '',
    '',
  );
  const clip = asRecord(told.clip) ?? {};
  if (isIndexOf(told.photo, photoCount)) scene.photo = told.photo;
  if (stock) scene.stock = stock;
  if (video) scene.video = video;
  if (kind && label) scene.card = { kind, label };
  if (isIndexOf(clip.video, clipCounts.length) && isIndexOf(clip.clip, clipCounts[clip.video]!))
    scene.clip = { video: clip.video, clip: clip.clip };
  if (productMarks && typeof told.showsProduct === 'boolean') scene.showsProduct = told.showsProduct;
  if (!roles) return scene;

  const action = oneLine(told.action, 160);
  const shots = textsOf(told.shots, 100).filter((shot) => SHOT.test(shot));
  if (isMemberOf(SCENE_ROLES, told.role)) scene.role = told.role;
  if (ACTION.test(action) && /[A-Za-z]{3}/.test(action)) scene.action = action;
  if (shots.length > 0) scene.shots = shots.slice(0, 3);
  return scene;
}

function shotNoteOf(raw: unknown): ShotNote | undefined {
  const [light, lens, place, palette] = ['light', 'lens', 'place', 'palette'].map((key) =>
    oneLine(asRecord(raw)?.[key], 40),
  );
  return light && lens && place && palette ? { light, lens, place, palette } : undefined;
}

export function cleanPlan(raw: unknown, request: ScratchPlanRequest): PagePlan | null {
  const told = asRecord(raw) ?? {};
  const template = templateOf(told.template) ?? templateOf(request.template) ?? FIRST_TEMPLATE;
  const { photos = [], videos = [] } = request.input;
  const clipCounts = videos.map(({ clips }) => clips.length);
  const productMarks = photos.some(({ product }) => product);
  const scenes = listOf(told.scenes)
    .flatMap(
      (scene) => cleanPlanScene(scene, photos.length, clipCounts, productMarks, hasRoles(template)) ?? [],
    )
    .slice(0, SCENES_MAX);
  if (scenes.length < SCENES_MIN) return null;
  movePriceCard(scenes);

  const hook = oneLine(told.hook, LIMITS.hook);
  const title = oneLine(told.title, LIMITS.title) || oneLine(hook || scenes[0]!.text, LIMITS.title);
  const shown = [title, hook, ...scenes.flatMap(({ text, card }) => [text, card?.label])]
    .join('\n')
    .toLowerCase();
  const brandAsk = listOf(told.brandAsk)
    .map((pair) => ({
      name: oneLine(asRecord(pair)?.name, 40),
      generic: oneLine(asRecord(pair)?.generic, 40),
    }))
    .filter(({ name, generic }) => name && generic && name !== generic && shown.includes(name.toLowerCase()));
  return {
    template: template.id,
    title,
    hook,
    hashtags: textsOf(told.hashtags, 40).slice(0, 5),
    facts: textsOf(told.facts, 120).slice(0, 20),
    scenes,
    asks: planAsks(told.asks, { template: template.id, scenes }, request),
    look: shotNoteOf(told.look),
    brandAsk: brandAsk.slice(0, BRANDS_MAX),
    photoTags: Array.isArray(told.photoTags)
      ? told.photoTags.slice(0, photos.length).map((tag) => oneLine(tag, 12))
      : undefined,
  };
}
