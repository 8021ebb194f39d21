// Finds the files for the photos and clips that a script names by number.
import type { ScenePick, SpareKind } from '#shared/scratch/plan.ts';
import { type SceneClip, SPARES_MAX } from '#shared/scratch/run.ts';
import { isUsed, type ScratchPhoto, type ScratchVideo } from '../asking/input.ts';
import { sellsThings, templateOf } from '../ko-templates.ts';
import { isJunkTag, type PagePlan, type SceneSource, type ScratchPlanned } from '../plan/planned.ts';

/** In the order of the request's photos. */
type Photos = readonly (ScratchPhoto | undefined)[];

function namedPhoto(
  source: SceneSource | null | undefined,
  pick: ScenePick,
  ofScene?: number,
): number | undefined {
  if (source?.kind === 'photo') return source.index;
  if (source?.kind === 'place') return source.photo;
  return pick === 'photo' ? ofScene : undefined;
}

export function scenePhotoPaths({ plan, picks, source }: ScratchPlanned, photos: Photos): (string | null)[] {
  const named = plan.scenes.map(({ photo }, at) => namedPhoto(source?.[at], picks[at]!, photo));
  const used = [...photos.keys()].filter((index) => photos[index] && isUsed(photos[index]));
  const tags = plan.photoTags;
  const anyPhoto = (isPrice: boolean) => {
    if (!tags) return used[0] ?? 0;
    if (isPrice) return used.find((index) => tags[index] === 'item');
    const fit = used.filter((index) => !isJunkTag(tags[index]));
    return fit.find((index) => !named.includes(index)) ?? fit[0];
  };
  return plan.scenes.map(({ card }, at) => {
    const index = named[at] ?? (picks[at] === 'photo' ? anyPhoto(card?.kind === 'price') : undefined);
    return photos[index ?? -1]?.path ?? null;
  });
}

export function sceneClips(
  { picks, source }: ScratchPlanned,
  videos: readonly ScratchVideo[],
): (SceneClip | null)[] {
  const byVideo = videos.map(({ path, clips }) =>
    clips.map(
      ({ start, end, focus }): SceneClip => ({ path, start, end, ...(focus !== undefined && { focus }) }),
    ),
  );
  const named = picks.map((pick, at) => {
    const from = source?.[at];
    return pick === 'own-video' && from?.kind === 'clip' ? byVideo[from.video]?.[from.clip] : undefined;
  });
  const free = byVideo.flat().filter((clip) => !named.includes(clip));
  return picks.map((pick, at) => {
    const clip = pick === 'own-video' ? (named[at] ?? free.shift()) : undefined;
    return clip?.path ? clip : null;
  });
}

/** Returns photos that no scene shows. They are used for cuts inside scenes. */
export function sparePhotos(plan: PagePlan, photos: Photos, scenePaths: readonly (string | null)[]) {
  const template = templateOf(plan.template);
  const allowed = {
    lifestyle: true,
    screen: template?.subject === 'app',
    product: template && sellsThings(template),
  };
  const spares: { photo: string; kind: SpareKind }[] = [];
  for (const [index, photo] of photos.entries()) {
    if (!photo?.path || !isUsed(photo) || isJunkTag(plan.photoTags?.[index])) continue;
    const { path, kind = 'lifestyle' } = photo;
    const isTaken = scenePaths.includes(path) || spares.some((spare) => spare.photo === path);
    if (!isTaken && kind !== 'banner' && kind !== 'detail' && allowed[kind])
      spares.push({ photo: path, kind });
  }
  return spares.slice(0, SPARES_MAX);
}
