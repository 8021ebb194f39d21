/** Shows a plan in a page, for the bake and for the preview. */
import { mediaSrc } from '#shared/media-src.ts';
import { buildStage } from '../builder/build-stage.ts';
import { DEFAULT_DECOR_BASE } from '../decor/decor-files.ts';
import { r3 } from '../kit/board.ts';
import type { StageAsset, StageAssets, StagePlan } from '../plan/stage-plan.ts';
import type { NodeSpec } from '../stage-nodes.ts';
import type { LiveClip } from './live-clip.ts';
import { type MountOptions, mountStage } from './mount-stage.ts';

interface ShowOptions extends Omit<MountOptions, 'clipOf'> {
  /** Address in front of the file names of decorative pictures. */
  decorBase?: string;
}

/**
 * Converts the paths of one asset to addresses. A missing field stays undefined, so `{}` becomes
 * an asset without pictures. Only the fields listed here are passed on.
 */
function forPage({ photo, frames, proxy, ratio }: StageAsset): StageAsset {
  return {
    photo: photo && mediaSrc(photo),
    frames: frames && { ...frames, pattern: mediaSrc(frames.pattern) },
    proxy: proxy && mediaSrc(proxy),
    ratio,
  };
}

/** Paths from records are accepted instead of addresses. */
export async function showPlan(
  container: HTMLElement,
  plan: StagePlan,
  given: StageAssets,
  options: ShowOptions,
) {
  const assets = Object.fromEntries(Object.entries(given).map(([id, asset]) => [id, forPage(asset ?? {})]));
  const built = buildStage(plan, assets, { decorBase: mediaSrc(options.decorBase ?? DEFAULT_DECOR_BASE) });

  // The addresses in `assets` were converted before `buildStage` got them, so a node's `src` can
  // be compared with them directly. `mountTree` asks only for nodes with `data.len`.
  function clipOf({ src, data }: NodeSpec): LiveClip | null {
    const [id, asset] = Object.entries(assets).find(([, { photo }]) => photo === src) ?? [];
    // In a bake no video plays, so a clip shows the picture that `pictureAt` gives for the frame's
    // time.
    if (options.mode === 'bake' || !asset?.proxy) return null;
    // The same clip can occur at several times, so both its id and its start must match a sound.
    const audible = (plan.sound ?? []).some((sound) => sound.id === id && r3(sound.at) === Number(data!.at));
    return { proxy: asset.proxy, audible };
  }

  return mountStage(container, built, { ...options, clipOf });
}
