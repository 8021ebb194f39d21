// Applies the user's changes to a script before the video is made.
import { literal } from '#shared/letters.ts';
import { PAIRED_PARTICLES, particleAfter } from '#shared/particles.ts';
import { isMovie } from '#shared/scratch/ids.ts';
import { termsOf } from '../../script/search-terms.ts';
import { HANGUL, oneLine } from '../text.ts';
import { type FirstLine, firstLineOf, sourceOfLine } from './first-lines.ts';
import { LIMITS, SCENES_MIN, type ScenePreview, type ScratchPlanned, type ScratchScene } from './planned.ts';
import { withLine } from './price-cards.ts';

/**
 * Keeps only the given scenes, together with all data that is stored by scene number. The pictures of the others are paid
 * for, too.
 */
function keepScenes(planned: ScratchPlanned, kept: readonly number[]): ScratchPlanned {
  const { plan, picks, source, own, previews = [], ordered = [], left, voices } = planned;
  const aligned = <Item>(list: readonly Item[]) => kept.map((index) => list[index]!);
  const isKept = ({ scene }: { scene: number }) => kept.includes(scene);
  const isOut = ({ scene }: { scene: number }) => !kept.includes(scene);
  const placeOf = (scene: number) => Math.min(kept.filter((index) => index < scene).length, kept.length - 1);
  const renumbered = <Entry extends { scene: number }>(entries: readonly Entry[] = []) =>
    entries.map((entry) => ({ ...entry, scene: placeOf(entry.scene) }));
  return {
    ...planned,
    plan: { ...plan, scenes: aligned(plan.scenes) },
    picks: aligned(picks),
    source: source && aligned(source),
    own: own && aligned(own),
    previews: renumbered(previews.filter(isKept)),
    ordered: renumbered(ordered.filter(isKept)),
    left: {
      previews: renumbered([...(left?.previews ?? []), ...previews.filter(isOut)]),
      ordered: renumbered([...(left?.ordered ?? []), ...ordered.filter(isOut)]),
    },
    voices: renumbered(voices?.filter(isKept)),
  };
}

export function dropScene(planned: ScratchPlanned, index: number): ScratchPlanned {
  const { scenes } = planned.plan;
  if (scenes.length <= SCENES_MIN || !scenes[index]) return planned;
  return keepScenes(planned, [...scenes.keys()].toSpliced(index, 1));
}

/**
 * Removes scenes until `count` are left. The first, the last and those with a card stay. Returns null when these alone
 * are too many.
 */
export function trimScenes(planned: ScratchPlanned, count: number): ScratchPlanned | null {
  const { scenes } = planned.plan;
  if (count < SCENES_MIN || scenes.length <= count) return planned;
  const all = [...scenes.keys()];
  const spare = all.slice(1, -1).filter((index) => !scenes[index]!.card);
  const dropped = spare.slice(count - scenes.length);
  if (scenes.length - dropped.length > count) return null;
  return keepScenes(
    planned,
    all.filter((index) => !dropped.includes(index)),
  );
}

/** Of a Korean line only words that can surely be pictured. Others, such as 첫째, would find nothing. */
export function pictureWordsOf(line: string): string {
  const isKorean = HANGUL.test(line);
  return termsOf(line, isKorean ? 'ko' : 'en')
    .flatMap(({ label, query }) => (isKorean && label === query ? [] : query))
    .slice(0, 2)
    .join(' ');
}

const thingsIn = (line: string) => termsOf(line, HANGUL.test(line) ? 'ko' : 'en').map(({ label }) => label);

/** Whether a thing has taken the place of another: a word that only comes or goes changes no picture. */
function namesOtherThings(first: string, now: string): boolean {
  const [old, own] = [thingsIn(first), thingsIn(now)];
  return old.some((thing) => !own.includes(thing)) && own.some((thing) => !old.includes(thing));
}

/**
 * Lets the picture follow the line. The script's own description and search words stay as long as the line names the same
 * things.
 */
function withPicture(scene: ScratchScene, first: FirstLine): ScratchScene {
  const { text } = scene;
  const { image, action, video, shots, stock } = first;
  const words = pictureWordsOf(text);
  const isFound = Boolean(stock && words) && words !== pictureWordsOf(first.text);
  const described = namesOtherThings(first.text, text)
    ? { image: text, action: undefined, video: undefined, shots: undefined }
    : { image, action, video, shots };
  return { ...scene, ...described, stock: isFound ? words : stock };
}

/** Lets the pictures follow lines that the user has exchanged by typing, as soon as each of them is there again. */
function withPicturesMoved(planned: ScratchPlanned): ScratchPlanned {
  const { plan, picks, own, previews, ordered, voices } = planned;
  const { scenes } = plan;
  const firsts = scenes.map(firstLineOf);
  const homes = scenes.map(({ text }, at) => {
    const source = sourceOfLine(scenes, at, text);
    return source.text === firsts[at]!.text ? at : firsts.findIndex((first) => first.text === source.text);
  });
  const hasMoved = (scene: number) => homes[scene] !== scene;
  const isOnlyPictures = picks.every((pick, scene) => pick === 'image' || !hasMoved(scene));
  if (!homes.some(hasMoved) || new Set(homes).size < homes.length || !isOnlyPictures) return planned;
  const moved = <Entry extends { scene: number }>(entries?: readonly Entry[]) =>
    entries?.map((entry) => ({ ...entry, scene: homes.indexOf(entry.scene) }));
  return {
    ...planned,
    plan: {
      ...plan,
      scenes: scenes.map((scene, at) => {
        const home = homes[at]!;
        return hasMoved(at) ? { ...scene, id: scenes[home]!.id, first: firsts[home]! } : scene;
      }),
    },
    own: own && homes.map((home) => own[home]!),
    previews: moved(previews),
    ordered: moved(ordered),
    voices: moved(voices),
  };
}

export function setSceneLine(planned: ScratchPlanned, index: number, text: string): ScratchPlanned {
  const { plan } = planned;
  const scene = plan.scenes[index];
  if (!scene) return planned;
  const source = sourceOfLine(plan.scenes, index, text);
  const edited = withPicture(withLine(scene, text, source), source);
  return withPicturesMoved({ ...planned, plan: { ...plan, scenes: plan.scenes.with(index, edited) } });
}

export function setProductScene(planned: ScratchPlanned, index: number, on: boolean): ScratchPlanned {
  const { plan, picks, source = plan.scenes.map(() => null) } = planned;
  if (!plan.scenes[index]) return planned;
  if (on)
    return {
      ...planned,
      picks: picks.with(index, 'i2v'),
      source: source.with(index, { kind: 'product-scene', photo: 0 }),
    };
  return {
    ...planned,
    picks: picks[index] === 'i2v' ? picks.with(index, 'image') : picks,
    source: source[index]?.kind === 'product-scene' ? source.with(index, null) : source,
  };
}

/**
 * Replaces a brand name by a common word. A name inside a longer word stays, and "맑음 텀블러" becomes "텀블러", not "텀블러 텀블러".
 */
function replaceBrand(text: string, name: string, generic: string): string {
  const particle = `(?:(${PAIRED_PARTICLES.flat().join('|')})(?![가-힣]))?`;
  const mention = new RegExp(
    `(?<![\\p{L}\\p{N}])${literal(name)}(?![a-z\\d])(?: ?${literal(generic)})?${particle}`,
    'giu',
  );
  return text.replace(mention, (_, found = '') => generic + particleAfter(generic, found));
}

export function genericBrand(planned: ScratchPlanned, name: string): ScratchPlanned {
  const { plan } = planned;
  const pair = plan.brandAsk?.find((each) => each.name === name);
  if (!pair) return planned;
  const plain = (text: string, limit: number) => oneLine(replaceBrand(text, name, pair.generic), limit);
  const scenes = plan.scenes.map((scene) => ({
    ...scene,
    text: plain(scene.text, LIMITS.line),
    image: plain(scene.image, Infinity),
    card: scene.card && { ...scene.card, label: plain(scene.card.label, LIMITS.label) },
    first: undefined,
  }));
  const hashtags = plan.hashtags.filter(
    (tag) => !tag.toLowerCase().includes(name.toLowerCase().replaceAll(' ', '')),
  );
  const changed = {
    ...plan,
    title: plain(plan.title, LIMITS.title),
    hook: plain(plan.hook, LIMITS.hook),
    hashtags,
    scenes,
  };
  return keepBrand({ ...planned, plan: changed }, name);
}

/** Keeps a brand name as it is, and removes the question about it. */
export const keepBrand = (planned: ScratchPlanned, name: string): ScratchPlanned => ({
  ...planned,
  plan: { ...planned.plan, brandAsk: planned.plan.brandAsk?.filter((pair) => pair.name !== name) },
});

/** Adds a picture to its scene. Unless it is shown, it lies behind the one that the scene shows. */
export function addPicture(planned: ScratchPlanned, picture: ScenePreview, isShown: boolean): ScratchPlanned {
  const { previews = [] } = planned;
  const others = previews.filter(({ scene, file }) => scene !== picture.scene || file !== picture.file);
  if (!isShown && others.length < previews.length) return planned;
  const shown = isShown ? picture : (others.find(({ scene }) => scene === picture.scene) ?? picture);
  return { ...planned, previews: [...new Set([shown, picture, ...others])] };
}

/** Shows the picture or video that the user has chosen for the scene in the editor, whatever it showed before. */
export function showChosenPicture(planned: ScratchPlanned, picture: ScenePreview): ScratchPlanned {
  const { picks, source } = planned;
  const { scene, file } = picture;
  const pick = isMovie(file) ? 'video' : 'image';
  const chosen =
    picks[scene] === pick
      ? planned
      : { ...planned, picks: picks.with(scene, pick), source: source?.with(scene, null) };
  return addPicture(chosen, picture, true);
}
