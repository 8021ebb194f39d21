/*
 * Holds the library's data and the operations that change it, in one store made for each mounted
 * screen. Operations call the desktop bridge, put a message in the store and usually read the list
 * again, so the view follows what the bridge reports instead of guessing. A rejected call is
 * turned into a plain failed answer, which keeps errors on the same path as refusals.
 */
import { useEffect, useState } from 'react';
import type { Answer } from '#bridge/contract.ts';
import type { LibraryItem } from '#exports/library/requests.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import type { ToastProps } from '#ui/kit/popups/popup.tsx';
import { createStore } from '#ui/kit/state/store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { IMPORT, LIBRARY } from './ko-export-library.ts';

const SAID_MS = 5000;
/** A message with a button must leave time to press it. */
const ASKED_MS = 10_000;
const NOT_OK = { ok: false } as const;

export type Scan = Extract<Answer<'qx:shorts:library:scan'>, { ok: true }>;
export type Library = ReturnType<typeof createLibrary>;

function createLibrary() {
  const { library } = qxDesktop!.shorts;
  const store = createStore({
    list: null as Answer<'qx:shorts:library:list'> | null,
    projectIds: new Set<string>(),
    scan: null as Scan | null,
    said: null as ToastProps | null,
  });
  // Numbers the reads, so that only the latest one started may write. If read 1 ends after read 2
  // has begun, its answer is dropped.
  let reads = 0;

  const say = (text: string, failed = false, action?: ToastProps['action']) => {
    const said: ToastProps = { text, tone: failed ? 'fail' : undefined, action };
    store.set({ said });
    // The timer compares the object itself, so it can't clear a newer message, even one with the
    // same text.
    setTimeout(() => store.get().said === said && store.set({ said: null }), action ? ASKED_MS : SAID_MS);
  };

  const read = async () => {
    const number = ++reads;
    // The two calls fail separately: without a project list the videos still appear, but their
    // projects count as gone.
    const [list, projects] = await Promise.all([
      library.list().catch(() => NOT_OK),
      qxDesktop!.project.list().catch(() => []),
    ]);
    if (number === reads) store.set({ list, projectIds: new Set(projects.map(({ id }) => id)) });
  };

  async function hide(items: readonly LibraryItem[], back = false): Promise<void> {
    // Each item is answered separately, so some may be hidden although others failed; the read
    // below shows the real result. Undo calls this again with the same items and back set.
    const answers = await Promise.all(items.map(({ id }) => library.hide({ id, back }).catch(() => NOT_OK)));
    if (!answers.every(({ ok }) => ok)) say(reasonText('failed'), true);
    else if (back) store.set({ said: null });
    else say(LIBRARY.hidden, false, { label: LIBRARY.undo, onClick: () => hide(items, true) });
    await read();
  }

  return {
    store,
    read,

    async reveal({ id }: LibraryItem) {
      if ((await library.reveal({ id }).catch(() => NOT_OK)).ok) return;
      say(LIBRARY.states.gone, true);
      await read();
    },

    hide,

    async relink({ id }: LibraryItem) {
      const answer = await library.relink({ id }).catch(() => NOT_OK);
      // The user backed out, so nothing changed and neither a message nor a read is needed.
      if ('canceled' in answer) return;
      if (answer.ok) say(answer.differs ? LIBRARY.relinkedOther : LIBRARY.relinked);
      else say(LIBRARY.relinkInvalid, true);
      await read();
    },

    async scan() {
      const answer = await library.scan().catch(() => NOT_OK);
      if ('canceled' in answer) return;
      if (!answer.ok) say(IMPORT.unreadable, true);
      else if (answer.candidates.length === 0) say(IMPORT.none(answer.folderName));
      else store.set({ scan: answer });
    },

    async add(tokens: string[]) {
      const answer = await library.add({ tokens }).catch(() => NOT_OK);
      // A failed call counts all tokens as skipped: 3 tokens give 0 added and 3 skipped.
      const { added, skipped } = answer.ok ? answer : { added: 0, skipped: tokens.length };
      // Reading comes before the scan is cleared, so the new videos are in the list when the
      // dialog closes.
      await read();
      store.set({ scan: null });
      say(skipped > 0 ? IMPORT.skipped(added, skipped) : IMPORT.added(added), skipped > 0);
    },
  };
}

/**
 * Reads the list again when an export finishes, and when the user returns to the window after possibly moving files.
 */
export function useLibrary(): Library {
  // Passed as an initializer, so the store is created once and keeps its identity across renders.
  const [library] = useState(createLibrary);
  useEffect(() => {
    const { read } = library;
    void read();
    window.addEventListener('focus', read);
    let last = makeJobs.get().finished;
    const ends = [
      qxDesktop!.shorts.onRenderBatchItem(read),
      makeJobs.subscribe(() => {
        // The jobs store also reports other changes, so only a change in the finished value leads
        // to a read.
        if (last !== makeJobs.get().finished) void read();
        last = makeJobs.get().finished;
      }),
    ];
    return () => {
      window.removeEventListener('focus', read);
      for (const end of ends) end();
    };
  }, [library]);
  return library;
}
