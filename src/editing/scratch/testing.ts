import type { ScenePick } from '#shared/scratch/plan.ts';
import type { ScratchPhoto, ScratchVideo } from './asking/input.ts';
import type { PagePlan, ScratchPlanned, ScratchScene } from './plan/planned.ts';

export const photo = (name: string, more: Partial<ScratchPhoto> = {}): ScratchPhoto => ({
  path: `/photos/${name}.jpg`,
  base64: name,
  width: 512,
  height: 384,
  ...more,
});

export const video = (name: string, clips: number): ScratchVideo => ({
  path: `/videos/${name}.mp4`,
  seconds: 30,
  width: 1080,
  height: 1920,
  audio: true,
  clips: Array.from({ length: clips }, (_, at) => ({
    start: at * 5,
    end: at * 5 + 4,
    score: 1,
    motion: 0,
    faces: 0,
    thumb: '',
    frame: `${name}${at}`,
  })),
});

/** A number makes that many plain scenes. */
export function planOf(scenes: number | Partial<ScratchScene>[], template = 'summary'): PagePlan {
  const listed = typeof scenes === 'number' ? Array.from({ length: scenes }, () => ({})) : scenes;
  const whole = listed.map((scene, at) => ({ text: `장면 ${at}`, seconds: 3, image: `idea${at}`, ...scene }));
  return { template, title: '제목', hook: '첫마디', hashtags: [], facts: [], scenes: whole };
}

export const plannedOf = (plan: PagePlan, pick: ScenePick = 'image'): ScratchPlanned => ({
  plan,
  picks: plan.scenes.map(() => pick),
});
