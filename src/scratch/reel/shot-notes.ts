/**
 * Reads hints for the cuts from a script's lines: which menu item a price belongs to, and which scenes show the place.
 */

import { canFollow } from '#shared/particles.ts';
import type { BakeScene } from '#shared/scratch/bake.ts';
import { type PlanScene, SCENE_ROLES } from '#shared/scratch/plan.ts';
import { pricesIn } from '#shared/scratch/prices.ts';
import { round3 } from './reel-plan.ts';

type ScriptScene = Pick<PlanScene, 'text' | 'image' | 'role'>;
type ShotNotes = Pick<BakeScene, 'mention' | 'lead'>;

const PARTICLE = /[은는이가도을를의와과]$/;
const NAME = /^[가-힣A-Za-z]{2,12}$/;
const SEPARATORS = /[\s,·]+/;
const SPACE_WORDS =
  /내부|전경|외관|가게 ?앞|입구|매장|인테리어|홀|창가|interior|storefront|exterior|dining room|entrance/i;
const OUTSIDE_WORDS = /외관|가게 ?앞|입구|storefront|exterior|entrance|outside/i;
const PLACE_TEMPLATES = ['store', 'travel'];
const LEADS_MAX = 3;

function nameBefore(text: string, at: number): string | null {
  const word = text.slice(0, at).split(SEPARATORS).findLast(Boolean) ?? '';
  const [stem, last] = [word.slice(0, -1), word.slice(-1)];
  // 사과 and 포도 only end like a particle.
  const hasParticle = PARTICLE.test(last) && stem.length > 1 && canFollow(stem, last);
  const name = hasParticle ? stem : word;
  return NAME.test(name) ? name : null;
}

/** Returns the name in front of the first price in a line. */
export function menuWordOf(text: string): string | null {
  const [price] = pricesIn(text);
  return price ? nameBefore(text, price.start) : null;
}

/** Returns a second menu item with another price, if another scene shows it. */
function mentionOf(scenes: readonly ScriptScene[], own: ScriptScene): ShotNotes['mention'] {
  const prices = pricesIn(own.text);
  const second = prices.find(({ value }) => value !== prices[0]!.value);
  const name = second && nameBefore(own.text, second.start);
  if (!name || own.image.includes(name)) return undefined;

  const naming = (field: 'image' | 'text') =>
    scenes.findIndex((other) => other !== own && other[field].includes(name));
  const scene = [naming('image'), naming('text')].find((index) => index >= 0);
  if (scene === undefined) return undefined;
  return { scene, at: round3(own.text.lastIndexOf(name, second.start) / own.text.length) };
}

function leadOf(scenes: readonly ScriptScene[], template: string, firstPick: string): ShotNotes['lead'] {
  const opensOnPlace = firstPick !== 'own-video' && SPACE_WORDS.test(scenes[0]!.image);
  if (!PLACE_TEMPLATES.includes(template) || opensOnPlace) return undefined;
  const isOutside = (index: number) => Number(OUTSIDE_WORDS.test(scenes[index]!.image));
  const places = scenes
    .flatMap(({ image }, index) => (index > 0 && SPACE_WORDS.test(image) ? [index] : []))
    .sort((one, other) => isOutside(other) - isOutside(one));
  return places.length > 0 ? { scenes: places.slice(0, LEADS_MAX) } : undefined;
}

/** Returns one entry for each scene. A script without roles gets no hints. */
export function mentionsOf(
  scenes: readonly ScriptScene[],
  template = '',
  firstPick = '',
): (ShotNotes | null)[] {
  if (!scenes.some(({ role }) => role && SCENE_ROLES.includes(role))) return scenes.map(() => null);
  return scenes.map((scene, index) => {
    const notes: ShotNotes = {};
    const mention = mentionOf(scenes, scene);
    const lead = index === 0 && leadOf(scenes, template, firstPick);
    if (mention) notes.mention = mention;
    if (lead) notes.lead = lead;
    return mention || lead ? notes : null;
  });
}
