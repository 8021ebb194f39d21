/** Handles the requests of photo videos. */
import { join } from 'node:path';
import type { AskerEvent } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import { fingerprintFile } from '#projects/fingerprint.ts';
import { failed } from '#shared/answer.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import { droppedPathOk } from '../hub/dropped-path.ts';
import type { PageLook, PhotoLook } from '../photo-stage/plan/photo-look.ts';
import type { StageHost } from './host/stage-host.ts';
import { lookPhotos } from './look/photo-look.ts';
import { CLIP_EXTENSIONS, kindOfFile, LOOK_MAX_FILES, PHOTO_EXTENSIONS } from './media-kinds.ts';
import { firstBeatOf } from './music.ts';
import { createRecipeStore } from './photo-recipes.ts';
import { createPhotoRuns, type Fields, type PhotoRun } from './photo-runs.ts';
import type { Refusal } from './requests.ts';
import { createPhotoSave, type SaveDeps } from './save/photo-save.ts';
import type { PhotoTools } from './tools.ts';

export type PhotoDeps = SaveDeps &
  Pick<
    ChurchDeps,
    | 'userDataDir'
    | 'makeTempDir'
    | 'removeTempFor'
    | 'mediaUrl'
    | 'pickVideos'
    | 'findFaces'
    | 'findPerson'
    | 'projectIds'
  >;

const isFileList = (files: unknown): files is string[] =>
  Array.isArray(files) &&
  files.length > 0 &&
  files.length <= LOOK_MAX_FILES &&
  [...files].every((file) => typeof file === 'string');

async function sortOut(files: string[], takesClips: boolean) {
  const passed: string[] = [];
  const refused: Refusal[] = [];
  for (const file of files) {
    const kind = kindOfFile(file);
    if (!(await droppedPathOk(file))) refused.push({ file, reason: 'unreadable' });
    else if (kind === 'photo' || (kind && takesClips)) passed.push(file);
    else refused.push({ file, reason: 'kind' });
  }
  return { passed, refused };
}

/**
 * Another photo may have the same path later, such as the first one on the next memory card. It gets a name of its own in
 * the run. A photo that was only edited meanwhile replaces the earlier one.
 */
function namedIn(run: PhotoRun, look: PhotoLook): PhotoLook {
  const isOther = (known: PhotoLook | undefined) =>
    known && known.fingerprint !== look.fingerprint && !(look.takenAt && known.takenAt === look.takenAt);
  let file = look.path;
  for (let number = 2; isOther(run.files.get(file)); number += 1) file = `${look.path} (${number})`;
  return { ...look, file };
}

/** Returns the looks of files that the run already has. */
async function knownIn(run: PhotoRun, paths: readonly string[]): Promise<Map<string, PhotoLook>> {
  const known = new Map<string, PhotoLook>();
  const looks = [...run.files.values()];
  for (const path of paths.filter((each) => looks.some((look) => look.path === each))) {
    const fingerprint = await fingerprintFile(path).catch(() => null);
    const look = looks.find((each) => each.path === path && each.fingerprint === fingerprint);
    if (look) known.set(path, look);
  }
  return known;
}

export function createPhotoFiles(deps: PhotoDeps, tools: PhotoTools, host: Pick<StageHost, 'bake'>) {
  const { findFaces, findPerson, mediaUrl } = deps;
  const runs = createPhotoRuns(deps);
  const recipes = createRecipeStore(join(deps.userDataDir, 'church', 'photo-recipes'));
  let hasSwept = false;

  function forPage({ fingerprint: _, normPath: __, thumbPath, video, ...look }: PhotoLook): PageLook {
    const shown: PageLook = { ...look, thumbUrl: mediaUrl(thumbPath) };
    if (video) {
      const { proxy, ...facts } = video;
      shown.video = { ...facts, proxyUrl: mediaUrl(proxy) };
    }
    return shown;
  }

  function thumbOf(file: unknown): string | undefined {
    const look = runs.current()?.files.get(file as string);
    return look?.kind === 'photo' ? look.thumbPath : undefined;
  }

  return {
    ...createPhotoSave(deps, runs, tools, host),
    isBusy: runs.isBusy,
    quit: runs.quit,
    idle: runs.idle,

    async pick({ clips }: Fields) {
      const extensions = [...PHOTO_EXTENSIONS, ...(clips === true ? CLIP_EXTENSIONS : [])];
      const filters = [{ name: '사진', extensions }];
      const picked = await deps.pickVideos({ title: '사진 고르기', several: true, filters });
      const files = picked.canceled ? [] : picked.filePaths.filter(Boolean);
      return files.length > 0 ? { ok: true as const, files } : ({ ok: false, canceled: true } as const);
    },

    look: ({ files, runId, clips }: Fields, event: AskerEvent) =>
      runs.asJob(event, async (signal) => {
        const open = runs.runOf(runId);
        if (!isFileList(files) || (runId !== undefined && !open)) return failed('failed');
        const run = open ?? (await runs.openRun());
        try {
          const { passed, refused } = await sortOut(files, clips === true);
          const onProgress = (done: number) =>
            pushToAsker(event, 'church:photo-progress', {
              stage: 'look',
              done: refused.length + known.size + done,
              total: files.length,
            });
          const { workDir, nextNumber: firstNumber } = run;
          const known = await knownIn(run, passed);
          const seen = await lookPhotos({
            files: passed.filter((file) => !known.has(file)),
            firstNumber,
            onProgress,
            tools,
            workDir,
            signal,
            findFaces,
            findPerson,
          });
          signal.throwIfAborted();
          const photos = seen.photos.map((look) => namedIn(run, look));
          for (const look of photos) run.files.set(look.file, look);
          run.nextNumber += photos.length;
          return {
            ok: true as const,
            runId: run.id,
            photos: [...known.values(), ...photos].map(forPage),
            refused: [...refused, ...seen.refused],
          };
        } catch (error) {
          if (!open) await runs.endRun();
          throw error;
        }
      }),

    beat: async ({ bgmId }: Fields) => ({ ok: true as const, first: await firstBeatOf(bgmId, deps, tools) }),

    async cancel() {
      runs.cancel();
      return { ok: true as const };
    },
    close: async ({ runId }: Fields) => ({ ok: true as const, closed: await runs.close(runId) }),

    async recipeSave({ projectId, json }: Fields) {
      await recipes.save(projectId, json, thumbOf);
      return { ok: true as const };
    },

    async recipes() {
      const live = hasSwept ? null : await deps.projectIds().catch(() => null);
      // The project store also returns an empty list when it can't read its folder, so an empty list is ignored.
      if (live?.length) {
        hasSwept = true;
        await recipes.sweep(live);
      }
      return { ok: true as const, recipes: await recipes.list() };
    },

    async recipeLoad({ projectId }: Fields) {
      const json = await recipes.load(projectId);
      return json === null ? failed('failed') : { ok: true as const, json };
    },
  };
}
