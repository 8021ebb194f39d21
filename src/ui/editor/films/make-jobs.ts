// Exports from the editor. The user chooses the file's place first, and can then go on editing.

import type { QxDesktop } from '#bridge/contract.ts';
import type { MovedOutput } from '#exports/batch/requests.ts';
import { aborted } from '#kit/stoppable.ts';
import { failureDetail } from '#shared/failure-detail.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { ClipState } from '#shared/project/clip-digest.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderKind, ShownProgress } from '#ui/features/jobs/job-lines.ts';
import { createStore, type Readable } from '#ui/kit/state/store.ts';
import { rejectionText } from '#ui/kit/words/ko-reasons.ts';
import type { BatchWishes } from '#ui/places/steps.ts';
import { MAKE_TEXTS, OFF_TEXTS } from '../controls/ko-editor.ts';
import { duringWork } from '../project/activity.ts';
import type { Editor } from '../project/editor-store.ts';
import { notePress } from '../project/note-press.ts';
import type { FilmTiming } from '../timing/timing.ts';
import { type BakeBridge, createBake, libraryRecord } from './bake.ts';
import { createFilmPlaces, type ExportOptions } from './film-places.ts';

/** The remaining time is estimated only from this percentage on. */
const KNOWN_PERCENT = 3;

export interface OfClip {
  projectId: string;
  clipId: string;
  title: string;
}

interface RunningMake extends OfClip {
  kind: RenderKind;
  progress: ShownProgress | null;
  /** The first progress after the preparations, from which the remaining time is estimated. */
  first: { at: number; percent: number } | null;
  /** Ends the preparation. Null once the film itself is being made. */
  stop: (() => void) | null;
}

interface ExportRequest extends OfClip {
  /** The project when the button was pressed. The film shows the clip as it was then. */
  seen: Project;
  /** The time of the request, which also identifies it. */
  key: number;
  /** Without a ticket, the core asks for the place when the export starts. */
  ticket?: string;
  /** Name of the folder, if it was chosen automatically. */
  folder?: string;
  /** Tells who asked for the film that it is finished, or null when it won't be made. */
  end(film: FinishedMake | null): void;
}

interface FinishedMake extends OfClip, ClipState {
  filePath: string;
  url: string;
  warnings?: readonly string[];
  /** Name of the folder, if the file was saved without a dialog or moved there. */
  folder?: string;
  /** A note that the AI label is missing, or the outcome of the last attempt to move the file. */
  note?: string;
}

interface MakeState {
  running: RunningMake | null;
  /** An export whose clip isn't ready yet, or that was asked for during another one. */
  waiting: ExportRequest | null;
  failure: (OfClip & { kind: RenderKind; detail: string }) | null;
  finished: FinishedMake | null;
  isMoving: boolean;
  /** Name of the folder in which the next export is saved without a dialog. */
  quickFolder: string | null;
  /** `opens`: the user has done nothing else since he pressed for it. */
  preview: (OfClip & { url: string; warnings?: readonly string[]; opens: boolean }) | null;
}

type MakeBridge = Pick<
  QxDesktop['shorts'],
  | 'pickSavePath'
  | 'quickSavePlace'
  | 'quickSaveHold'
  | 'moveOutput'
  | 'renderShort'
  | 'renderPreview'
  | 'onRenderProgress'
  | 'diag'
>;

export interface MakeJobsOptions {
  editor: Editor;
  bridge: () => (BakeBridge & { shorts: MakeBridge }) | undefined;
  timing: FilmTiming;
}

interface ShownClip {
  project: Project;
  clip: Clip | null;
}

interface MakeJobs extends Readable<MakeState> {
  /** Returns the film of a clip, or of the open one, once it is finished; null when it wasn't made. */
  exportOneClip(options?: ExportOptions, shown?: ShownClip): Promise<FinishedMake | null>;
  /** Moves the last exported file to another folder, which is then also used for later exports. */
  moveLastOutput(): Promise<void>;
  /** Call this when something else has moved an exported file. */
  followMove(move: { from: string; to: string; url: string }): void;
  readPlace(): Promise<unknown>;
  renderFullPreview(): Promise<void>;
  /**
   * Returns the export data of the open clip. Throws an error with a message when the clip isn't ready. Returns null
   * when the clip was deleted or `signal` was aborted.
   */
  readyPayload(signal?: AbortSignal, wishes?: Pick<BatchWishes, 'wordsOnly'>): Promise<RenderPayload | null>;
  cancelWaiting(): void;
  /** Hides the outcome of the last export. */
  dismiss(): void;
}

/** Returns why the open clip can't be exported; null when it can. */
export function renderWhy(project: Project, clip: Clip | null): string | null {
  if (!project.source) return OFF_TEXTS.noSource;
  return clip?.segments.length ? null : OFF_TEXTS.noCuts;
}

export function secondsLeft(
  { progress, first }: Pick<RunningMake, 'progress' | 'first'>,
  now: number,
): number | null {
  if (!progress || !first) return null;
  const done = progress.percent - first.percent;
  return done < KNOWN_PERCENT ? null : (((now - first.at) / done) * (100 - progress.percent)) / 1000;
}

function moveOutputOutcome({ filePath, url, folder, same, thumbnail }: MovedOutput): Partial<FinishedMake> {
  const note = same ? MAKE_TEXTS.alreadyThere : thumbnail === 'failed' ? MAKE_TEXTS.stillNotMoved : undefined;
  return { filePath, url, folder, note };
}

export function createMakeJobs({ editor, bridge, timing }: MakeJobsOptions): MakeJobs {
  const store = createStore<MakeState>({
    running: null,
    waiting: null,
    failure: null,
    finished: null,
    isMoving: false,
    quickFolder: null,
    preview: null,
  });
  const bake = createBake(editor, bridge);
  const { readPlace, placeFor } = createFilmPlaces(
    () => bridge()?.shorts,
    (quickFolder) => store.set({ quickFolder }),
  );
  /** True from the button press until a place is chosen. */
  let isAsking = false;
  /** Aborts the waiting export's wait for exact word times. */
  let timingWait: AbortController | undefined;

  const filmable = ({ project, clip }: ShownClip = editor.get()): OfClip | null =>
    clip && !renderWhy(project, clip) ? { projectId: project.id, clipId: clip.id, title: clip.title } : null;

  const reportRenderFailure = (kind: RenderKind, error: unknown, { projectId, clipId, title }: OfClip) => {
    const detail = rejectionText(error, MAKE_TEXTS.unknownFailure);
    store.set({ failure: { projectId, clipId, title, kind, detail } });
    const stack = error instanceof Error ? error.stack : undefined;
    bridge()
      ?.shorts.diag.report({ message: `render ${kind}: ${failureDetail(error)}`, stack })
      .catch(() => {});
  };

  /** Returns the project with the clip prepared for export; null when it was deleted. */
  const readyProject = async ({ projectId, clipId }: OfClip, seen: Project, wishes?: BatchWishes) => {
    const asSeen = await bake.projectAsSeen(projectId, new Map([[clipId, seen]]));
    if (!asSeen?.clips.some(({ id }) => id === clipId)) return null;
    const { project, held } = await bake.prepareClipsForBake(asSeen, [clipId], wishes);
    if (clipId in held) throw new Error(held[clipId]);
    return project;
  };

  /**
   * Prepares a clip, makes its film and shows the progress. Returns null when that failed, when the user stopped the
   * preparation, or when the clip was deleted.
   */
  const render = async <Answer>(
    kind: RenderKind,
    of: OfClip,
    seen: Project,
    run: (shorts: MakeBridge, payload: RenderPayload, project: Project) => Promise<Answer | null>,
  ): Promise<Answer | null> => {
    const { shorts } = bridge()!;
    const preparing = new AbortController();
    const stop = () => preparing.abort();
    store.set({ running: { ...of, kind, progress: null, first: null, stop }, failure: null, finished: null });
    const unsubscribe = shorts.onRenderProgress((progress) => {
      const { running } = store.get();
      // A batch export shows its own progress.
      if (!running || progress.runKey !== undefined) return;
      const { percent } = progress;
      const first = running.first ?? (percent > 0 ? { at: Date.now(), percent } : null);
      store.set({ running: { ...running, progress, first } });
    });
    try {
      // Nobody waits for a request that is under way. Its result is still laid into the project.
      const project = await Promise.race([
        aborted(preparing.signal),
        readyProject(of, seen, { signal: preparing.signal }),
      ]);
      const payload = project && buildPayload(project, of.clipId);
      if (!payload) return null;
      store.set({ running: { ...store.get().running!, stop: null } });
      return await run(shorts, payload, project);
    } catch (error) {
      reportRenderFailure(kind, error, of);
      return null;
    } finally {
      unsubscribe();
      store.set({ running: null });
      poke();
    }
  };

  const run = async ({ ticket, folder, projectId, clipId, title, seen }: ExportRequest) => {
    const of = { projectId, clipId, title };
    const made = await render('one', of, seen, async (shorts, payload, project) => {
      const library = libraryRecord(project, clipId);
      const answer = await shorts.renderShort(payload, { saveTicket: ticket, projectId, library });
      return answer.canceled ? null : { answer, library };
    });
    // After the user has chosen a folder twice, later exports go there automatically.
    void readPlace();
    if (!made) return null;
    const { outputPath: filePath, outputUrl: url, warnings, aiLabel } = made.answer;
    const note = aiLabel === 'failed' ? MAKE_TEXTS.notLabelled : undefined;
    const { digest, choices } = made.library;
    const finished = { ...of, filePath, url, warnings, folder, digest, choices, note };
    const { preview } = store.get();
    // The line of a preview that nobody has opened would hide this film's.
    store.set({ finished, preview: preview?.opens ? preview : null });
    await bake.noteExported(made.library);
    return finished;
  };

  const changeFinished = (filePath: string, change: Partial<FinishedMake>) => {
    const { finished } = store.get();
    if (finished?.filePath === filePath) store.set({ finished: { ...finished, ...change } });
  };

  const setWaiting = (waiting: ExportRequest | null) => {
    timingWait?.abort();
    store.set({ waiting });
  };
  /** A new request replaces the one that is waiting. */
  const ask = (request: ExportRequest): void => {
    const { waiting, running } = store.get();
    if (waiting && waiting !== request) {
      editor.say(MAKE_TEXTS.dropped(waiting.title));
      waiting.end(null);
    } else if (running && !waiting) editor.say(MAKE_TEXTS.next(request.title));
    const isPending = timing.pendingFor(request.projectId, request.clipId);
    const mustWait = isPending || running !== null;
    setWaiting(mustWait ? request : null);
    if (!mustWait) return void run(request).then(request.end);
    if (!isPending) return;
    timingWait = new AbortController();
    const { signal } = timingWait;
    void timing.settled(request.projectId, [request.clipId], signal).then(() => signal.aborted || poke());
  };
  const poke = (): void => {
    const { waiting } = store.get();
    if (waiting) ask(waiting);
  };

  return {
    get: store.get,
    subscribe: store.subscribe,

    async exportOneClip(options = {}, shown = editor.get()) {
      const of = filmable(shown);
      const { project: seen } = shown;
      const shorts = bridge()?.shorts;
      if (!of || !shorts || isAsking) return null;
      isAsking = true;
      const place = await placeFor(of, options)
        .catch((error: unknown) => reportRenderFailure('one', error, of))
        .finally(() => {
          isAsking = false;
        });
      return place ? new Promise((end) => ask({ ...of, seen, key: Date.now(), ...place, end })) : null;
    },

    async moveLastOutput() {
      const { finished, isMoving } = store.get();
      const shorts = bridge()?.shorts;
      if (!finished || !shorts || isMoving) return;
      store.set({ isMoving: true });
      const answer = await shorts.moveOutput({ filePath: finished.filePath }).catch(() => null);
      store.set({ isMoving: false });
      if (answer && 'canceled' in answer) return;
      changeFinished(
        finished.filePath,
        answer?.ok ? moveOutputOutcome(answer) : { note: MAKE_TEXTS.notMoved },
      );
      await readPlace();
    },

    followMove: ({ from, to, url }) => changeFinished(from, { filePath: to, url }),
    readPlace,

    async renderFullPreview() {
      const of = filmable();
      const { project: seen } = editor.get();
      if (!of || !bridge() || store.get().running) return;
      const isDeclined = timing.pendingFor(of.projectId, of.clipId) && !(await timing.confirm());
      if (isDeclined || store.get().running) return;
      const isAwaited = notePress();
      const answer = await render('preview', of, seen, (shorts, payload) =>
        shorts.renderPreview({ ...payload, previewMode: 'full' }),
      );
      if (!answer) return;
      const { previewUrl: url, warnings } = answer;
      store.set({ preview: { ...of, url, warnings, opens: isAwaited() } });
    },

    readyPayload(signal, wishes) {
      const prepare = async () => {
        const of = filmable();
        const { project: seen } = editor.get();
        if (!of) return null;
        // Waiting can take minutes, so the user gets a message.
        if (timing.pendingFor(of.projectId, of.clipId)) editor.say(MAKE_TEXTS.waiting);
        await timing.settled(of.projectId, [of.clipId], signal);
        const project = signal?.aborted ? null : await readyProject(of, seen, { ...wishes, signal });
        return project && buildPayload(project, of.clipId);
      };
      return duringWork('file', () => (signal ? Promise.race([aborted(signal), prepare()]) : prepare()));
    },

    cancelWaiting() {
      store.get().waiting?.end(null);
      setWaiting(null);
    },
    dismiss: () => store.set({ failure: null, finished: null, preview: null }),
  };
}
