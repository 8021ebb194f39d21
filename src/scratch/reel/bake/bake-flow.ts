/** Bakes one reel from a flow's scenes and puts it into the source library. It doesn't create a project. */

import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { flushFile } from '#kit/atomic-file.ts';
import { unlessAborted } from '#kit/time-limit.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import type { BgmStore } from '#media/music/bgm-store.ts';
import { fingerprintFile } from '#projects/fingerprint.ts';
import type { SourceLibrary } from '#projects/sources/source-library.ts';
import { failed } from '#shared/answer.ts';
import { roundTo } from '#shared/numbers.ts';
import { textOf } from '#shared/record.ts';
import type { BakeAnswer, BakeInput, BakeResult, CutSummary } from '#shared/scratch/bake.ts';
import { resolveScratchBgm } from '../../run/materials/music-pick.ts';
import { beatGrid, sfxCues, snapToBeats } from '../cuts/beats.ts';
import { cardsOnPictures, endPictureScene } from '../cuts/card-pictures.ts';
import type { CutInput, CutScene } from '../cuts/cutter.ts';
import { planShots } from '../cuts/plan-shots.ts';
import { bodyFontPath, cardFont, missingLetters } from '../graph/word-card.ts';
import { reelPlan } from '../reel-plan.ts';
import { fitWithBase } from '../voice-fit.ts';
import { buildReel } from './build-reel.ts';
import { checkScenes } from './check-scenes.ts';
import { fetchedHits, pickMusic, trackOf } from './music.ts';
import {
  createPictureReader,
  createSpotFinder,
  preparePictures,
  type SpotDetectors,
  sparePhotos,
} from './pictures.ts';
import type { BakeJob, BakeOptions } from './types.ts';
import { findPauses, measureVoices, scratchFitVoices } from './voices.ts';

const STEM = /^scratch-[A-Za-z0-9_-]{1,100}$/;
const TITLE_CHECKED = 120;

export interface FlowBakeServices extends SpotDetectors {
  /** The folder that contains the folders of all flows. */
  scratchRoot: string;
  sourceLibrary: Pick<SourceLibrary, 'sourceMediaDir' | 'activity' | 'createVideoFilePayload'>;
  resolveMediaBinary: ResolveMediaBinary;
  withHeavyMediaLock<Result>(job: () => Promise<Result>): Promise<Result>;
  /** Returns undefined when music is switched off. */
  bgmStore(): Pick<BgmStore, 'ensure' | 'pathOf'> | undefined;
}

/** Plans the cuts of all scenes. If planning fails, the scenes have no cuts and the reel is drawn without them. */
function scratchShotCuts(input: CutInput, grid: readonly number[], { log }: BakeJob): CutSummary | undefined {
  try {
    const { roles, summary, cuts: planned } = planShots(input);
    const { cuts, onBeat, bounds } = snapToBeats(planned, grid);
    const cues = sfxCues({ cuts, roles, plan: input.plan });
    for (const [index, scene] of input.scenes.entries()) scene.cuts = cuts[index];
    const counts = `cuts ${summary.cuts} avg ${summary.avg} motions ${summary.motions.length} whips ${summary.whips}`;
    log('scratch-cuts', `${counts} beat ${onBeat}/${bounds} sfx ${cues.length}`);
    return { ...summary, onBeat, bounds, cues };
  } catch {
    log('scratch-cuts', 'failed');
    return undefined;
  }
}

function withCardsOnPictures(scenes: readonly CutScene[]): CutScene[] {
  const moved = cardsOnPictures(scenes);
  const end = endPictureScene(moved);
  return end ? moved.with(-1, end) : moved;
}

/** Stores sizes, faces and texts of the pictures on their scenes. */
async function lookAtPictures(
  scenes: readonly CutScene[],
  spares: unknown,
  job: BakeJob,
  detectors: SpotDetectors,
) {
  const readPicture = createPictureReader(job);
  const { newFaceDetector } = detectors;
  // A photo that is shown in one way only would rarely fill the frame if no text in it might be cut off.
  const own = job.plain ? { newFaceDetector, newTextDetector: () => undefined } : detectors;
  const finder = createSpotFinder(own, job);
  try {
    const [spots, found] = await Promise.all([
      preparePictures(scenes, readPicture, job, finder),
      sparePhotos(spares, job.dir, readPicture),
    ]);
    return { spots, spares: found };
  } finally {
    finder.dispose();
  }
}

/**
 * Runs the pass when the lock is free. A stop ends the wait for the lock at once, but a pass that has begun is always
 * awaited.
 */
function inTurn(pass: () => Promise<void>, { withHeavyMediaLock }: FlowBakeServices, signal: AbortSignal) {
  let begun: Promise<void> | undefined;
  const ended = withHeavyMediaLock(() => (begun = pass()));
  return unlessAborted(ended, signal).catch((error) => begun ?? Promise.reject(error));
}

/** Returns a reason for invalid input, and rejects for every other failure. */
export async function bakeFlow(
  input: BakeInput,
  { send, stem = '', bgmId: firstBgmId }: BakeOptions,
  job: BakeJob,
  services: FlowBakeServices,
): Promise<BakeAnswer> {
  const { plain, signal, fontsDir, log } = job;
  const { sourceMediaDir, activity, createVideoFilePayload } = services.sourceLibrary;
  const startedAt = performance.now();
  const projectId = randomUUID();
  const isRebake = STEM.test(stem);

  const checked = await checkScenes(input.scenes, job);
  if (!checked.ok) return checked;
  const scenes = withCardsOnPictures(checked.scenes);
  // Pictures and voices can be examined in parallel until the cuts are planned.
  const looking = lookAtPictures(scenes, input.spares, job, services);
  looking.catch(() => {});
  const hasLengths = await measureVoices(scenes, job);
  signal.throwIfAborted();
  if (!hasLengths) {
    // Waits for the pictures, because they are written into the work folder, which is removed after this.
    await Promise.allSettled([looking]);
    return failed('voice-length');
  }

  const store = services.bgmStore();
  const track = isRebake
    ? trackOf(firstBgmId)
    : await pickMusic(input.mood ?? '', services.scratchRoot, plain);
  const trackReady = resolveScratchBgm(track, async (file) => (await store?.ensure(file)) ?? { ok: false });

  const lengthsNow = () => scenes.map(({ voiceSeconds = 0 }) => voiceSeconds);
  const fit = fitWithBase(lengthsNow(), input.fit, input.voiceTempo);
  const voiceSeconds = plain ? lengthsNow() : await scratchFitVoices(scenes, fit, job);
  const plan = reelPlan(lengthsNow().map((seconds) => ({ voiceSeconds: seconds })));

  const extras: Pick<BakeResult, 'cuts' | 'loudBgm'> = {};
  if (!plain) {
    if (fit.pad > 0) log('scratch-fit', `fit ${input.fit}s pad ${fit.pad}`);
    if (fit.tempo !== 1) log('scratch-fit', `fit ${Number(input.fit) || 0}s tempo ${fit.tempo}`);
    const title = textOf(input.title);
    const missing = missingLetters(title.slice(0, TITLE_CHECKED), fontsDir);
    if (missing > 0) log('scratch-glyphs', `title missing ${missing}`);

    const [{ spares }] = await Promise.all([looking, findPauses(scenes, job)]);

    const file = await unlessAborted(trackReady, signal);
    const fetched = file && track?.remote && store?.pathOf(file);
    const hits = fetched
      ? await fetchedHits(fetched, services.resolveMediaBinary('ffmpeg'), signal)
      : undefined;
    const cuts = scratchShotCuts(
      { scenes, plan, spares },
      file ? beatGrid(file, plan.duration, hits) : [],
      job,
    );
    if (cuts) extras.cuts = cuts;
    if (file) extras.loudBgm = true;
  }

  const { spots } = await looking;
  const outPath = join(sourceMediaDir, `${isRebake ? stem : `scratch-${projectId}`}.mp4`);
  const recipe = { plan, scenes, looks: checked.looks, fontPath: bodyFontPath(fontsDir) };
  await activity.sourceWrite(async () => {
    await mkdir(sourceMediaDir, { recursive: true });
    await inTurn(() => buildReel(recipe, outPath, job, send), services, signal);
    // The project is on the disk soon, and has no other video.
    await flushFile(outPath);
    activity.noteSourceHandedOut(outPath);
  });

  const bgmId = await trackReady;
  const file = await createVideoFilePayload(outPath, { sourceType: 'local-file' });
  const fingerprint = await fingerprintFile(outPath);
  const seconds = roundTo((performance.now() - startedAt) / 1000, 1);
  const music = bgmId ? (track?.remote ? 'remote' : 'bundled') : 'none';
  log('scratch-build', `ok scenes ${scenes.length} reel ${plan.duration}s took ${seconds}s bgm ${music}`);
  const kinds = scenes.map(({ kind }) => kind);
  // A long scene may show other pictures before its card.
  const isCard = ({ kind, cuts = [] }: CutScene) =>
    kind === 'card' && cuts.every((shot) => shot.kind === 'card');
  const words = scenes.map((scene) =>
    scene.word && isCard(scene) && cardFont(scene.word, fontsDir).missing === 0 ? scene.word : null,
  );
  return {
    ok: true,
    projectId,
    file,
    fingerprint,
    reel: plan,
    kinds,
    words,
    voiceSeconds,
    bgmId,
    seconds,
    spots,
    ...extras,
  };
}
