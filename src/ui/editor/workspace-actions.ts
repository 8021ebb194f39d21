// What the editor's keys, tools and palette do. A tool shows `useWhy('split')` as the reason that it is off, and calls
// `actions.run('split')`; both always agree with the key.
import { useSyncExternalStore } from 'react';
import { cutAt, snapCutPoint, trimEdgeTo } from '#editing/cuts/cut-commands.ts';
import { selectionTarget } from '#editing/script/caption-inline.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Clip, cutKept, newId, type Segment } from '#shared/project/project-types.ts';
import { useStore } from '#ui/kit/store.ts';
import { createCaptionEdits } from './caption-edits.ts';
import { type Editor, editor } from './editor-store.ts';
import { type EditorAction, keyLabel } from './keys.ts';
import { OFF_TEXTS } from './ko-editor.ts';
import { createMakeJobs, type MakeJobs, renderWhy } from './make-jobs.ts';
import { CONTROLS, type Control, controlWhy, type PaletteFacts } from './palette.ts';
import { createPauses, type PauseState, type Pauses } from './pauses.ts';
import { momentAt, type Playhead, playhead, secondsOf } from './playhead.ts';

/**
 * The frame keys move by a thirtieth of a second, whatever the frame rate of the source.
 */
const FRAME_SECONDS = 1 / 30;
/**
 * How near to a cut's start still counts as standing on it. At 5.004, going back skips the start
 * at 5 and takes the one before it.
 */
const ON_EDGE_SECONDS = 0.01;

/**
 * Turns CONTROLS around, to find the control that holds the rule for an action. Controls without
 * an action share the key undefined, which no action looks up.
 */
const CONTROL_OF = new Map(
  Object.entries(CONTROLS).map(([control, { action }]) => [action as EditorAction, control as Control]),
);

export interface WorkspaceActions {
  /**
   * Does nothing when `why` gives a reason, so callers needn't check first.
   */
  run(action: EditorAction): void;
  runControl(control: Control): void;
  /** Why it can't be done now; null when it can. */
  why(action: EditorAction): string | null;
  /**
   * A new object on each call, read from the stores at that moment. Don't compare two of them by
   * identity.
   */
  facts(): PaletteFacts;
  /** For actions of a part of the editor that is shown: does them until the answered function is called. */
  provide(handlers: Partial<Record<EditorAction, () => void>>): () => void;
}

/**
 * Builds the actions over the stores that it is given, which lets tests pass stubs. Nothing from
 * the stores is kept between calls: each action reads the clip, the playhead and the locks when it
 * runs.
 */
export function createWorkspaceActions(
  open: Editor,
  head: Playhead,
  make: Pick<MakeJobs, 'get' | 'exportOneClip' | 'renderFullPreview'>,
  silence: Pick<Pauses, 'why' | 'runPauseBatch'>,
): WorkspaceActions {
  // Handlers from parts of the editor that are on screen. They take precedence over the built-in
  // ones for the same action.
  const provided = new Map<EditorAction, () => void>();

  /** The open clip with the cut that plays and the moment in it. */
  const shown = () => {
    const { clip, project } = open.get();
    if (!clip) return null;
    // The segment id goes along with the source time because two cuts may use the same seconds of
    // the source. Without it, a tool could change the wrong one of them.
    const { sourceSeconds, segmentId } = momentAt(clip, head.get().seconds);
    const cut = cutAt(clip, sourceSeconds, segmentId);
    return cut && { clip, project, cut, time: sourceSeconds };
  };

  // What a delete would act on now. `removeWhy` and `remove` both ask here, so the reason shown
  // and the thing removed can't differ.
  const target = () => {
    const { clip, tab, cutId, layerId, stagePick } = open.get();
    const { sourceSeconds } = clip ? momentAt(clip, head.get().seconds) : { sourceSeconds: 0 };
    return selectionTarget(clip, { layerId, stagePick, playhead: sourceSeconds, tab, cutId });
  };

  // Each kind of pick has its own rule: a layer looks at the layer lock, a cut at the cut lock and
  // then at whether it is the last one. The other kinds are not held back by either lock.
  const removeWhy = () => {
    const { clip, cutsLocked, layersLocked } = open.get();
    const picked = target();
    if (!picked) return OFF_TEXTS.nothingPicked;
    if (picked.kind === 'layer') return layersLocked ? OFF_TEXTS.layersLocked : null;
    if (picked.kind !== 'cut') return null;
    if (cutsLocked) return OFF_TEXTS.cutsLocked;
    return clip?.segments.length === 1 ? OFF_TEXTS.lastCut : null;
  };

  // Gathers everything that the rules in `controlWhy` look at. `playhead` is in seconds of the
  // source, not of the clip, and falls back to 0 without a clip.
  const facts = (): PaletteFacts => {
    const { project, clip, cutsLocked, history } = open.get();
    const { seconds, length, playing } = head.get();
    const moment = clip && momentAt(clip, seconds);
    return {
      project,
      clip,
      cutLocked: cutsLocked,
      playhead: moment?.sourceSeconds ?? 0,
      cutId: moment?.segmentId ?? null,
      canPlay: length > 0,
      playing,
      canUndo: history.past.length > 0,
      canRedo: history.future.length > 0,
      busy: make.get().running !== null,
      renderWhy: renderWhy(project, clip),
      removeWhy: removeWhy(),
      pauseWhy: silence.why(),
    };
  };

  // An action that belongs to no control has no rule, so it is never refused here.
  const why = (action: EditorAction) => {
    const control = CONTROL_OF.get(action);
    return control ? controlWhy(control, facts()) : null;
  };

  const split = () => {
    const at = shown();
    if (!at) return;
    const { clip, project, cut, time } = at;
    const { words = [], sentences = [] } = project.transcript ?? {};
    // Whoever paused chose the very frame; a key pressed while it plays means the gap in the speech nearby.
    const near = head.get().playing ? snapCutPoint(cut, time, words, sentences).at : time;
    // The nearby gap may lie so close to an edge that one half would not be kept. The split then
    // falls back to the exact time of the playhead.
    const fits = cutKept(cut.sourceStart, near) && cutKept(near, cut.sourceEnd);
    open.dispatch({
      type: 'split-segment',
      clipId: clip.id,
      segmentId: cut.id,
      atSourceSeconds: fits ? near : time,
      newSegmentId: newId(),
    });
  };

  // Answers a handler for one edge. When `trimEdgeTo` gives no range, nothing is dispatched and
  // the undo history stays as it was.
  const trim = (edge: 'start' | 'end') => () => {
    const at = shown();
    const range = at && trimEdgeTo(at.cut, edge, at.time, at.project.source?.durationSeconds);
    if (range) open.dispatch({ type: 'trim-segment', clipId: at.clip.id, segmentId: at.cut.id, ...range });
  };

  const remove = () => {
    const { clip } = open.get();
    const picked = target();
    if (!clip || !picked) return;
    const clipId = clip.id;
    // One command maker for each kind of pick; the Record type makes a missing kind a type error.
    // A caption is hidden rather than removed, and a title is set to the mode 'none'.
    const commands: Record<typeof picked.kind, (id: string) => EditCommand> = {
      layer: (layerId) => ({ type: 'remove-layer', clipId, layerId }),
      cut: (segmentId) => ({ type: 'remove-segment', clipId, segmentId }),
      caption: (captionId) => ({ type: 'set-caption-hidden', clipId, captionId, hidden: true }),
      title: () => ({ type: 'set-title', clipId, title: { mode: 'none' } }),
    };
    // A pick without an id still fits the table, because the title's maker ignores its argument.
    open.dispatch(commands[picked.kind]('id' in picked ? picked.id : ''));
  };

  // Pauses before seeking, so that playback doesn't run on from the new place. The sum isn't
  // limited here: a step back at 0 passes a negative time to `seek`.
  const step = (seconds: number) => () => {
    head.pause();
    head.seek(head.get().seconds + seconds);
  };
  // Unlike `step`, this doesn't pause, so a playing clip isn't stopped by the jump.
  const toCut = (direction: -1 | 1) => () => {
    const { clip } = open.get();
    if (clip) head.seek(cutStartBeside(clip, head.get().seconds, direction));
  };

  // The built-in handlers. An action missing here does nothing until a part of the editor provides
  // it.
  const handlers: Partial<Record<EditorAction, () => void>> = {
    'toggle-play': head.toggle,
    'frame-back': step(-FRAME_SECONDS),
    'frame-on': step(FRAME_SECONDS),
    'second-back': step(-1),
    'second-on': step(1),
    'cut-back': toCut(-1),
    'cut-on': toCut(1),
    'to-start': () => head.seek(0),
    'to-end': () => head.seek(head.get().length),
    split,
    'trim-before': trim('start'),
    'trim-after': trim('end'),
    remove,
    // One call clears the four kinds of pick together, so no older pick is left for `target` to
    // find.
    unpick: () => open.pick({ cutId: null, captionId: null, layerId: null, stagePick: null }),
    undo: open.undo,
    redo: open.redo,
    export: () => void make.exportOneClip(),
  };

  /** Controls without a key. */
  const others: Partial<Record<Control, () => void>> = {
    pauseBatchRun: silence.runPauseBatch,
    preview: () => void make.renderFullPreview(),
  };

  const run = (action: EditorAction) => {
    // The check comes before the choice of handler, so a provided handler is held back by the same
    // rule as a built-in one.
    if (why(action)) return;
    (provided.get(action) ?? handlers[action])?.();
  };

  return {
    why,
    facts,
    run,
    runControl(control) {
      const { action } = CONTROLS[control];
      // A control with an action goes through `run`, which also finds provided handlers. One
      // without an action needs its own check here, as `run` never sees it.
      if (action) run(action);
      else if (!controlWhy(control, facts())) others[control]?.();
    },
    provide(handlersOfPart) {
      const rows = Object.entries(handlersOfPart) as [EditorAction, () => void][];
      for (const [action, run] of rows) provided.set(action, run);
      return () => {
        // Removes a handler only while it is still the one in place. If a second part has since
        // provided the same action, the first part's cleanup leaves that handler alone. A replaced
        // handler isn't brought back later; the built-in one applies again.
        for (const [action, run] of rows) if (provided.get(action) === run) provided.delete(action);
      };
    },
  };
}

/** Where the cut begins that plays before or after a moment; back from inside a cut is its own start. */
function cutStartBeside(clip: Clip, seconds: number, direction: -1 | 1): number {
  // Converts a cut's start to seconds of the clip. The id tells apart two cuts that start at the
  // same source second.
  const startOf = ({ id, sourceStart }: Segment) =>
    secondsOf(clip, { sourceSeconds: sourceStart, segmentId: id });
  // Both searches below rely on these starts rising in the order of the segments.
  const starts = clip.segments.map(startOf);
  if (direction < 0) return starts.findLast((start) => start < seconds - ON_EDGE_SECONDS) ?? 0;
  // After the last start the answer is infinity, and `seek` is left to turn it into the clip's
  // end.
  return starts.find((start) => start > seconds + ON_EDGE_SECONDS) ?? Number.POSITIVE_INFINITY;
}

/**
 * The bridge is passed as a function, so `qxDesktop` is looked up when it is needed and may be
 * absent while this module loads.
 */
export const makeJobs = createMakeJobs({ editor, bridge: () => globalThis.qxDesktop });
export const pauses = createPauses(editor, () => globalThis.qxDesktop?.shorts.getAudioLevels);
export const actions = createWorkspaceActions(editor, playhead, makeJobs, pauses);

/** Keeps what was typed into caption lines, on the stage and in the script. */
export const applyCaptionEdits = createCaptionEdits(editor, () => localStorage);

export function usePauses<Part>(select: (state: PauseState) => Part): Part {
  return useStore(pauses, select);
}

/**
 * Listens to the four stores that `facts` reads; a fact from another store would need its store
 * added here. It stands outside the hooks to stay the same function on each render, since React
 * subscribes again whenever that function changes.
 */
function subscribe(listener: () => void): () => void {
  const ends = [editor, playhead, makeJobs, pauses].map((store) => store.subscribe(listener));
  return () => {
    for (const end of ends) end();
  };
}

export function useControlWhy(control: Control): string | null {
  // The snapshot is the reason's text, which React compares by value. Returning `facts()` itself
  // would give a new object each time and make React render without end.
  return useSyncExternalStore(subscribe, () => controlWhy(control, actions.facts()));
}

/** Why an action can't be done now. Draws again only when the reason changes, also while the clip plays. */
export function useWhy(action: EditorAction): string | null {
  return useSyncExternalStore(subscribe, () => actions.why(action));
}

/**
 * False outside the desktop app, where `qxDesktop` is missing; 'darwin' is the platform name of
 * macOS.
 */
export const hasCommandKey = () => globalThis.qxDesktop?.platform === 'darwin';

/** The key of an action, to show beside its name. */
export const keyOf = (action: EditorAction): string => keyLabel(action, hasCommandKey());
