// Makes the word times of the open project exact in the background, and lets exports wait for those of their clips.
import type { AutomaticCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { createStore, type Readable } from '#ui/kit/state/store.ts';
import { type Editor, editor } from '../project/editor-store.ts';
import type { PassServices, TimingBridge, TimingWork } from './passes.ts';
import { createPrecisionPasses } from './precision-passes.ts';
import { createRetimePasses } from './retime-passes.ts';

/** Waits until a dragged cut rests, so that no pass starts for sentences it only touches. */
const REST_MS = 600;
/** When the user switches between screens of a project, it is closed briefly, so passes end only after this time. */
const LEAVE_MS = 5000;

interface TimingState {
  pass: TimingWork['pass'] | null;
  percent: number | null;
  /** The user has stopped the passes, so nothing runs or waits. */
  isStopped: boolean;
  failure: { reason: string; isFinal: boolean } | null;
  /** Asks whether to make a preview with times that aren't final. Call it with the user's choice. */
  question: ((goesOn: boolean) => void) | null;
}

export interface FilmTiming {
  pendingFor(projectId: string, clipId: string): boolean;
  /** Gives these clips priority. Resolves when they have their best times, or when none will arrive. Never throws. */
  settled(projectId: string, clipIds: readonly string[], signal?: AbortSignal): Promise<void>;
  /** Returns false immediately while another question is open. */
  confirm(): Promise<boolean>;
}

interface Timing extends Readable<TimingState>, FilmTiming {
  follow(): () => void;
  stop(): void;
  resume(): void;
}

interface Waiter {
  projectId: string;
  clipIds: readonly string[];
  release(): void;
}

export function createTiming(editor: Editor, bridge: () => TimingBridge): Timing {
  const idle = { pass: null, percent: null, isStopped: false, failure: null };
  const store = createStore<TimingState>({ ...idle, question: null });
  const waiters = new Set<Waiter>();
  /**
   * The session of the last opened project. A second transcription can't be resumed, so it continues until another
   * project opens.
   */
  let session: ReturnType<typeof beginSession> | null = null;
  let leaving: ReturnType<typeof setTimeout> | undefined;

  function beginSession(project: Project) {
    /** Results that arrived while the project was closed. */
    const held: AutomaticCommand[] = [];
    const services: PassServices = {
      bridge: bridge(),
      land: (command) => (session?.place === 'open' ? editor.amend(command) : held.push(command)),
      fail: (reason, isFinal) => store.set({ failure: { reason, isFinal } }),
      changed: advance,
    };
    const [retime, precision] = [createRetimePasses(services), createPrecisionPasses(services)];
    return { project, place: 'open' as 'open' | 'leaving' | 'left', held, retime, precision };
  }
  const allPasses = () => (session ? [session.retime, session.precision] : []);

  function pendingFor(projectId: string, clipId: string): boolean {
    if (session?.project.id !== projectId || session.place === 'left' || store.get().isStopped) return false;
    const { project } = session;
    return allPasses().some((passes) => passes.isPending(project, clipId));
  }

  function advance(): void {
    if (!session) return;
    // A result that arrives between two screens is applied when the project opens again.
    for (const { projectId, clipIds, release } of session.place === 'leaving' ? [] : waiters) {
      if (!clipIds.some((clipId) => pendingFor(projectId, clipId))) release();
    }
    const { project, place, retime, precision } = session;
    if (place === 'open' && !store.get().isStopped) {
      const wanted = [...waiters].flatMap(({ clipIds }) => clipIds);
      retime.start(project, wanted);
      // The aligner only searches near a word's estimated time, so the second transcription must come first.
      const heard = wanted.filter((clipId) => !retime.isPending(project, clipId));
      precision.start(project, heard, retime.isDue(project) ? undefined : (editor.get().clip?.id ?? null));
    }
    const [hearing, aligning] = [retime.work(), precision.work()];
    const work = aligning?.pass === 'clip' ? aligning : (hearing ?? aligning);
    store.set({ pass: work?.pass ?? null, percent: work?.percent ?? null });
  }

  function follow(): () => void {
    const { project } = editor.get();
    clearTimeout(leaving);
    if (session?.project.id !== project.id) {
      for (const passes of allPasses()) {
        passes.stop();
        passes.end();
      }
      store.set(idle);
      session = beginSession(project);
    }
    const own = Object.assign(session, { project, place: 'open' }) as typeof session;
    let resting: ReturnType<typeof setTimeout> | undefined;
    let clipId = editor.get().clip?.id;
    const unsubscribe = editor.subscribe(() => {
      const state = editor.get();
      if (state.project === own.project && state.clip?.id === clipId) return;
      [own.project, clipId] = [state.project, state.clip?.id];
      clearTimeout(resting);
      resting = setTimeout(advance, REST_MS);
    });
    for (const command of own.held.splice(0)) editor.amend(command);
    advance();
    return () => {
      unsubscribe();
      clearTimeout(resting);
      store.get().question?.(false);
      own.place = 'leaving';
      leaving = setTimeout(() => {
        own.place = 'left';
        own.precision.stop();
        advance();
      }, LEAVE_MS);
    };
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    follow,
    pendingFor,

    settled: (projectId, clipIds, signal) =>
      new Promise((resolve) => {
        if (!clipIds.some((clipId) => pendingFor(projectId, clipId))) return resolve();
        const release = () => {
          waiters.delete(waiter);
          resolve();
        };
        const waiter = { projectId, clipIds, release };
        waiters.add(waiter);
        signal?.addEventListener('abort', release);
        advance();
      }),

    confirm: () =>
      new Promise((resolve) => {
        if (store.get().question) return resolve(false);
        const question = (goesOn: boolean) => {
          store.set({ question: null });
          resolve(goesOn);
        };
        store.set({ question });
      }),

    stop() {
      store.set({ isStopped: true });
      for (const passes of allPasses()) passes.stop();
      advance();
    },

    resume() {
      if (store.get().failure) for (const passes of allPasses()) passes.forgive();
      store.set({ isStopped: false, failure: null });
      advance();
    },
  };
}

export const timing = createTiming(editor, () => qxDesktop!);
