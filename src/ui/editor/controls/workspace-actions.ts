// Runs the controls that features have registered. Buttons use `useControl('splitCut')` and `actions.run('splitCut')`,
// so that they agree with the keyboard shortcut and the command palette.
import { useCallback, useMemo, useSyncExternalStore } from 'react';
import { useStore } from '#ui/kit/state/store.ts';
import type { Control } from '#ui/places/feature.ts';
import { registered, useRegistered } from '#ui/places/register.ts';
import { reportFailure } from '#ui/places/report-failure.ts';
import { createMakeJobs } from '../films/make-jobs.ts';
import { createCaptionEdits } from '../lines/caption-edits.ts';
import { createPauses, type PauseState } from '../playing/pauses.ts';
import { momentAt, type PlayheadState, playhead } from '../playing/playhead.ts';
import { activity } from '../project/activity.ts';
import { type EditorState, editor } from '../project/editor-store.ts';
import { timing } from '../timing/timing.ts';
import { keyLabel } from './keys.ts';
import { OFF_TEXTS } from './ko-editor.ts';
import { controlName, controlWhy, type PaletteFacts, type PaletteRow, paletteRows } from './palette.ts';

export const makeJobs = createMakeJobs({ editor, timing, bridge: () => globalThis.qxDesktop });
makeJobs.subscribe(() => {
  const { running, waiting } = makeJobs.get();
  activity.set({ isExporting: running !== null || waiting !== null });
});
export const pauses = createPauses(editor, () => globalThis.qxDesktop?.shorts.getAudioLevels);

export const captionEdits = createCaptionEdits(editor, () => globalThis.qxDesktop?.shorts.dictionary);

export function usePauses<Part>(select: (state: PauseState) => Part): Part {
  return useStore(pauses, select);
}

const controlOf = (id: string) => registered('controls').find((control) => control.id === id);
const provided = new Map<string, () => unknown>();

let known: { state: EditorState; head: PlayheadState; facts: PaletteFacts } | undefined;

/** Cached, because every visible button asks on every edit and frame. */
function facts(): PaletteFacts {
  const [state, head] = [editor.get(), playhead.get()];
  if (known?.state !== state || known.head !== head) known = { state, head, facts: factsOf(state, head) };
  return known.facts;
}

function factsOf(
  { project, clip, cutsLocked, history, bringBack }: EditorState,
  { seconds, length, playing, card }: PlayheadState,
): PaletteFacts {
  const moment = clip && momentAt(clip, seconds);
  return {
    project,
    clip,
    cutLocked: cutsLocked,
    playhead: moment?.sourceSeconds ?? 0,
    cutId: moment?.segmentId ?? null,
    canPlay: length > 0,
    playing: playing || card !== null,
    canUndo: history.past.length > 0 || bringBack !== null,
    canRedo: history.future.length > 0,
  };
}

async function perform(control: Control): Promise<void> {
  try {
    await (provided.get(control.id) ?? control.run)?.();
  } catch (error) {
    reportFailure(`control ${control.id}`, error);
    editor.say(OFF_TEXTS.failed, { tone: 'fail' });
  }
}

export const actions = {
  facts,
  why(id: string): string | null {
    const control = controlOf(id);
    return control ? controlWhy(control, facts()) : OFF_TEXTS.absent;
  },
  run(id: string): void {
    if (!actions.why(id)) void perform(controlOf(id)!);
  },
  /** Registers functions for controls that a visible part of the editor handles. The returned function removes them. */
  provide(handlers: Record<string, () => unknown>): () => void {
    const rows = Object.entries(handlers);
    for (const [id, run] of rows) provided.set(id, run);
    return () => {
      for (const [id, run] of rows) if (provided.get(id) === run) provided.delete(id);
    };
  },
};

export const hasCommandKey = () => globalThis.qxDesktop?.platform === 'darwin';

/** The shortcut to show beside a control's name; empty when it has none. */
export function keyOf(id: string): string {
  const key = controlOf(id)?.keys?.[0];
  return key ? keyLabel(key, hasCommandKey()) : '';
}

export const nameOf = (id: string): string => {
  const control = controlOf(id);
  return control ? controlName(control, facts()) : '';
};

function subscribeAll(reads: Control['reads'] = [], listener: () => void): () => void {
  const ends = [editor, playhead, ...reads].map((store) => store.subscribe(listener));
  return () => {
    for (const end of ends) end();
  };
}

/** Renders again only when a row changes, even during playback. */
export function usePaletteRows(): PaletteRow[] {
  const controls = useRegistered('controls');
  const subscribe = useCallback(
    (listener: () => void) =>
      subscribeAll([...new Set(controls.flatMap(({ reads = [] }) => reads))], listener),
    [controls],
  );
  const rows = useSyncExternalStore(subscribe, () => JSON.stringify(paletteRows(facts())));
  return useMemo(() => JSON.parse(rows), [rows]);
}

interface ShownControl {
  name: string;
  key: string;
  /** The name with the shortcut, for a tooltip. */
  title: string;
  why: string | null;
  run(): void;
}

/**
 * Returns what a button shows of its control. Renders again only when the name or the reason changes, even during
 * playback.
 */
export function useControl(id: string): ShownControl {
  const reads = useRegistered('controls').find((control) => control.id === id)?.reads;
  const subscribe = useCallback((listener: () => void) => subscribeAll(reads, listener), [reads]);
  const why = useSyncExternalStore(subscribe, () => actions.why(id));
  const name = useSyncExternalStore(subscribe, () => nameOf(id));
  const key = keyOf(id);
  return { name, key, title: key ? `${name} (${key})` : name, why, run: () => actions.run(id) };
}
