// The projects on the home screen with their labels, and the cleanup of their videos after a deletion.
import type { QxDesktop } from '#bridge/contract.ts';
import type { ProjectRow } from '#projects/requests.ts';
import { dropHistory, videosToUndo } from '#ui/editor/project/kept-histories.ts';
import { forgetPreparation } from '#ui/features/prepare/preparation.ts';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { PROJECT } from './ko-home.ts';

interface ProjectListState {
  /** Null until the list has been read. */
  rows: readonly ProjectRow[] | null;
  tags: Readonly<Record<string, readonly string[]>>;
  /** The project that the next press deletes. */
  armed: string | null;
  notice: { text: string; tone?: 'fail' } | null;
  offer: { files: string[]; bytes: number } | null;
}

export type ProjectList = ReturnType<typeof createProjectList>;

export function createProjectList(bridge: () => Pick<QxDesktop, 'project' | 'shorts'>) {
  const store = createStore<ProjectListState>({
    rows: null,
    tags: {},
    armed: null,
    notice: null,
    offer: null,
  });
  /** Counts requests, because only the result of the latest one is used. */
  let request = 0;

  const readTags = async () => {
    const keep = await bridge()
      .shorts.keep.get()
      .catch(() => null);
    return keep?.ok ? keep.projectTags : null;
  };

  const refresh = async (): Promise<void> => {
    const [rows, tags] = await Promise.all([
      bridge()
        .project.list()
        .catch(() => null),
      readTags(),
    ]);
    store.set({ ...((rows || !store.get().rows) && { rows: rows ?? [] }), ...(tags && { tags }) });
  };

  /** Offers to delete videos that nothing uses any more. The core keeps those of the last few minutes. */
  const offerToClean = async (turn: number, files: string[]) => {
    const answer = await bridge()
      .shorts.sources.list({ files, held: videosToUndo() })
      .catch(() => null);
    if (turn !== request || !answer?.ok) return;
    const free = answer.items.filter(({ keep }) => keep === null);
    const bytes = free.reduce((sum, item) => sum + item.bytes, 0);
    if (bytes === 0) return;
    store.set({
      offer: { files: free.map(({ file }) => file), bytes },
      notice: { text: PROJECT.sourcesLeft(sizeText(bytes)) },
    });
  };

  return {
    get: store.get,
    subscribe: store.subscribe,
    refresh,
    disarm: () => store.set({ armed: null }),
    hush: () => store.set({ notice: null, offer: null }),

    /** The first press asks for confirmation, the second one deletes the project. */
    async removeProjectWithSources(id: string): Promise<void> {
      if (store.get().armed !== id) return store.set({ armed: id });
      const turn = ++request;
      store.set({ armed: null, notice: null, offer: null });
      const answer = await bridge()
        .project.remove({ id })
        .catch(() => null);
      if (!answer?.ok) return store.set({ notice: { text: PROJECT.removeFailed, tone: 'fail' } });
      forgetPreparation(id);
      dropHistory(id);
      const rows = store.get().rows?.filter((row) => row.id !== id) ?? null;
      store.set({ rows, notice: { text: PROJECT.removed } });
      if (answer.sources.length > 0) await offerToClean(turn, answer.sources);
    },

    async cleanSources(): Promise<void> {
      const { offer } = store.get();
      if (!offer) return;
      store.set({ offer: null });
      const answer = await bridge()
        .shorts.sources.clean({ files: offer.files, held: videosToUndo() })
        .catch(() => null);
      const freed = answer?.ok ? answer.freedBytes : 0;
      const text = freed > 0 ? PROJECT.sourcesGone(sizeText(freed)) : PROJECT.sourcesKept;
      store.set({ notice: { text } });
    },

    async setProjectTagsNow(id: string, tags: readonly string[]): Promise<void> {
      const turn = ++request;
      const before = store.get().tags;
      store.set({ tags: { ...before, [id]: tags } });
      const answer = await pressed(bridge().shorts.keep.setProjectTags({ id, tags: [...tags] }), 'keep');
      const stored = answer?.ok ? answer.projectTags : await readTags();
      if (turn === request) store.set({ tags: stored ?? { ...store.get().tags, [id]: before[id] ?? [] } });
    },
  };
}
