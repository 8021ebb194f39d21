import type { ThumbSize } from '#church/thumbs/thumb-limits.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore } from '#ui/kit/state/store.ts';
import type { CutoutStep } from '../pictures.ts';
import type { ThumbDoc } from '../thumb-doc.ts';

const REST_MS = 600;
const UNDO_STEPS = 100;

export interface CardWriter {
  preview(doc: ThumbDoc, size: ThumbSize): Promise<Uint8Array | null>;
  /** Never throws. */
  save(card: {
    doc: ThumbDoc;
    size: ThumbSize;
    saved: boolean;
    preview: Uint8Array | null;
  }): Promise<OkAnswer>;
}

interface SessionState {
  doc: ThumbDoc;
  size: ThumbSize;
  /** The key of the item that the user is placing. */
  picked: string | null;
  past: readonly ThumbDoc[];
  future: readonly ThumbDoc[];
  /** "new": not stored yet. A new card is stored with its first change. */
  saving: 'new' | 'waiting' | 'saved' | 'failed';
  outcome: Outcome | null;
  cutting: CutoutStep | null;
}

export type Session = ReturnType<typeof createSession>;

export function createSession(
  first: Pick<SessionState, 'doc' | 'size' | 'saving' | 'outcome'>,
  writer: CardWriter,
) {
  const store = createStore<SessionState>({ ...first, picked: null, past: [], future: [], cutting: null });
  let run: string | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let wasExported = false;
  let isClosed = false;
  /** Counts the changes, so that a save knows whether it included the last one. */
  let version = 0;
  let writing: Promise<unknown> = Promise.resolve();

  const isUnsaved = () => ['waiting', 'failed'].includes(store.get().saving);

  async function write(withPreview: boolean): Promise<void> {
    if (!isUnsaved()) return;
    const painted = version;
    const preview = withPreview ? await writer.preview(store.get().doc, store.get().size) : null;
    // Read as late as possible, so that an older state never overwrites a newer one.
    const { doc, size } = store.get();
    const saved = wasExported;
    const { ok } = await writer.save({ doc, size, saved, preview });
    if (ok && saved) wasExported = false;
    if (painted === version) store.set({ saving: ok ? 'saved' : 'failed' });
  }

  /** Saves and returns whether everything is on disk. */
  async function flush(): Promise<boolean> {
    do {
      clearTimeout(timer);
      writing = writing.then(() => write(true));
      await writing;
    } while (store.get().saving === 'waiting');
    return !isUnsaved();
  }

  function changed(change: Partial<SessionState>): void {
    if (isClosed) return;
    version++;
    store.set({ ...change, saving: 'waiting' });
    clearTimeout(timer);
    timer = setTimeout(flush, REST_MS);
  }

  function travel(from: 'past' | 'future', to: 'past' | 'future'): void {
    const state = store.get();
    const doc = state[from].at(-1);
    run = undefined;
    if (doc) changed({ doc, [from]: state[from].slice(0, -1), [to]: [...state[to], state.doc] });
  }

  return {
    store,
    flush,
    /** Ends the session, so that late work such as a cutout can't overwrite a card that was reopened or deleted. */
    close() {
      isClosed = true;
    },
    /** Saves without a preview, because the page is closing. */
    saveAtOnce: () => void write(false),

    /** Changes with the same `runName`, such as those of one drag or of typing in one field, form one undo step. */
    edit(change: (doc: ThumbDoc) => ThumbDoc, runName?: string): void {
      const { doc, past } = store.get();
      const next = change(doc);
      if (next === doc) return;
      const goesOn = runName !== undefined && runName === run;
      run = runName;
      changed({ doc: next, past: goesOn ? past : [...past, doc].slice(-UNDO_STEPS), future: [] });
    },
    endRun() {
      run = undefined;
    },
    undo: () => travel('past', 'future'),
    redo: () => travel('future', 'past'),

    showSize: (size: ThumbSize) => (store.get().saving === 'new' ? store.set({ size }) : changed({ size })),
    noteExport() {
      wasExported = true;
      changed({});
    },
  };
}
