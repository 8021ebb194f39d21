// Writes the open project behind the user's back. Nothing ever asks for a save, and nothing is lost: what could not be
// written stays due, is tried again, and the editor says so until it worked.
import { errorFailCode } from '#shared/fail-codes.ts';
import { SAVE_DELAY_MS } from '#shared/project/editor-limits.ts';
import type { Project } from '#shared/project/project-types.ts';
import { createStore, type Readable } from '#ui/kit/store.ts';
import type { EditorState } from './editor-store.ts';

const DRAG_LOOK_MS = 100;
/** No drag takes longer; whatever seems to has lost its end. */
const DRAG_MOST_LOOKS = 50;
const FLUSH_ROUNDS = 5;
const FIRST_RETRY_MS = 2000;
const LAST_RETRY_MS = 30_000;

interface SaveState {
  saved: boolean;
  /** Why the last attempt failed; null when it didn't. */
  failure: string | null;
}

export interface ProjectSaver extends Readable<SaveState> {
  /** Writes what is due now; tells whether all of it is on the disk. */
  flush(): Promise<boolean>;
  /** Writes what is due and lets go of the project. */
  end(): Promise<boolean>;
}

interface SaverOptions {
  editor: Readable<EditorState>;
  /** Answers why it failed, or null. */
  write: (project: Project) => Promise<string | null>;
  /** A drag goes on. It may move every line of a long cut, and sending those would be seen as a stutter. */
  isDragging?: () => boolean;
  now?: () => Date;
}

/** For the project that is open now and lies on the disk as it is. */
export function createProjectSaver({
  editor,
  write,
  isDragging = () => false,
  now = () => new Date(),
}: SaverOptions): ProjectSaver {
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
    // The project may be open again by then, and further on.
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
      // An undo has led back to what the disk holds.
      store.set({ saved: true, failure: null });
      return true;
    }
    const turn = ++sent;
    const failure = await write({ ...project, updatedAt: now().toISOString() }).catch(errorFailCode);
    // Writes reach the disk in the order in which they were sent: an older answer says nothing about it any more.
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

  return {
    get: store.get,
    subscribe: store.subscribe,
    async flush() {
      // What changed during the write, such as a translation that arrived, is no failure: it is written too.
      for (let round = 1; round < FLUSH_ROUNDS; round += 1) {
        if (await flush()) return true;
        if (store.get().failure !== null) return false;
      }
      return flush();
    },
    end() {
      unsubscribe();
      hasEnded = true;
      return flush();
    },
  };
}
