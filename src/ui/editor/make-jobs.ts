// Making films from the editor: the place is asked at the press, then the film is made while editing goes on.

import type { QxDesktop } from '#bridge/contract.ts';
import { applyPauseRules } from '#editing/cuts/pause-batch.ts';
import { failureDetail } from '#shared/failure-detail.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { normalizeProject } from '#shared/project/project-normalize.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Clip, newId, type Project } from '#shared/project/project-types.ts';
import type { RenderKind, ShownProgress } from '#ui/features/jobs/job-lines.ts';
import { errorText } from '#ui/kit/ko-reasons.ts';
import { createStore, type Readable } from '#ui/kit/store.ts';
import { runRenderSteps } from './clip-steps.ts';
import type { Editor } from './editor-store.ts';
import { MAKE_TEXTS, OFF_TEXTS } from './ko-editor.ts';

/** Levels of a long source take a while to measure the first time. */
const LEVELS_MS = { least: 20_000, perSourceSecond: 50 } as const;
/** So much has to be done before its pace tells anything. */
const KNOWN_PERCENT = 3;

interface OfClip {
  projectId: string;
  clipId: string;
  title: string;
}

export interface RunningMake extends OfClip {
  kind: RenderKind;
  progress: ShownProgress | null;
  /** The first progress, from which the time left is reckoned. */
  first: { at: number; percent: number } | null;
}

export interface ExportRequest extends OfClip {
  /** When it was asked; also its identity. */
  key: number;
  /** Without one the core asks for the place when it renders. */
  ticket?: string;
}

export interface MakeState {
  running: RunningMake | null;
  /** An export whose clip is not ready yet. */
  waiting: ExportRequest | null;
  failure: (OfClip & { kind: RenderKind; detail: string }) | null;
  finished: (OfClip & { filePath: string; url: string; warnings?: readonly string[] }) | null;
  preview: (OfClip & { url: string }) | null;
}

type MakeBridge = Pick<
  QxDesktop['shorts'],
  'pickSavePath' | 'renderShort' | 'renderPreview' | 'onRenderProgress' | 'getAudioLevels' | 'diag'
>;

export interface MakeJobsOptions {
  editor: Editor;
  bridge: () => { shorts: MakeBridge; project: Pick<QxDesktop['project'], 'load' | 'save'> } | undefined;
  now?: () => number;
  /** Whether the times of a clip's words are still being measured. */
  pendingFor?: (clipId: string) => boolean;
}

export interface MakeJobs extends Readable<MakeState> {
  /** `replace`: the clip's earlier film, to be overwritten without a question. */
  exportOneClip(options?: { replace?: string }): Promise<void>;
  renderFullPreview(): Promise<void>;
  /** Runs the waiting export as soon as its clip is ready. */
  poke(): void;
  cancelWaiting(): void;
  /** Takes away what is told of the last film. */
  dismiss(): void;
}

/** What keeps the open clip from being rendered. */
export function renderWhy(project: Project, clip: Clip | null): string | null {
  if (!project.source) return OFF_TEXTS.noSource;
  return clip?.segments.length ? null : OFF_TEXTS.noCuts;
}

export function secondsLeft({ progress, first }: RunningMake, now: number): number | null {
  if (!progress || !first) return null;
  const done = progress.percent - first.percent;
  return done < KNOWN_PERCENT ? null : (((now - first.at) / done) * (100 - progress.percent)) / 1000;
}

export function createMakeJobs({
  editor,
  bridge,
  now = Date.now,
  pendingFor = () => false,
}: MakeJobsOptions): MakeJobs {
  const store = createStore<MakeState>({
    running: null,
    waiting: null,
    failure: null,
    finished: null,
    preview: null,
  });
  /** From the press until the place is chosen. */
  let isAsking = false;

  const openClip = (): OfClip | null => {
    const { project, clip } = editor.get();
    return clip && !renderWhy(project, clip)
      ? { projectId: project.id, clipId: clip.id, title: clip.title }
      : null;
  };

  const reportRenderFailure = (kind: RenderKind, error: unknown, { projectId, clipId, title }: OfClip) => {
    const told = failureDetail(error) || MAKE_TEXTS.unknownFailure;
    const detail = errorText(error) ?? told;
    store.set({ running: null, failure: { projectId, clipId, title, kind, detail } });
    const stack = error instanceof Error ? error.stack : undefined;
    bridge()
      ?.shorts.diag.report({ message: `render ${kind}: ${told}`, stack })
      .catch(() => {});
  };

  /** Runs one render with its progress in the store; answers null when it failed or its clip is gone. */
  const render = async <Answer>(
    kind: RenderKind,
    of: OfClip,
    run: (shorts: MakeBridge) => Promise<Answer | null>,
  ): Promise<Answer | null> => {
    const { shorts } = bridge()!;
    store.set({ running: { ...of, kind, progress: null, first: null }, failure: null, finished: null });
    const unsubscribe = shorts.onRenderProgress((progress) => {
      const { running } = store.get();
      if (!running) return;
      const first = running.first ?? { at: now(), percent: progress.percent };
      store.set({ running: { ...running, progress, first } });
    });
    try {
      return await run(shorts);
    } catch (error) {
      reportRenderFailure(kind, error, of);
      return null;
    } finally {
      unsubscribe();
      store.set({ running: null });
      poke();
    }
  };

  /**
   * Cuts the pauses that the clip's rule finds, once for each rule. The cuts go into the open project, so that the next
   * film has them, too.
   */
  const applyPauseAutoBeforeBake = async (clipId: string) => {
    const { project, cutsLocked } = editor.get();
    const isDue = (clip: Clip) => clip.id === clipId && clip.design.pauseAuto && !clip.design.pauseAuto.ran;
    if (cutsLocked || !project.source || !project.clips.some(isDue)) return;
    const { path, durationSeconds } = project.source;
    const limit = LEVELS_MS.least + LEVELS_MS.perSourceSecond * durationSeconds;
    const answer = await Promise.race([
      bridge()!
        .shorts.getAudioLevels({ videoPath: path })
        .catch(() => null),
      new Promise<null>((done) => setTimeout(done, limit, null)),
    ]);
    const latest = editor.get().project;
    if (latest.id !== project.id) return;
    if (!answer?.levels.length) return editor.say(MAKE_TEXTS.unmeasured);
    const { order, count } = applyPauseRules(latest, latest.clips.filter(isDue), answer.levels, newId);
    editor.dispatchAll(
      order.map(({ command }) => command),
      `pause-batch:${clipId}:${now()}`,
    );
    if (count > 0) editor.say(MAKE_TEXTS.pausesCut(count), { undo: true });
  };

  /** The payload of a clip as it is now; null when it is gone. */
  const payloadOf = async ({ projectId, clipId }: OfClip) => {
    if (editor.get().project.id !== projectId) return null;
    const { commands, held } = await runRenderSteps(editor.get().project, [clipId]);
    if (editor.get().project.id === projectId) editor.dispatchAll(commands);
    if (clipId in held) throw new Error(held[clipId]);
    await applyPauseAutoBeforeBake(clipId);
    const { project } = editor.get();
    return project.id === projectId ? buildPayload(project, clipId) : null;
  };

  const noteExported = async ({ projectId, clipId }: OfClip) => {
    const command = {
      type: 'set-clip-exported',
      clipId,
      exportedAt: new Date(now()).toISOString(),
    } as const;
    if (editor.get().project.id === projectId) return editor.note(command);
    // The user has gone on to another project.
    const { project: files } = bridge()!;
    const answer = await files.load({ id: projectId });
    const project = answer.ok && normalizeProject(answer.project);
    if (project && editor.get().project.id !== projectId)
      await files.save({ id: projectId, project: applyCommand(project, command) });
  };

  const run = async ({ ticket, projectId, clipId, title }: ExportRequest) => {
    const of = { projectId, clipId, title };
    const answer = await render('one', of, async (shorts) => {
      const payload = await payloadOf(of);
      if (!payload) return null;
      const library = libraryRecord(editor.get().project, clipId);
      return shorts.renderShort(payload, { saveTicket: ticket, projectId, library });
    });
    if (!answer || answer.canceled) return;
    store.set({
      finished: { ...of, filePath: answer.outputPath, url: answer.outputUrl, warnings: answer.warnings },
    });
    await noteExported(of).catch(() => {});
  };

  const mustWait = ({ clipId }: OfClip) => store.get().running !== null || pendingFor(clipId);
  /** The newest request takes the place of the one that waits. */
  const ask = (request: ExportRequest) => {
    const { waiting } = store.get();
    if (waiting && waiting !== request) editor.say(MAKE_TEXTS.dropped(waiting.title));
    if (mustWait(request)) {
      store.set({ waiting: request });
      return;
    }
    store.set({ waiting: null });
    return run(request);
  };
  const poke = () => {
    const { waiting } = store.get();
    if (waiting && !mustWait(waiting)) void ask(waiting);
  };

  return {
    get: store.get,
    subscribe: store.subscribe,

    async exportOneClip({ replace } = {}) {
      const of = openClip();
      const shorts = bridge()?.shorts;
      if (!of || !shorts || isAsking || store.get().running) return;
      isAsking = true;
      try {
        const place =
          (replace && (await ticketFor(shorts, { ...of, replace }))) || (await ticketFor(shorts, of));
        if (place) void ask({ ...of, key: now(), ticket: place });
      } catch (error) {
        reportRenderFailure('one', error, of);
      } finally {
        isAsking = false;
      }
    },

    async renderFullPreview() {
      const of = openClip();
      if (!of || !bridge() || store.get().running) return;
      const answer = await render('preview', of, async (shorts) => {
        const payload = await payloadOf(of);
        return payload && shorts.renderPreview({ ...payload, previewMode: 'full' });
      });
      if (answer) store.set({ preview: { ...of, url: answer.previewUrl } });
    },

    poke,
    cancelWaiting: () => store.set({ waiting: null }),
    dismiss: () => store.set({ failure: null, finished: null, preview: null }),
  };
}

async function ticketFor(
  shorts: MakeBridge,
  question: OfClip & { replace?: string },
): Promise<string | null> {
  const answer = await shorts.pickSavePath(question);
  return answer.canceled ? null : answer.ticket;
}

/** What the list of finished films keeps of a clip. */
function libraryRecord(project: Project, clipId: string) {
  const clip = project.clips.find(({ id }) => id === clipId)!;
  const lines = clip.segments.flatMap(({ captions }) =>
    captions.filter(({ hidden, excluded }) => !hidden && !excluded).map(({ text }) => text),
  );
  return {
    projectId: project.id,
    projectName: project.name,
    clipId,
    title: clip.title,
    text: lines.join('\n'),
    language: project.transcript?.language,
  };
}
