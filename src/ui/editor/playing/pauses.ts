// The pauses of the open clip for timeline, script and speed panel, and which of them the user wants to cut. They are
// known once the source's loudness was measured.
import type { QxDesktop } from '#bridge/contract.ts';
import {
  type PauseBand,
  pauseBands,
  pausesOff,
  planPauseCuts,
  soundPauseRule,
} from '#editing/cuts/pause-batch.ts';
import type { Levels } from '#editing/cuts/quiet-levels.ts';
import { hasSpreadWords, heardTimes } from '#editing/script/heard-times.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Clip, newId, type PauseAuto } from '#shared/project/project-types.ts';
import { createStore, type Readable } from '#ui/kit/state/store.ts';
import { MAKE_TEXTS, OFF_TEXTS } from '../controls/ko-editor.ts';
import type { Editor, EditorState } from '../project/editor-store.ts';
import { isLongClip, REST_MS } from './long-clip.ts';

type PauseRule = Pick<PauseAuto, 'overSeconds' | 'keepSeconds'>;
const USUAL_RULE: PauseRule = { overSeconds: 0.7, keepSeconds: 0.2 };

export interface PauseState {
  rule: PauseRule;
  /** In playing order. Empty until the loudness was measured. */
  bands: readonly PauseBand[];
  /** Keys of the pauses that aren't cut. A pause that contains sound is kept unless the user selects it. */
  off: ReadonlySet<string>;
  failed: boolean;
  measured: boolean;
}

interface Pauses extends Readable<PauseState> {
  follow(): () => void;
  /** Waits until the words of a subtitle file stand where they are heard. Other words have their own times. */
  wordsPlaced(): Promise<void>;
  setRule(rule: Partial<PauseRule>): void;
  toggle(key: string): void;
  why(): string | null;
  runPauseBatch(): void;
  /** The source's loudness; null until it was measured. */
  levels(): Levels | null;
  /** Returns the commands that cut the pauses of any clip, and their number. Empty until the loudness was measured. */
  pauseCommandsFor(clip: Clip): { commands: EditCommand[]; count: number };
}

type ReadLevels = QxDesktop['shorts']['getAudioLevels'];

export function createPauses(editor: Editor, readLevels: () => ReadLevels | undefined): Pauses {
  const store = createStore<PauseState>({
    rule: USUAL_RULE,
    bands: [],
    off: new Set(),
    failed: false,
    measured: false,
  });
  let levels: Levels | null = null;
  let measuring = Promise.resolve();
  const bandsOf = (clip: Clip | null) => {
    const words = editor.get().project.transcript?.words;
    return clip && words && levels ? pauseBands(words, cutSpans(clip), store.get().rule, levels) : [];
  };

  let resting: ReturnType<typeof setTimeout> | null = null;

  const find = () => {
    if (resting) clearTimeout(resting);
    resting = null;
    const { clip } = editor.get();
    const bands = bandsOf(clip);
    store.set({ bands, off: pausesOff(bands, clip?.pausePicks) });
  };

  const pauseCommandsFor = (clip: Clip) => {
    const { clip: open, project } = editor.get();
    const bands = clip.segments === open?.segments && !resting ? store.get().bands : bandsOf(clip);
    const words = project.transcript?.words;
    const { commands, cutKeys } = planPauseCuts(
      clip.id,
      cutSpans(clip),
      bands,
      pausesOff(bands, clip.pausePicks),
      newId,
      words,
    );
    return { commands, count: cutKeys.size };
  };

  const measure = async (path: string) => {
    levels = null;
    store.set({ failed: false, measured: false });
    const answer = await readLevels()?.({ videoPath: path }).catch(() => null);
    if (editor.get().project.source?.path !== path) return;
    levels = answer?.levels?.length ? answer.levels : null;
    store.set({ failed: !levels, measured: levels !== null });
    placeWords();
    find();
  };

  /** Moves the words of a written transcript to where they are heard, so that pauses inside its lines are known. */
  const placeWords = () => {
    const { transcript } = editor.get().project;
    const timings = transcript && levels && heardTimes(transcript, levels);
    if (!timings) return;
    const wordCount = timings.length;
    const ahead = [{ from: 0, to: wordCount - 1 }];
    editor.amend({ type: 'retime-transcript', timings, wordCount, ahead, widenOnly: true });
  };

  const why = () => {
    const { bands, off, failed, measured } = store.get();
    if (editor.get().cutsLocked) return OFF_TEXTS.cutsLocked;
    if (!measured) return failed ? OFF_TEXTS.unmeasured : OFF_TEXTS.measuring;
    return bands.length > off.size ? null : OFF_TEXTS.noPauses;
  };

  return {
    get: store.get,
    subscribe: store.subscribe,
    why,
    levels: () => levels,
    pauseCommandsFor,

    async wordsPlaced() {
      const { transcript } = editor.get().project;
      if (transcript && hasSpreadWords(transcript)) await measuring;
    },

    follow() {
      let seen: Partial<EditorState> = {};
      const look = () => {
        const { project, clip } = editor.get();
        const { project: before, clip: clipBefore } = seen;
        seen = { project, clip };
        const path = project.source?.path;
        if (path && path !== before?.source?.path) measuring = measure(path);
        else if (project.transcript !== before?.transcript) placeWords();
        if (project.transcript === before?.transcript && clip?.segments === clipBefore?.segments) return;
        if (clip?.id !== clipBefore?.id || !isLongClip(clip)) return find();
        if (resting) clearTimeout(resting);
        resting = setTimeout(find, REST_MS);
      };
      look();
      return editor.subscribe(look);
    },

    setRule(rule) {
      store.set({ rule: soundPauseRule({ ...store.get().rule, ...rule }) });
      find();
    },

    toggle(key) {
      const { bands, off } = store.get();
      const { clip } = editor.get();
      if (!clip) return;
      editor.amend({ type: 'set-pause-pick', clipId: clip.id, key, cut: off.has(key) });
      store.set({ off: pausesOff(bands, editor.get().clip?.pausePicks) });
    },

    runPauseBatch() {
      if (resting) find();
      const { clip } = editor.get();
      if (!clip || why()) return;
      const { commands, count } = pauseCommandsFor(clip);
      const changed = editor.dispatchAll(commands, `pause-batch:${clip.id}:${Date.now()}`);
      editor.say(changed ? MAKE_TEXTS.pausesCut(count) : OFF_TEXTS.noPauses, { undo: changed });
    },
  };
}
