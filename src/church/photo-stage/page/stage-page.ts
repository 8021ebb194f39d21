/**
 * The hidden page that draws the frames of a bake. The host calls `__build` once, and then `__seek` for every frame.
 */
import { mediaSrc } from '#shared/media-src.ts';
import type { StageAssets, StagePlan } from '../plan/stage-plan.ts';
import type { MountedStage } from '../runtime/mount-stage.ts';
import { showPlan } from '../runtime/show-plan.ts';

let stage: MountedStage | null = null;

async function build(plan: StagePlan, assets?: StageAssets | null): Promise<{ total: number }> {
  stage?.destroy();
  stage = null;
  stage = await showPlan(document.getElementById('stage')!, plan, assets ?? {}, {
    mode: 'bake',
    fontSource: (file) => mediaSrc(`qx-media://fonts/${file}`),
  });
  return { total: stage.duration };
}

/**
 * Returns whether the frame equals the one at `before`, which another window may have drawn. If so, the host writes
 * that frame again instead of capturing a new one.
 */
async function seek(t: number, before?: number): Promise<boolean> {
  if (!stage) throw new Error('not-built');
  await stage.seek(t);
  return before !== undefined && stage.sameFrame(t, before);
}

Object.assign(globalThis, { __build: build, __seek: seek });
