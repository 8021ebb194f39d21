/** A checked and sorted plan with all default values, as the builder's steps use it. */
import { finiteNumber } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { DecorSetting } from '../decor/decor-files.ts';
import { aspectOf, boardOf, framedWindow } from '../kit/board.ts';
import { ctxOf, type SceneContext } from '../kit/scene-context.ts';
import { PARTS } from '../parts/parts.ts';
import type { StageAssets, StagePlan, StageScene } from '../plan/stage-plan.ts';
import { checkTransition } from './transitions.ts';

export interface Film extends DecorSetting {
  board: Size;
  total: number;
  seed: number;
  assets: StageAssets;
  /** Consecutive scenes in their order. */
  scenes: StageScene[];
  plates: StageScene[];
  /** True when photos lie in a window and don't fill the board. */
  isFramed: boolean;
}

function checkScenes({ scenes, assets, isFramed }: Film): void {
  for (const [place, scene] of scenes.entries()) {
    if (!Object.hasOwn(PARTS, scene.part)) throw new Error(`part:${scene.part}`);
    // Between framed photos, one that fills the board would make the window seem to change its size.
    if (scene.part === 'bleed' && isFramed) throw new Error(`bleed-frame:${scene.index}`);
    if (place > 0) checkTransition(scene.enter);
    for (const { id } of scene.media) {
      if (!assets[id]?.photo && !assets[id]?.frames) throw new Error(`asset:${id}`);
    }
  }
}

export function filmOf(plan: StagePlan, assets: StageAssets, base: string): Film {
  const { theme } = plan;
  const aspect = aspectOf(plan.aspect);
  const palette = plan.palette ?? theme?.palettes?.[0];
  if (!palette || !theme?.sizes || !theme.fonts) throw new Error('theme');
  const total = finiteNumber(plan.total) ?? 0;
  if (total <= 0) throw new Error('duration');
  const sorted = plan.scenes.toSorted((one, other) => one.start - other.start || one.index - other.index);
  const film = {
    theme,
    aspect,
    palette,
    base,
    board: boardOf(aspect),
    total,
    seed: finiteNumber(plan.seed) ?? 0,
    assets,
    scenes: sorted.filter(({ part }) => part !== 'name-plate'),
    plates: sorted.filter(({ part }) => part === 'name-plate'),
    isFramed: framedWindow(theme, aspect) !== null,
  };
  checkScenes(film);
  return film;
}

export function partContext(
  { theme, palette, aspect, assets }: Film,
  own: Pick<SceneContext, 'scene' | 'key' | 'seed' | 'until'>,
): SceneContext {
  return ctxOf({ theme, palette, aspect, assets, ...own });
}

export const hasMedia = (scene: StageScene) => scene.media.length > 0;
