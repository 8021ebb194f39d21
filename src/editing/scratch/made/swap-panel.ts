// Tells what can be done with one scene of a made project, and updates the project's source after a scene was replaced.
import { positiveOr } from '#shared/numbers.ts';
import type { ProjectSource, ScratchSource } from '#shared/project/project-types.ts';
import { isMovie } from '#shared/scratch/ids.ts';
import type { MaterialKind } from '#shared/scratch/plan.ts';
import {
  type CardsAnswer,
  firstPictureOf,
  type SwapResult,
  type SwapState,
  type SwapTable,
  videoFor,
  videoStartOf,
} from '#shared/scratch/swap.ts';
import { sourceMeasures } from '../../proposals/new-project.ts';
import { withCardWords } from './film-lines.ts';
import { SWAP_FAILURES, SWAP_TEXTS } from './ko-swap.ts';

/** Kinds of material from which a video can be generated. */
const PICTURE_KINDS: readonly MaterialKind[] = ['image', 'photo', 'stock'];

type CardsBuild = Extract<CardsAnswer, { ok: true }>['build'];

export interface SwapPanel {
  /** True when the scene shows a video. Only another video can be made for it then. */
  videoOnly: boolean;
  /** Absent when no video can be made for the scene. */
  videoText?: string;
  /** Why nothing new can be made. */
  noneWhy?: string;
  /** All drawn pictures, the scene's first picture and video, and the videos that were made for it since. */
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
  const { image } = scratch.scenes[scene] ?? {};
  const swapped = image === entry.file ? undefined : image;
  const current = swapped ?? entry.file;
  const videoOnly = swapped ? isMovie(swapped) : entry.got === 'video';
  const { videos = [] } = entry;
  const there = videoFor(videos, { shown: current, wish });
  const textOr = (text: string) =>
    there ? (there.used ? SWAP_TEXTS.videoBack : SWAP_TEXTS.fetchVideo) : text;
  const firstPicture = firstPictureOf(entry);
  const pictures = [...info.images, { file: firstPicture, thumb: entry.thumb ?? '' }];
  const firsts = [firstPicture, entry.file].map((file) => ({ file, start: firstPicture }));
  const others = [...firsts, ...videos].flatMap(({ file, start }) =>
    file ? { file, thumb: pictures.find((each) => each.file === start)?.thumb ?? '' } : [],
  );
  const choices = [...info.images, ...others].filter(
    ({ file }, at, all) => file !== current && all.findIndex((each) => each.file === file) === at,
  );
  const otherWhy = choices.length === 0 ? SWAP_TEXTS.noOther : undefined;
  if (videoOnly) {
    const hasStart = videoStartOf(videos, current) !== null;
    return {
      videoOnly,
      videoText: model && hasStart ? textOr(SWAP_TEXTS.videoAgain) : undefined,
      noneWhy: hasStart ? SWAP_TEXTS.noVideo : SWAP_FAILURES.nostart,
      choices,
      otherWhy,
    };
  }

  const isPicture = swapped !== undefined || PICTURE_KINDS.includes(entry.got);
  const drawText = entry.pending === 'sure' ? SWAP_TEXTS.fetch : SWAP_TEXTS.draw;
  const limit = info.expired ? SWAP_FAILURES.expired : info.full ? SWAP_FAILURES.full : undefined;
  return {
    videoOnly,
    videoText: model && isPicture ? textOr(SWAP_TEXTS.video) : undefined,
    noneWhy: SWAP_TEXTS.noRedraw,
    choices,
    otherWhy,
    redrawText: info.redraw ? drawText : undefined,
    // A request that was already sent can always be finished, whatever the limit.
    redrawWhy: entry.pending ? undefined : limit,
    lost: entry.lost && SWAP_TEXTS.lost,
  };
}

/** With these reasons, the answer to a request that is still open was lost. */
const LOST = ['unavailable', 'canceled', 'upstream'];

export const swapFailText = (reason: string, held = false): string =>
  SWAP_FAILURES[held && LOST.includes(reason) ? 'fetch' : reason] ?? SWAP_FAILURES.failed;

export const swapsOf = (scratch?: ScratchSource): SwapTable =>
  Object.fromEntries(
    (scratch?.scenes ?? []).flatMap(({ image, motion = 0 }, at) => (image ? [[at, { image, motion }]] : [])),
  );

/** The corrected lines for which the cards in the reel were made, by scene. */
export const saidOf = (scratch?: ScratchSource): string[] =>
  (scratch?.scenes ?? []).map(({ said = '' }) => said);

function withReel(source: ProjectSource, { file, fingerprint }: CardsBuild): ProjectSource {
  const { path, name, playbackUrl = '', mediaInfo } = file;
  const { durationSeconds, width, height } = sourceMeasures(mediaInfo);
  return {
    ...source,
    path,
    name,
    playbackUrl,
    fingerprint,
    version: fingerprint,
    durationSeconds: positiveOr(durationSeconds, source.durationSeconds),
    width: positiveOr(width, source.width),
    height: positiveOr(height, source.height),
  };
}

/** Returns the source with a reel whose cards were made for these lines. */
export function applyCards(
  source: ProjectSource,
  build: CardsBuild,
  lines: readonly string[],
): ProjectSource {
  const { scratch } = source;
  const scenes = scratch!.scenes.map((scene, at) => (lines[at] ? { ...scene, said: lines[at] } : scene));
  return { ...withReel(source, build), scratch: { ...scratch!, scenes: withCardWords(scenes, build.words) } };
}

export function applySwap(
  source: ProjectSource,
  { scene, image, motion, build, sceneFacts }: Omit<SwapResult, 'key' | 'base' | 'plan' | 'language'>,
): ProjectSource {
  const { scratch } = source;
  const before = scratch?.scenes[scene];
  if (!scratch || !before) return source;
  const pick = sceneFacts[scene]?.got ?? (isMovie(image) ? 'video' : 'image');
  const scenes = scratch.scenes.with(scene, { start: before.start, end: before.end, pick, image, motion });
  // A card beside the new picture may now show that one.
  return {
    ...withReel(source, build),
    scratch: { ...scratch, ai: true, scenes: withCardWords(scenes, build.words) },
  };
}
