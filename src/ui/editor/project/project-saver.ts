// Saves the open project automatically. A failed save is repeated, and the editor shows an error until it succeeds.
import { errorFailCode } from '#shared/fail-codes.ts';
import { SAVE_DELAY_MS } from '#shared/project/editor-limits.ts';
import type { Project } from '#shared/project/project-types.ts';
import { createStore, type Readable } from '#ui/kit/state/store.ts';
import type { EditorState } from './editor-store.ts';

const DRAG_LOOK_MS = 100;
/** Limits how long a save waits for a drag to end, in case the end of the drag was missed. */
const DRAG_MOST_LOOKS = 50;
const FLUSH_ROUNDS = 5;
const FIRST_RETRY_MS = 2000;
const LAST_RETRY_MS = 30_000;
/** The pauses before further attempts to save a project that is already closed. */
const PAUSES_AFTER_END_MS = [500, 1500, 3000];

interface SaveState {
  saved: boolean;
  /** Why the last attempt failed; null when it succeeded. */
  failure: string | null;
}

export interface ProjectSaver extends Readable<SaveState> {
  /** Saves all changes now, and returns whether everything is on the disk. */
  flush(): Promise<boolean>;
  /** Stops following the project and saves all changes. A failed save is repeated for some seconds. */
  end(): Promise<boolean>;
}

interface SaverOptions {
  editor: Readable<EditorState>;
  /** Returns why saving failed, or null. */
  write: (project: Project) => Promise<string | null>;
  /** Whether a drag is in progress. Saving a long cut during a drag would make it stutter. */
  isDragging?: () => boolean;
}

const savers = new Set<() => void>();

/**
 * Saves the open project without the usual pause. What the user has typed may wait a moment, but a result that was paid for
 * may have no other copy that leads back to its clip.
 */
export const saveAtOnce = () => savers.forEach((save) => void save());

/** Call this for the open project when it equals its version on the disk. */
export function createProjectSaver({ editor, write, isDragging = () => false }: SaverOptions): ProjectSaver {
  const { id } = editor.get().project;
  let latest = editor.get().project;
  let onDisk = latest;
  let timer: ReturnType<typeof setTimeout> | null = null;
  let looks = 0;
  let sent = 0;
  let arrived = 0;
  let retryMs = FIRST_RETRY_MS;
  let hasEnded = false;
  const store = createStore<SaveState>({ saved: true, failure: null });

  const plan = (ms: number) => {
    // The project may be opened again later, with newer changes.
    if (hasEnded) return;
    timer ??= setTimeout(() => {
      timer = null;
      if (isDragging() && ++looks < DRAG_MOST_LOOKS) plan(DRAG_LOOK_MS);
      else void flush();
    }, ms);
  };

  const flush = async (): Promise<boolean> => {
    if (timer) clearTimeout(timer);
    timer = null;
    looks = 0;
    const project = latest;
    if (project === onDisk && arrived === sent) {
      // Undo has restored the state that is on the disk.
      store.set({ saved: true, failure: null });
      return true;
    }
    const turn = ++sent;
    const failure = await write({ ...project, updatedAt: new Date().toISOString() }).catch(errorFailCode);
    // Writes reach the disk in order, so the result of an older write doesn't matter any more.
    if (turn < arrived) return store.get().saved;
    arrived = turn;
    if (failure === null) {
      onDisk = project;
      retryMs = FIRST_RETRY_MS;
    } else {
      plan(retryMs);
      retryMs = Math.min(retryMs * 2, LAST_RETRY_MS);
    }
    store.set({ saved: onDisk === latest, failure });
    return onDisk === latest;
  };

  const unsubscribe = editor.subscribe(() => {
    const { project } = editor.get();
    if (project === latest || project.id !== id) return;
    latest = project;
    store.set({ saved: false });
    plan(SAVE_DELAY_MS);
  });

  const saveNext = () => {
    if (timer) clearTimeout(timer);
    timer = null;
    plan(0);
  };
  savers.add(saveNext);

  return {
    get: store.get,
    subscribe: store.subscribe,
    async flush() {
      // Changes made during the write, such as a finished translation, are saved in another round.
      for (let round = 1; round < FLUSH_ROUNDS; round += 1) {
        if (await flush()) return true;
        if (store.get().failure !== null) return false;
      }
      return flush();
    },
    async end() {
      unsubscribe();
      savers.delete(saveNext);
      hasEnded = true;
      for (const pauseMs of PAUSES_AFTER_END_MS) {
        if (await flush()) return true;
        await new Promise((done) => setTimeout(done, pauseMs));
      }
      return flush();
    },
  };
}
