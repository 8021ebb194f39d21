/*
 * Builds runs for tests from short scene descriptions and replaces the bake with a plain file
 * write. The descriptions are expanded into a request body whose plan, picks and scenes share one
 * order, and newRun turns that body into the run. The bake replacement works on its own and needs
 * only a writable path.
 */
import { writeFile } from 'node:fs/promises';
import type { BakeInput, BakeResult } from '#shared/scratch/bake.ts';
import type { PlanScene, ScenePick } from '#shared/scratch/plan.ts';
import type { RunScene } from '#shared/scratch/run.ts';
import { newRun } from '../record/new-run.ts';

const LINES = ['커피 한 잔의 여유예요.', '창가에서 천천히 즐겨요.', '오늘 가게에 들러 보세요.'];

/**
 * A bare pick is short for an object with just that pick. Fields in planned override the plan's
 * scene, the others the run's scene.
 */
export type TestScene = ScenePick | (Partial<RunScene> & { pick: ScenePick; planned?: Partial<PlanScene> });

/** Makes a run request like the page's. */
export function bodyOf(given: TestScene[], more: object = {}) {
  const scenes = given.map((scene) => (typeof scene === 'string' ? { pick: scene } : scene));
  // Lines repeat after three scenes, so the fourth gets LINES[0]. A key in more replaces the whole
  // default value, such as the entire plan.
  return {
    flow: 'flow',
    template: { id: 'store', label: '가게' },
    bundle: true,
    plan: {
      template: 'product',
      title: '제목',
      scenes: scenes.map(({ planned }, at) => ({
        text: LINES[at % LINES.length],
        image: `picture ${at}`,
        ...planned,
      })),
    },
    picks: scenes.map(({ pick }) => pick),
    scenes: scenes.map((scene) => ({ videoPrompt: 'it moves', ...scene })),
    ...more,
  };
}

export const runOf = (scenes: TestScene[], more?: object) => newRun(bodyOf(scenes, more))!;

/** Replaces the bake in tests. The resulting file contains its input. */
export async function bakeInto(path: string, input: BakeInput): Promise<BakeResult> {
  await writeFile(path, JSON.stringify(input));
  // The reel has no scenes, so sameReel accepts it only for a run whose first reel has none
  // either.
  return {
    ok: true,
    projectId: 'project',
    file: {
      path,
      name: 'reel.mp4',
      sizeBytes: 1,
      mediaInfo: null,
      playbackUrl: '',
      sourceType: 'local-file',
    },
    fingerprint: 'print',
    reel: { scenes: [], duration: 1 },
    kinds: [],
    words: [],
    voiceSeconds: [],
    bgmId: null,
    seconds: 1,
  };
}
