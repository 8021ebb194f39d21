/**
 * Limits a run to files that the user picked or that lie in the flow's folder, because the page isn't trusted with
 * paths.
 */
import { join } from 'node:path';
import { isChurch } from '#shared/edition.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { SCENES_MAX } from '#shared/scratch/plan.ts';
import { SPARES_MAX } from '#shared/scratch/run.ts';
import { scratchFileIn } from '../intake/flow-files.ts';
import { allPicked, type PickedPaths, pickedPhoto } from '../intake/picked-paths.ts';
import { creditBeside } from '../run/materials/place.ts';

/** Whether a scene names a video that the user has picked and that is no longer there. */
export async function hasMovedVideo(payload: unknown, { scratchPickedVideos }: PickedPaths) {
  const clips = listOf(asRecord(payload)?.scenes).map((scene) => asRecord(asRecord(scene)?.clip));
  const named = clips.flatMap((clip) => (scratchPickedVideos.has(`${clip?.path}`) ? clip!.path : []));
  return (await allPicked(scratchPickedVideos, named)).length < named.length;
}

export async function narrowRun(payload: unknown, dir: string, picked: PickedPaths) {
  const body = asRecord(payload) ?? {};
  const isFull = !isChurch();
  const picks = [...listOf(body.picks)];
  const photoOf = (path: unknown) => pickedPhoto(picked.scratchPickedPhotos, path);
  const isThere = async (name: unknown) => isFull && (await scratchFileIn(dir, name)) !== null;

  async function sceneOf(value: unknown, at: number) {
    const scene = asRecord(value) ?? {};
    const clip = asRecord(scene.clip);
    const clipPath = await pickedPhoto(picked.scratchPickedVideos, clip?.path);
    const preview = (await isThere(scene.preview)) ? scene.preview : undefined;
    // When a picture that the user has seen is missing, the scene gets a text card. A new picture would have to be paid
    // for again.
    if (isFull && scene.preview && !preview && at < picks.length) picks[at] = 'card';
    return {
      ...scene,
      photo: await photoOf(scene.photo),
      clip: clipPath && { ...clip, path: clipPath },
      preview,
      credit: preview && (await creditBeside(join(dir, preview as string))),
      voicePreview: (await isThere(asRecord(scene.voicePreview)?.file)) ? scene.voicePreview : undefined,
    };
  }
  const spareOf = async (spare: unknown) => ({
    photo: await photoOf(asRecord(spare)?.photo),
    kind: asRecord(spare)?.kind,
  });

  // One scene more than allowed is kept, so that the request is refused and not shortened.
  const scenes = await Promise.all(
    listOf(body.scenes)
      .slice(0, SCENES_MAX + 1)
      .map(sceneOf),
  );
  const drawn = [];
  for (const entry of listOf(body.drawn)) {
    const file = asRecord(entry)?.file;
    // A stock photo stays in its scene, which names the photographer.
    const isOffered = (await isThere(file)) && !(await creditBeside(join(dir, file as string)));
    if (file === undefined || isOffered) drawn.push(entry);
  }
  return {
    ...body,
    picks,
    scenes,
    drawn,
    check: isFull && body.check === true,
    productRefs: isFull ? await allPicked(picked.scratchPickedPhotos, listOf(body.productRefs)) : [],
    spares: isFull ? await Promise.all(listOf(body.spares).slice(0, SPARES_MAX).map(spareOf)) : [],
  };
}
