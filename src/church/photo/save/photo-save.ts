/** Turns a plan into a video in the source library. */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { markAiCopy } from '#ai/made/made-store.ts';
import type { AskerEvent } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import { isFile } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { unlessAborted } from '#kit/time-limit.ts';
import { fingerprintFile } from '#projects/fingerprint.ts';
import { failed } from '#shared/answer.ts';
import type { ChurchDeps } from '../../hub/church-deps.ts';
import { droppedPathOk } from '../../hub/dropped-path.ts';
import { checkPlan, isPositive, isSecond, isSide } from '../../photo-stage/plan/check-plan.ts';
import type { PhotoLook } from '../../photo-stage/plan/photo-look.ts';
import { PLAN_MAX_SECONDS, type StagePlan } from '../../photo-stage/plan/stage-plan.ts';
import { discard } from '../files.ts';
import type { StageHost } from '../host/stage-host.ts';
import { isBgmId, musicPathOf } from '../music.ts';
import type { Fields, PhotoRun, PhotoRuns } from '../photo-runs.ts';
import type { PhotoFailure, PhotoProgress } from '../requests.ts';
import type { PhotoTools } from '../tools.ts';
import { bakeCopyOf } from './bake-copy.ts';
import { type FrameWish, frameSetFor } from './frame-sets.ts';
import { koreanLine, type SaveStep } from './log-line.ts';
import { mixSound } from './sound-mix.ts';

export type SaveDeps = Pick<
  ChurchDeps,
  'log' | 'jobBoard' | 'keepAwake' | 'heavyLock' | 'bgmReady' | 'persistMoved' | 'videoPayload' | 'aiParts'
>;

/** Causes by the bake's code word. */
const CAUSES = new Map<string, 'disk-full' | 'window-gone'>([
  ['disk-full', 'disk-full'],
  ['render-gone', 'window-gone'],
]);

/** State of a save in progress. */
interface Save {
  run: PhotoRun;
  plan: StagePlan;
  bgmId: unknown;
  signal: AbortSignal;
  tell(progress: PhotoProgress): void;
  step: SaveStep;
  /** Folders of the frames that this save has created. */
  newSets: string[];
}

const outputsOf = ({ workDir }: PhotoRun) => ({
  baked: join(workDir, 'stage.mp4'),
  mixed: join(workDir, 'stage-sound.mp4'),
});

/** Another clip may have the path by now. */
const isStillThere = async ({ path, fingerprint }: PhotoLook) =>
  (await droppedPathOk(path)) && (await fingerprintFile(path).catch(() => null)) === fingerprint;

/**
 * Photos are baked from the run's copy, but a clip's frames and sound come from the original file, which must still
 * exist.
 */
async function missingOf(used: { id: string }[], run: PhotoRun): Promise<PhotoFailure | null> {
  const missing: string[] = [];
  for (const file of new Set(used.map(({ id }) => id))) {
    const look = run.files.get(file)!;
    if (!(await (look.kind === 'video' ? isStillThere(look) : isFile(look.normPath)))) missing.push(file);
  }
  return missing.length > 0 ? { ok: false, reason: 'missing', missing } : null;
}

export function createPhotoSave(
  deps: SaveDeps,
  runs: PhotoRuns,
  tools: PhotoTools,
  host: Pick<StageHost, 'bake'>,
) {
  /** Videos that a save has added to the library, by the token with which they can be removed again. */
  const dropTokens = new Map<string, string>();

  /**
   * A stop ends the wait for the lock at once. Work that has begun is always awaited, so that it can remove its files.
   */
  const lockUnlessAborted = <Result>(signal: AbortSignal, work: () => Promise<Result>) =>
    new Promise<Result>((resolve, reject) => {
      signal.throwIfAborted();
      const giveUp = () => reject(signal.reason);
      signal.addEventListener('abort', giveUp);
      const inTurn = () => {
        signal.removeEventListener('abort', giveUp);
        signal.throwIfAborted();
        return work();
      };
      deps.heavyLock(inTurn).then(resolve, reject);
    });

  async function makeFilm(
    save: Save,
  ): Promise<{ ok: true; path: string; musicBaked: boolean; music?: string | null } | PhotoFailure> {
    const { run, signal, tell } = save;
    const { baked, mixed } = outputsOf(run);
    const onProgress = (ratio: number) => tell({ stage: 'scene', done: Math.round(100 * ratio), total: 100 });
    onProgress(0);
    const { plan, assets } = await bakeCopyOf(save.plan, run, async (wish) => {
      const set = await frameSetFor(wish, { tools, workDir: run.workDir, signal });
      if (set.isNew) save.newSets.push(set.dir);
      return set;
    });

    save.step = 'scene';
    const bake = await host.bake({ run, plan, assets, out: baked, signal, onProgress });
    signal.throwIfAborted();
    if (!bake.ok) {
      if (bake.reason !== 'failed') return bake;
      const why = bake.step ? `${bake.why}:${bake.step}` : bake.why;
      deps.log('church', `${koreanLine('scene', new Error('stage'))} (${why})`);
      return { ok: false, reason: 'failed', cause: CAUSES.get(bake.why) };
    }
    if (!plan.sound?.length) return { ok: true, path: baked, musicBaked: false };

    // The bake takes minutes. If a clip was deleted meanwhile, the mix would treat it as one without sound.
    const missing = await missingOf(plan.sound, run);
    if (missing) return missing;
    save.step = 'join';
    tell({ stage: 'join', done: 0, total: 1 });
    const music = await unlessAborted(musicPathOf(save.bgmId, deps), signal);
    const clips = plan.sound.map((clip) => ({ ...clip, id: run.files.get(clip.id)!.path }));
    const sounds = { video: baked, clips, music, musicId: String(save.bgmId), out: mixed };
    const mix = await mixSound(sounds, tools, signal);
    tell({ stage: 'join', done: 1, total: 1 });
    return {
      ok: true,
      path: mixed,
      musicBaked: mix.music || !isBgmId(save.bgmId),
      music: mix.music ? music : null,
    };
  }

  async function store({ path, music }: { path: string; music?: string | null }) {
    const stored = await deps.persistMoved(path);
    // The project doesn't name music that its video already contains, so the video carries the AI label of a track.
    const made = music && deps.aiParts()?.made;
    if (made) await markAiCopy(made, { sourcePath: music, copyPath: stored.filePath });
    const video = await deps.videoPayload(stored);
    if (stored.reused) {
      // Another project may now use this copy, so it must not be removed any more.
      for (const [token, held] of dropTokens) if (held === stored.filePath) dropTokens.delete(token);
      return { video };
    }
    const dropToken = randomUUID();
    dropTokens.set(dropToken, stored.filePath);
    return { video, dropToken };
  }

  async function makeVideo(
    { runId, plan: given, music }: Fields,
    signal: AbortSignal,
    tell: (progress: PhotoProgress) => void,
  ) {
    const run = runs.runOf(runId);
    const checked = run && checkPlan(given, run.files);
    if (!run || !checked) return failed('failed');
    const { plan, sound } = checked;
    const missing = await missingOf([...plan.scenes.flatMap(({ media }) => media), ...sound], run);
    if (missing) return missing;

    const save: Save = { run, plan, bgmId: music, signal, tell, step: 'frames', newSets: [] };
    try {
      const film = await deps.keepAwake.during('render', () =>
        lockUnlessAborted(signal, () => makeFilm(save)),
      );
      signal.throwIfAborted();
      if (!film.ok) return film;
      save.step = 'store';
      const stored = await store(film);
      // The frames are kept for the next save only when this one succeeded.
      save.newSets = [];
      return { ok: true as const, musicBaked: film.musicBaked, ...stored };
    } catch (error) {
      if (!signal.aborted) deps.log('church', koreanLine(save.step, error));
      throw error;
    } finally {
      await discard(...Object.values(outputsOf(run)), ...save.newSets);
    }
  }

  return {
    render: (fields: Fields, event: AskerEvent) =>
      runs.asJob(event, (signal) =>
        deps.jobBoard.track({ kind: 'render' }, (job) =>
          makeVideo(fields, signal, (progress) => {
            if (progress.stage === 'scene') deps.jobBoard.progress(job, { percent: progress.done });
            pushToAsker(event, 'church:photo-progress', progress);
          }),
        ),
      ),

    clipFrames: ({ runId, id, start, seconds, width, height }: Fields, event: AskerEvent) =>
      runs.asJob(event, async (signal) => {
        const run = runs.runOf(runId);
        const isSpan = isSecond(start) && isPositive(seconds, PLAN_MAX_SECONDS);
        const isClip = run?.files.get(id as string)?.kind === 'video';
        if (!run || !isClip || !isSpan || !isSide(width) || !isSide(height)) return failed('failed');
        const { path, fingerprint } = run.files.get(id as string)!;
        const wish = { path, fingerprint, start, seconds, width, height } as FrameWish;
        const missing = await missingOf([{ id: id as string }], run);
        if (missing) return missing;
        try {
          const set = await lockUnlessAborted(signal, () =>
            frameSetFor(wish, { tools, workDir: run.workDir, signal }),
          );
          if (signal.aborted && set.isNew) await discard(set.dir);
          signal.throwIfAborted();
          return { ok: true as const, count: set.count };
        } catch (error) {
          if (!signal.aborted) deps.log('church', koreanLine('frames', error));
          throw error;
        }
      }),

    async dropVideo({ token }: Fields) {
      const path = dropTokens.get(token as string);
      dropTokens.delete(token as string);
      if (path) await rm(path, { force: true });
      return { ok: true as const, dropped: path !== undefined };
    },
  };
}
