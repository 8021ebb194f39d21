// Makes further versions of a finished video, with the same pictures and other words.
import { roundTo } from '#shared/numbers.ts';
import { isMemberOf, newId } from '#shared/project/project-types.ts';
import { asRecord, listOf } from '#shared/record.ts';
import {
  SCENE_ROLES,
  SCENES_MAX,
  type ScenePick,
  type SceneRole,
  type ScratchLanguage,
} from '#shared/scratch/plan.ts';
import type { RunScene, ScratchRunRequest } from '#shared/scratch/run.ts';
import type { Seeded } from '#shared/scratch/swap.ts';
import type { ScratchVideo } from '../asking/input.ts';
import { sceneSeconds } from '../plan/clean-plan.ts';
import {
  LIMITS,
  SCENES_MIN,
  type SceneSource,
  type ScratchPlanned,
  type ScratchScene,
} from '../plan/planned.ts';
import { toPoliteEndings } from '../plan/polite-endings.ts';
import { isIndexOf, oneLine } from '../text.ts';

export const FEELS = [
  { id: 'punchy', label: '짧고 강하게' },
  { id: 'curious', label: '궁금하게' },
  { id: 'friend', label: '친구가 말하듯' },
  { id: 'calm', label: '차분하게' },
] as const;
export const BASE_FEEL = { id: 'base', label: '처음 만든 영상' } as const;

const TOP_MAX = 40;
const CHOICES_MAX = 4;
const PLAIN_SECONDS = 3;

interface FeelScene {
  /** Number of the finished scene whose picture this scene reuses. */
  from: number;
  text: string;
  seconds: number;
  role?: SceneRole;
}

interface Feel {
  id: string;
  /** The hook at the top. */
  top: string;
  scenes: FeelScene[];
}

export interface FeelChoice extends Omit<Feel, 'id'> {
  key: string;
  label: string;
  said: string;
  from: number;
  seconds: number;
}

function cleanFeelScene(raw: unknown, sceneCount: number, language: ScratchLanguage): FeelScene[] {
  const { from, text: written, seconds, role } = asRecord(raw) ?? {};
  const line = oneLine(written, LIMITS.line);
  if (!line || !isIndexOf(from, sceneCount)) return [];
  const text = language === 'ko' ? oneLine(toPoliteEndings(line), LIMITS.line) : line;
  const length = Number.isFinite(seconds) ? sceneSeconds(seconds as number) : PLAIN_SECONDS;
  return [{ from, text, seconds: length, ...(isMemberOf(SCENE_ROLES, role) && { role }) }];
}

function cleanFeels(raw: unknown, sceneCount: number, language: ScratchLanguage): Feel[] {
  const feels: Feel[] = [];
  for (const each of listOf(raw)) {
    const { id, top: written, scenes: listed } = asRecord(each) ?? {};
    if (typeof id !== 'string' || !/^[a-z]{2,12}$/.test(id) || feels.some((feel) => feel.id === id)) continue;
    const top = oneLine(written, TOP_MAX);
    const scenes = listOf(listed).flatMap((scene) => cleanFeelScene(scene, sceneCount, language));
    if (top && scenes.length >= SCENES_MIN) feels.push({ id, top, scenes: scenes.slice(0, SCENES_MAX) });
  }
  return feels;
}

/** Returns the finished video as a version. The server writes the other versions from it. */
export const baseFeel = ({ plan }: ScratchRunRequest): Omit<Feel, 'id'> => ({
  top: plan.hook || plan.title,
  scenes: plan.scenes.map(({ text, seconds, role }, from) => ({ from, text, seconds, role })),
});

export function feelChoices(current: string, raw: unknown, made: ScratchRunRequest): FeelChoice[] {
  const feels = cleanFeels(raw, made.plan.scenes.length, made.language);
  const offered = [
    ...FEELS.map(({ id, label }) => ({
      key: id as string,
      label,
      feel: feels.find((each) => each.id === id),
    })),
    { key: BASE_FEEL.id, label: BASE_FEEL.label, feel: baseFeel(made) },
  ];
  const choices = offered.flatMap(({ key, label, feel }) => {
    if (!feel || key === current) return [];
    const { top, scenes } = feel;
    const seconds = roundTo(
      scenes.reduce((sum, scene) => sum + scene.seconds, 0),
      1,
    );
    return { key, label, top, said: scenes[0]!.text, from: scenes[0]!.from, seconds, scenes };
  });
  return choices.slice(0, CHOICES_MAX);
}

/**
 * Returns the material that a scene can reuse. Nothing is drawn again, so a scene without reusable material becomes a
 * text card.
 */
function reused(
  made: ScratchRunRequest,
  from: number,
  seed: Seeded[number] | undefined,
): [ScenePick, RunScene] {
  const pick = made.picks[from] ?? 'card';
  const own: Partial<RunScene> = made.scenes[from] ?? {};
  const { prompt = '', videoPrompt = '', motion, photoKind } = own;
  const entry: RunScene = { prompt, videoPrompt, query: null, photo: null, motion: 0 };
  // The user has put this picture in place of his photo.
  if (seed?.file) return [seed.kind === 'video' ? 'video' : 'image', { ...entry, preview: seed.file }];
  const photo = seed?.photo ?? (pick === 'photo' || pick === 'i2v' ? own.photo : null);
  if (photo) return ['photo', { ...entry, photo, motion, photoKind }];
  const clip = seed?.clip ?? (pick === 'own-video' ? own.clip : undefined);
  return clip ? ['own-video', { ...entry, clip }] : ['card', entry];
}

export function feelRunRequest(
  made: ScratchRunRequest,
  feel: Omit<Feel, 'id'>,
  seeded: Seeded,
  flow: string,
): ScratchRunRequest {
  const materials = feel.scenes.map(({ from }) => reused(made, from, seeded[from]));
  /** It is the same scene, unless another one shows the same. */
  function idOf(from: number, at: number): number {
    const isFirst = feel.scenes.findIndex((scene) => scene.from === from) === at;
    return (isFirst ? made.plan.scenes[from]?.id : undefined) ?? SCENES_MAX + at;
  }
  const scenes = feel.scenes.map(({ from, text, seconds, role }, at): ScratchScene => {
    const before: Partial<ScratchScene> = made.plan.scenes[from] ?? {};
    const { clip, photo, showsProduct, image = '', ...kept } = before;
    const [pick] = materials[at]!;
    return {
      ...kept,
      id: idOf(from, at),
      image,
      text,
      seconds,
      role,
      ...(pick === 'photo' && { photo }),
      ...(pick === 'own-video' && { clip }),
    };
  });
  const { productRefs, check, ...settings } = made;
  return {
    ...settings,
    flow,
    plan: { ...made.plan, hook: feel.top, scenes },
    picks: materials.map(([pick]) => pick),
    scenes: materials.map(([, entry]) => entry),
  };
}

/** Returns the script of another version's film, which the user can correct like that of the first one. */
export function feelScript(
  made: ScratchRunRequest,
  { scenes }: Omit<Feel, 'id'>,
  run: ScratchRunRequest,
  seeded: Seeded,
  photos: readonly ({ path: string } | undefined)[],
  videos: readonly ScratchVideo[],
): ScratchPlanned {
  function sourceOf({ from }: FeelScene, at: number): SceneSource | null {
    const { photo, clip } = made.scenes[from]!;
    const index = photos.findIndex((each) => each && each.path === photo);
    if (run.picks[at] === 'photo' && index >= 0) return { kind: 'photo', index };
    const video = videos.findIndex(({ path }) => path === clip?.path);
    const part = videos[video]?.clips.findIndex(({ start }) => start === clip?.start) ?? -1;
    return run.picks[at] === 'own-video' && part >= 0 ? { kind: 'clip', video, clip: part } : null;
  }
  const isStock = (at: number) => seeded[scenes[at]!.from]?.credit !== undefined;
  return {
    plan: {
      ...run.plan,
      scenes: run.plan.scenes.map((scene, at): ScratchScene => {
        const { showsProduct } = made.plan.scenes[scenes[at]!.from] ?? {};
        // What the line of the first film said before doesn't belong to this one.
        return { ...scene, showsProduct, first: undefined };
      }),
    },
    picks: run.picks.map((pick, at) => (isStock(at) ? 'stock' : pick)),
    source: scenes.map(sourceOf),
    previews: run.scenes.flatMap(({ preview, prompt }, scene) =>
      preview && !isStock(scene) ? { scene, file: preview, requestId: newId(), prompt } : [],
    ),
    planId: made.planId,
  };
}
