/*
 * Keeps the saved videos and the current problem message in one store and changes them through the
 * desktop bridge. useSaved builds the store once per mounted component and then reads the list.
 * Each change goes to the bridge first, and the rows are replaced only after an ok answer, so a
 * failed change leaves the list as it was.
 */
import { useEffect, useState } from 'react';
import type { Answer } from '#bridge/contract.ts';
import type { SavedVideo, VideoToSave } from '#channel/discover/requests.ts';
import { failed } from '#shared/answer.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { DISCOVER } from './ko-discover.ts';

export type Saved = ReturnType<typeof createSaved>;

function createSaved() {
  const { saved, open } = qxDesktop!.shorts.discover;
  const store = createStore({
    list: null as Answer<'qx:shorts:discover:saved:list'> | null,
    problem: null as string | null,
  });
  // Ids with a save or removal still pending. A second press on the same video returns false
  // instead of sending the opposite request.
  const inFlight = new Set<string>();
  const notOk = () => failed('failed');
  const items = () => {
    const { list } = store.get();
    return list?.ok ? list.items : null;
  };
  const show = (rows: SavedVideo[]) => store.set({ list: { ok: true, items: rows, corrupt: false } });

  return {
    store,
    read: async () => store.set({ list: await saved.list().catch(notOk) }),

    async open(id: string) {
      if (!(await open({ id }).catch(notOk)).ok) store.set({ problem: DISCOVER.notOpened });
    },

    /** Returns whether the change was saved. */
    async toggleSaved(video: VideoToSave, fetchedAt: string): Promise<boolean> {
      const { id } = video;
      store.set({ problem: store.get().list?.ok === false ? DISCOVER.savedUnreadable : null });
      if (!items() || inFlight.has(id)) return false;
      inFlight.add(id);
      const isSaved = items()!.some((row) => row.id === id);
      const answer: { ok: boolean; item?: SavedVideo; reason?: string } = await (isSaved
        ? saved.remove({ id })
        : saved.put({ video, fetchedAt })
      ).catch(notOk);
      inFlight.delete(id);
      // The rows are read again after the wait, so changes to other videos made meanwhile survive.
      // A returned item goes to the front and replaces its old row; without one, the empty array
      // flattens away.
      if (answer.ok) show([answer.item ?? [], items()!.filter((row) => row.id !== id)].flat());
      else store.set({ problem: answer.reason === 'full' ? DISCOVER.full : DISCOVER.saveFailed });
      return answer.ok;
    },

    async saveNote(id: string, note: string): Promise<boolean> {
      const answer = await saved.note({ id, note }).catch(notOk);
      if (answer.ok) show(items()!.map((row) => (row.id === id ? answer.item : row)));
      store.set({ problem: answer.ok ? null : DISCOVER.saveFailed });
      return answer.ok;
    },
  };
}

export function useSaved(): Saved {
  const [saved] = useState(createSaved);
  useEffect(() => void saved.read(), [saved]);
  return saved;
}
