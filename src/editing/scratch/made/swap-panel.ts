// Tells what can be done with one scene of a made project, and updates the project's source after a scene was replaced.
import { positiveOr } from '#shared/numbers.ts';
import type { ProjectSource, ScratchSource } from '#shared/project/project-types.ts';
import { isMovie } from '#shared/scratch/ids.ts';
import type { MaterialKind } from '#shared/scratch/plan.ts';
import { type SwapResult, type SwapState, type SwapTable, videoFor } from '#shared/scratch/swap.ts';
import { sourceMeasures } from '../../proposals/new-project.ts';
import { SWAP_FAILURES, SWAP_HELD, SWAP_TEXTS } from './ko-swap.ts';

/** Kinds of material from which a video can be generated. */
const PICTURE_KINDS: readonly MaterialKind[] = ['image', 'photo', 'stock'];

export interface SwapPanel {
  /** True when the scene can only be replaced by another video. */
  videoOnly: boolean;
  /** Absent when no video can be made for the scene. */
  videoText?: string;
  current: string | null;
  choices: SwapState['images'];
  otherWhy?: string;
  /** Absent when the scene has no drawn picture. */
  redrawText?: string;
  redrawWhy?: string;
  lost?: string;
}

/** Returns null for a scene that can't be changed. */
export function swapPanelOf(
  info: Pick<SwapState, 'scenes' | 'images' | 'expired' | 'full' | 'redraw'>,
  scratch: ScratchSource,
  scene: number,
  /** What makes a video, if anything does. */
  model?: string,
  wish?: string,
): SwapPanel | null {
  const entry = info.scenes[scene];
  if (!entry) return null;
  const swapped = scratch.scenes[scene]?.image;
  const current = swapped ?? entry.file;
  const videoOnly = swapped ? isMovie(swapped) : entry.got === 'video';
  const there = videoFor(entry.videos ?? [], { shown: current, ownStart: entry.start, model, wish });
  const textOr = (text: string) =>
    there ? (there.used ? SWAP_TEXTS.videoBack : SWAP_TEXTS.fetchVideo) : text;
  if (videoOnly)
    return model ? { videoOnly, videoText: textOr(SWAP_TEXTS.videoAgain), current, choices: [] } : null;

  const choices = info.images.filter(({ file }) => file !== current);
  const isPicture = swapped !== undefined || PICTURE_KINDS.includes(entry.got);
  const drawText = entry.pending === 'sure' ? SWAP_TEXTS.fetch : SWAP_TEXTS.draw;
  const limit = info.expired ? SWAP_FAILURES.expired : info.full ? SWAP_FAILURES.full : undefined;
  return {
    videoOnly,
    videoText: model && isPicture ? textOr(SWAP_TEXTS.video) : undefined,
    current,
    choices,
    otherWhy: choices.length === 0 ? SWAP_TEXTS.noOther : undefined,
    redrawText: info.redraw ? drawText : undefined,
    // A request that was already sent can always be finished, whatever the limit.
    redrawWhy: entry.pending ? undefined : limit,
    lost: entry.lost && SWAP_TEXTS.lost,
  };
}

export const swapFailText = (reason: string, held = false): string =>
  (held ? SWAP_HELD[reason] : undefined) ?? SWAP_FAILURES[reason] ?? SWAP_FAILURES.failed;

export const swapsOf = (scratch?: ScratchSource): SwapTable =>
  Object.fromEntries(
    (scratch?.scenes ?? []).flatMap(({ image, motion = 0 }, at) => (image ? [[at, { image, motion }]] : [])),
  );

export function applySwap(
  source: ProjectSource,
  { scene, image, motion, build }: Pick<SwapResult, 'scene' | 'image' | 'motion' | 'build'>,
): ProjectSource {
  const { scratch } = source;
  const before = scratch?.scenes[scene];
  if (!scratch || !before) return source;
  const { path, name, playbackUrl = '', mediaInfo } = build.file;
  const { durationSeconds, width, height } = sourceMeasures(mediaInfo);
  const pick = isMovie(image) ? 'video' : 'image';
  const scenes = scratch.scenes.with(scene, { start: before.start, end: before.end, pick, image, motion });
  return {
    ...source,
    path,
    name,
    playbackUrl,
    fingerprint: build.fingerprint,
    durationSeconds: positiveOr(durationSeconds, source.durationSeconds),
    width: positiveOr(width, source.width),
    height: positiveOr(height, source.height),
    scratch: { ...scratch, ai: true, scenes },
  };
}
