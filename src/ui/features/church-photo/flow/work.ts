// All actions on a photo video being made. This object owns the core's run from the first analysis until it is closed.
import type { PhotoFailure, Refusal } from '#church/photo/requests.ts';
import {
  emptyContent,
  type PhotoCell,
  type PhotoContent,
  TEXT_LIMITS,
} from '#church/photo-stage/plan/photo-content.ts';
import type { PageLook } from '#church/photo-stage/plan/photo-look.ts';
import { PHOTO_TEMPLATES } from '#church/photo-stage/plan/templates.ts';
import type { Project } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { duringWork } from '#ui/editor/project/activity.ts';
import { notePress } from '#ui/editor/project/note-press.ts';
import { answered, church } from '#ui/features/church-thumbs/core-calls.ts';
import { musicTracks } from '#ui/features/sound/music-store.ts';
import { tellFailedPress } from '#ui/kit/popups/failed-press.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { errorText } from '#ui/kit/words/ko-reasons.ts';
import { MUSIC, NOTICES } from '../ko-photo.ts';
import { createJobs } from './jobs.ts';
import { photoProject } from './photo-project.ts';
import { type Recipe, readRecipe } from './recipe.ts';
import { failureNotice, type Notice, orderedCells, planOf, refusalNotice, type WorkState } from './state.ts';

/** The core analyses at most this many files in one request. */
const LOOK_FILES = 100;
const UNSAVED_KEY = 'photo-unsaved';
const readUnsaved = () => asRecord(readKept(UNSAVED_KEY)) ?? {};

/**
 * Each work has its own place, so that none replaces another one that still waits to be resumed. Without a recipe, the
 * work is forgotten.
 */
export const keepUnsaved = (id: string, recipe?: Recipe) =>
  writeKept(UNSAVED_KEY, { ...readUnsaved(), [id]: recipe });

export interface UnsavedWork {
  id: string;
  recipe: Recipe;
}

/** Returns the works of which no film was made. */
export const unsavedWorks = (): UnsavedWork[] =>
  Object.entries(readUnsaved()).flatMap(([id, kept]) => {
    const recipe = readRecipe(JSON.stringify(kept));
    return recipe ? { id, recipe } : [];
  });

const CANCELED: PhotoFailure = { ok: false, reason: 'canceled' };

const pathOf = ({ path, id }: PhotoCell) => path ?? id;

export type Work = ReturnType<typeof createWork>;

export const handed: { work: Work | null } = { work: null };

/** `onSaved` learns whether the film is awaited: the user has done nothing else since he pressed for it. */
export function createWork(onSaved: (project: Project, isAwaited: boolean) => void) {
  const store = createStore<WorkState>({
    templateId: PHOTO_TEMPLATES[0]!.id,
    content: emptyContent(Math.floor(Math.random() * 2 ** 31)),
    looks: [],
    beats: null,
    picked: null,
    job: null,
    notice: null,
  });
  const unsavedId = crypto.randomUUID();
  /** Until then, nothing was made that the user would miss. */
  let isOpen = false;
  let hasLeft = false;
  /** The unsaved work that this one goes on with, while some of its files can't be found. */
  let rescuedId: string | null = null;
  let runId: string | undefined;
  let isClosed = false;
  let isChurchSet = false;
  let measuring: Promise<void> = Promise.resolve();
  const jobs = createJobs(store, () => runId);

  const tell = (notice: Notice | null) => store.set({ notice });
  const isStopped = () => isClosed || store.get().job?.isStopping;

  function edit(change: Partial<PhotoContent>): void {
    isChurchSet ||= 'church' in change;
    const content = { ...store.get().content, ...change };
    store.set({ content });
    if (content.media.length > 0 && !isClosed)
      keepUnsaved(unsavedId, { templateId: store.get().templateId, content });
    jobs.prepareSoon();
  }

  function endRun(): void {
    if (runId) void answered(church().photoClose({ runId }));
    runId = undefined;
  }

  /** Analyses files and returns whether all were processed. `kept` holds the cells of a recipe. */
  async function look(files: readonly string[], kept?: readonly PhotoCell[]): Promise<boolean> {
    const refused: Refusal[] = [];
    /** Another photo may lie at a cell's path by now. */
    const cellOf = ({ path, takenAt }: PageLook) =>
      kept?.find((cell) => pathOf(cell) === path && (!takenAt || (cell.takenAt ?? takenAt) === takenAt));
    const found = new Set<PhotoCell | undefined>();
    const ended = await jobs.run('look', files.length, async (progress) => {
      for (; progress.before < files.length; progress.before += LOOK_FILES) {
        if (isStopped()) return CANCELED;
        const some = files.slice(progress.before, progress.before + LOOK_FILES);
        const answer = await answered(church().photoLook({ files: some, runId, clips: true }));
        if (!answer.ok) return answer;
        runId = answer.runId;
        const photos = answer.photos.filter((photo) => !kept || cellOf(photo));
        for (const photo of photos) found.add(cellOf(photo));
        refused.push(...answer.refused);
        const { looks, content } = store.get();
        const isNew = ({ file }: PageLook) => content.media.every(({ id }) => id !== file);
        const cells = photos.filter(isNew).map((photo) => ({
          ...cellOf(photo),
          id: photo.file,
          path: photo.path === photo.file ? undefined : photo.path,
          kind: photo.kind,
          // The time of a clip depends on the computer's time zone.
          takenAt: (photo.kind === 'photo' && photo.takenAt) || undefined,
        }));
        const seen = new Set(photos.map(({ file }) => file));
        store.set({ looks: [...looks.filter(({ file }) => !seen.has(file)), ...photos] });
        if (cells.length > 0) edit({ media: [...content.media, ...cells] });
      }
      const gone = kept?.filter((cell) => !found.has(cell)).map(pathOf) ?? [];
      const unnamed = gone.filter((path) => refused.every(({ file }) => file !== path));
      refused.push(...unnamed.map((file) => ({ file, reason: 'unreadable' }) as const));
      return { ok: true } as const;
    });
    // The user may have left the screen before the first analysis opened its run.
    if (isClosed) endRun();
    if (ended) tell(ended.ok ? refusalNotice(refused, kept !== undefined) : failureNotice(ended, 'look'));
    return ended?.ok === true && !isClosed;
  }

  async function add(files: readonly string[]): Promise<boolean> {
    if (files.length === 0) return false;
    const before = store.get().content.media.length;
    // Only the core can tell whether a file is in the video: the next memory card has files with the same paths.
    if (!(await look([...new Set(files)]))) return false;
    const { content, notice } = store.get();
    if (content.media.length > before || notice) return true;
    tell({ text: NOTICES.already });
    return false;
  }

  function chooseMusic(bgmId: string | null): void {
    store.set({ beats: null });
    edit({ bgmId });
    const bpm = musicTracks.get().find(({ id }) => id === bgmId)?.bpm;
    if (!bgmId || !bpm) return;
    measuring = answered(church().photoBeat({ bgmId })).then((answer) => {
      if (answer.ok && answer.first !== null && store.get().content.bgmId === bgmId)
        store.set({ beats: { bpm, first: answer.first } });
    });
  }

  /** Returns the new project. */
  async function bake(state: WorkState): Promise<Project | Notice> {
    const { content } = state;
    const plan = planOf(state)!;
    const baked = isStopped()
      ? CANCELED
      : await answered(church().photoRender({ runId: runId!, plan, music: content.bgmId }));
    if (!baked.ok) return failureNotice(baked, 'save');

    jobs.show({ stage: 'project', endsAt: null });
    const { video, musicBaked, dropToken } = baked;
    const id = crypto.randomUUID();
    let failure: string | null = null;
    try {
      const known = await qxDesktop!.project.fingerprint({ path: video.path });
      const fingerprint = 'fingerprint' in known ? known.fingerprint : '';
      const film = { video, fingerprint, seconds: plan.total, musicBaked };
      const project = photoProject(film, content, id, new Date().toISOString());
      if ((await qxDesktop!.project.create({ id, name: project.name, project })).ok) return project;
    } catch (error) {
      failure = errorText(error);
    }
    if (dropToken) await answered(church().photoRenderDrop({ token: dropToken }));
    return { text: failure ?? NOTICES.noProject, failed: true };
  }

  /** Returns whether the work could be opened, even when all of its files are missing. */
  async function fill({ templateId, content }: Recipe, tracks: readonly { id: string }[]): Promise<boolean> {
    const { media, bgmId } = content;
    store.set({ templateId });
    edit({ ...content, media: [] });
    const files = [...new Set(media.map(pathOf))];
    if (!(await look(files, media))) return false;

    const isMusicGone = bgmId !== null && !tracks.some(({ id }) => id === bgmId);
    chooseMusic(isMusicGone ? null : bgmId);
    const { notice } = store.get();
    const text = [notice?.text, MUSIC.gone].filter(Boolean).join('. ');
    if (isMusicGone) tell({ ...notice, text, failed: true });
    return true;
  }

  async function keepRecipe(projectId: string, state: WorkState): Promise<void> {
    // Saved in the order of the video, because the first photo becomes the cover.
    const content = { ...state.content, media: orderedCells(state) };
    const json = JSON.stringify({ templateId: state.templateId, content });
    const { ok } = await answered(church().photoRecipeSave({ projectId, json }));
    // What the user has changed meanwhile isn't in the film, so it stays in the list.
    if (!ok || store.get().content !== state.content) return;
    keepUnsaved(unsavedId);
    if (rescuedId) keepUnsaved(rescuedId);
  }

  /** The screen was left. A film that is being made goes on. */
  function close(): void {
    hasLeft = true;
    const { job } = store.get();
    if (job && job.stage !== 'look') return;
    isClosed = true;
    if (!isOpen) keepUnsaved(unsavedId);
    if (!runId) jobs.stop();
    endRun();
  }

  return {
    store,
    tell,
    edit,
    add,
    chooseMusic,
    stop: jobs.stop,

    /** From now on, the work stays in the list of unsaved ones until a film was made of it. */
    open(): void {
      isOpen = true;
    },

    /**
     * Goes on with a work of which no film was made. Whatever can't be found of it may only have been moved, so
     * it then stays in the list as it was.
     */
    async resume({ id, recipe }: UnsavedWork): Promise<boolean> {
      if (!(await fill(recipe, await musicTracks.reload()))) return false;
      if (store.get().content.media.length === recipe.content.media.length) keepUnsaved(id);
      else {
        rescuedId = id;
        keepUnsaved(unsavedId);
      }
      return true;
    },

    async reopen(projectId: string): Promise<boolean> {
      const [loaded, tracks] = await Promise.all([
        answered(church().photoRecipeLoad({ projectId })),
        musicTracks.reload(),
      ]);
      const recipe = loaded.ok ? readRecipe(loaded.json) : null;
      if (!recipe) {
        tell({ text: NOTICES.unopened, failed: true });
        return false;
      }
      if (!(await fill(recipe, tracks))) return false;
      keepUnsaved(unsavedId);
      return true;
    },

    /**
     * Fills in the church's name from the profile, which may load late. It never replaces typed text or a recipe's
     * value.
     */
    offerChurch(name: string): void {
      if (name && !isChurchSet) edit({ church: name.slice(0, TEXT_LIMITS.church) });
    },

    chooseTemplate(templateId: string): void {
      if (templateId === store.get().templateId) return;
      store.set({ templateId });
      edit({ palette: 0 });
    },

    pick(picked: string | null): void {
      store.set({ picked });
      jobs.prepareSoon();
    },

    editCell(id: string, change: Partial<PhotoCell>): void {
      edit({
        media: store.get().content.media.map((cell) => (cell.id === id ? { ...cell, ...change } : cell)),
      });
    },

    remove(id: string): void {
      const { content, picked } = store.get();
      if (picked === id) store.set({ picked: null });
      edit({ media: content.media.filter((cell) => cell.id !== id) });
    },

    move(id: string, to: string): void {
      const media = orderedCells(store.get());
      const [from, place] = [id, to].map((wanted) => media.findIndex((cell) => cell.id === wanted));
      if (from === place) return;
      media.splice(place!, 0, ...media.splice(from!, 1));
      edit({ media, reordered: true });
    },

    async save(): Promise<void> {
      const isAwaited = notePress();
      const made = await jobs.run('scene', 100, () =>
        duringWork('film', async () => {
          await measuring;
          const state = store.get();
          const told = await bake(state);
          if ('clips' in told) await keepRecipe(told.id, state);
          return told;
        }),
      );
      if (made && 'clips' in made) onSaved(made, isAwaited());
      else if (hasLeft && made) tellFailedPress(made.text);
      else if (made) tell(made);
      if (hasLeft) close();
    },

    close,
  };
}
