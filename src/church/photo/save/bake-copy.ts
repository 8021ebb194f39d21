import type { StageAssets, StagePlan } from '../../photo-stage/plan/stage-plan.ts';
import { frameSizeOf, ratioOf } from '../frame-size.ts';
import { runUrl } from '../host/stage-routes.ts';
import type { PhotoRun } from '../photo-runs.ts';
import { FRAME_PATTERN, type FrameSet, type FrameWish } from './frame-sets.ts';

/**
 * Returns a checked plan with its pictures for the stage. When a clip has several sets of frames, the later ones get
 * their own keys.
 */
export async function bakeCopyOf(
  checked: StagePlan,
  run: PhotoRun,
  frameSetFor: (wish: FrameWish) => Promise<FrameSet>,
) {
  const plan = structuredClone(checked);
  const assets: StageAssets = {};
  const setsOfFile = new Map<string, string[]>();
  // A cell that is used twice in the plan is a single object, so it is processed once.
  for (const cell of new Set(plan.scenes.flatMap(({ media }) => media))) {
    const file = cell.id;
    if (cell.kind === 'photo') {
      assets[file] = { photo: runUrl(run, run.files.get(file)!.normPath) };
      continue;
    }
    const { path, fingerprint } = run.files.get(file)!;
    const { start, seconds } = cell.clip!;
    const wish = { path, fingerprint, start, seconds, ...frameSizeOf(cell, plan) };
    const { dir, count } = await frameSetFor(wish);
    const sets = [...new Set([...(setsOfFile.get(file) ?? []), dir])];
    setsOfFile.set(file, sets);
    if (dir !== sets[0]) cell.id = `${file}#${sets.indexOf(dir) + 1}`;
    assets[cell.id] = {
      frames: { pattern: `${runUrl(run, dir)}/${FRAME_PATTERN}`, count },
      ratio: ratioOf(cell),
    };
  }
  return { plan, assets };
}
