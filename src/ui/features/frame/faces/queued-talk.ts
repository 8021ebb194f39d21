import type { Clip } from '#shared/project/project-types.ts';
import { createStore } from '#ui/kit/state/store.ts';
import type { PlaceWork } from './place-work.ts';

/** Whether the open clip is being arranged for two speakers automatically, whichever tab is open. */
export const queuedTalk = createStore({ isRunning: false });

/** `layOut` arranges the open clip, which `since` shows as it was when it was asked for. */
export function createTalkQueue(
  { editor, store }: Pick<PlaceWork, 'editor' | 'store'>,
  layOut: (since: Clip | undefined) => Promise<void>,
) {
  /**
   * Arranges each of these clips for two speakers once it is open and no other search runs, even after the project was
   * closed and opened again.
   */
  return (clipIds: readonly string[]): void => {
    const { id: projectId, clips } = editor.get().project;
    const waiting = new Map(clipIds.map((id) => [id, clips.find((clip) => clip.id === id)]));
    async function next(): Promise<void> {
      const { project, clip } = editor.get();
      const isFree = !queuedTalk.get().isRunning && !store.get().busy;
      if (waiting.size === 0) for (const leave of following) leave();
      else if (project.id === projectId && clip && waiting.has(clip.id) && isFree) {
        queuedTalk.set({ isRunning: true });
        await layOut(waiting.get(clip.id));
        waiting.delete(clip.id);
        queuedTalk.set({ isRunning: false });
      }
    }
    // Checks after each change whether the next clip's turn has come. The check is delayed, because an action is
    // briefly not busy between two of its steps.
    const following = [editor, store, queuedTalk].map(({ subscribe }) =>
      subscribe(() => void setTimeout(next)),
    );
    void next();
  };
}
