// The open project with its history, the open clip and what is picked in it. One project is open at a time, so the
// page has one `editor`. Components read it with `useEditor` and `useClip`; handlers call it straight.

import { followCuts } from '#editing/layers/follow-cuts.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Clip, emptyProject, newId, type Project } from '#shared/project/project-types.ts';
import { createStore, type Readable, useStore } from '#ui/kit/store.ts';
import { tabFor } from '#ui/places/register.ts';
import type { EditRule } from '#ui/places/steps.ts';
import {
  carryHistoryMeta,
  type HistoryMeta,
  type HistoryOptions,
  type HistoryState,
  historyLabel,
  jumpTo,
  pushHistory,
  redo,
  startHistory,
  undo,
} from './edit-history.ts';
import { editNoticeFor } from './edit-notices.ts';

/** What the next action is about. Picks that are gone from the clip fall away by themselves. */
interface Picked {
  cutId: string | null;
  captionId: string | null;
  layerId: string | null;
  /** A text that was picked on the picture. */
  stagePick: 'title' | 'caption' | null;
}

interface Notice {
  text: string;
  tone?: 'fail';
  /** The project as the action left it; undo is offered as long as it is still so. */
  undoes?: Project;
  /** What the edit took from lines that somebody had set by hand. */
  loss?: string;
  /** What the user may want to do next. */
  action?: { label: string; onClick(): void };
}

export interface EditorState extends Picked {
  history: HistoryState;
  /** The history's present; one without an id while none is open. */
  project: Project;
  clip: Clip | null;
  /** The id of the open tab. */
  tab: string;
  cutsLocked: boolean;
  layersLocked: boolean;
  notice: Notice | null;
}

export interface Editor extends Readable<EditorState> {
  open(project: Project, clipId?: string | null): void;
  close(): void;
  openClip(clipId: string): void;
  /** One command, one undo step. All three tell whether anything changed. */
  dispatch(command: EditCommand): boolean;
  /**
   * Commands with the same key that follow each other closely are one undo step: a drag, a run of key presses.
   * `goesOn`: whether it is the same drag as before, however long the pointer rested or however soon it came back.
   * `isWhole`: the command takes the place of the step's earlier ones, so that nothing is lost on the way there and back.
   */
  dispatchCoalesced(
    command: EditCommand,
    key: string,
    options?: { goesOn?: boolean; isWhole?: boolean },
  ): boolean;
  /** Everything that one press of a button does, as one undo step. */
  dispatchAll(commands: readonly EditCommand[], key?: string): boolean;
  /** A fact rather than an edit, such as that a clip was exported: it holds however far one goes back. */
  note(command: EditCommand): void;
  /** A measurement that came by itself. It is no undo step; the other states get it when they are shown. */
  amend(command: EditCommand): void;
  /** What has to go with every edit: its commands join the edit's step. Until the answered function is called. */
  follow(rule: EditRule): () => void;
  undo(): void;
  redo(): void;
  /** To a step of `historySteps`. */
  jumpTo(depth: number): void;
  pick(picked: Partial<Picked>): void;
  /** A tab that nobody has registered doesn't open. */
  openTab(id: string): void;
  lock(locks: Partial<Pick<EditorState, 'cutsLocked' | 'layersLocked'>>): void;
  /** Shows the one notice line. `undo`: offers to take the last step back. */
  say(text: string, options?: { undo?: boolean } & Pick<Notice, 'tone' | 'action'>): void;
  hush(): void;
  /** What each step is called, by the project that it made. */
  readonly steps: HistoryMeta;
}

const NOTHING_PICKED: Picked = { cutId: null, captionId: null, layerId: null, stagePick: null };

/** What of the picks the clip still holds. */
function stillPicked({ cutId, captionId, layerId, stagePick }: Picked, clip: Clip | null): Picked {
  const cut = clip?.segments.some(({ id }) => id === cutId);
  const line =
    captionId !== null &&
    clip?.segments.some(({ captions }) => captions.some((caption) => caption.captionId === captionId));
  const layer = clip?.design.layers?.some(({ id }) => id === layerId);
  return {
    cutId: cut ? cutId : null,
    captionId: line ? captionId : null,
    layerId: layer ? layerId : null,
    stagePick,
  };
}

/** A step back or forward that leaves the open clip as it is shows the clip that it changed. */
function clipToSee(before: Project, after: Project, openId: string | undefined): string | undefined {
  const changed = after.clips.filter((clip) => !before.clips.includes(clip));
  return changed.some(({ id }) => id === openId) ? openId : (changed[0]?.id ?? openId);
}

export function createEditor(now: () => number = Date.now): Editor {
  const nothing = startHistory(emptyProject('', '', ''));
  const store = createStore<EditorState>({
    ...NOTHING_PICKED,
    history: nothing,
    project: nothing.present,
    clip: null,
    tab: 'script',
    cutsLocked: false,
    layersLocked: false,
    notice: null,
  });
  const steps: HistoryMeta = new WeakMap();
  const rules = new Set<EditRule>();
  /** Amendments that a state of the history still lacks. New word times for all states at once would take seconds. */
  const owed = new WeakMap<Project, readonly EditCommand[]>();

  /** Shows a history; the clip stays open while the project has it, else the one that stands in its place opens. */
  const show = (history: HistoryState, clipId: string | null | undefined, change?: Partial<EditorState>) => {
    const project = history.present;
    const before = store.get();
    const place = before.project.clips.findIndex(({ id }) => id === clipId);
    const inPlace = project.clips[Math.min(place, project.clips.length - 1)];
    const clip = project.clips.find(({ id }) => id === clipId) ?? inPlace ?? project.clips[0] ?? null;
    const picked = clip?.id === before.clip?.id ? stillPicked(before, clip) : NOTHING_PICKED;
    store.set({ history, project, clip, ...picked, ...change });
  };

  const dispatchAll = (commands: readonly EditCommand[], key = newId(), given: HistoryOptions = {}) => {
    const { history: before, clip } = store.get();
    const at = now();
    // A measurement that came during a drag is only in what the drag has made.
    const isWhole = given.isWhole && !owed.has(before.past.at(-1)!);
    const options = { ...given, isWhole };
    const edited = commands.reduce((state, command) => pushHistory(state, command, key, at, options), before);
    if (edited === before) return false;
    let { present } = edited;
    const goesOn = edited.past === before.past;
    const start = edited.past.at(-1)!;
    const last = goesOn && isWhole ? start : before.present;
    for (const rule of rules) present = rule(last, present).reduce(applyCommand, present);
    const history = { ...edited, present };
    if (present !== start) steps.set(present, { label: historyLabel(commands[0]!), at, key });
    show(history, clip?.id);
    // Counted from before the whole step, so that a drag tells at its end what it took in all.
    const told = editNoticeFor(start, present);
    if (!told && goesOn && store.get().notice?.loss) store.set({ notice: null });
    if (told) {
      const { text } = told;
      store.set({ notice: { text, loss: text, ...(told.undo && { undoes: present }) } });
    }
    return true;
  };
  /** The same history with these commands applied to its present. */
  const amended = (before: HistoryState, commands: readonly EditCommand[]) => {
    const history = { ...before, present: commands.reduce(applyCommand, before.present) };
    carryHistoryMeta(steps, before, history);
    return history;
  };
  /** Shows other states in the place of the same steps. An offer to undo stays. */
  const showInPlace = (history: HistoryState) => {
    const { project, clip, notice } = store.get();
    const undoes = notice?.undoes === project && history.present;
    show(history, clip?.id, undoes ? { notice: { ...notice!, undoes } } : {});
  };
  const travel = (reached: HistoryState) => {
    const { project, clip } = store.get();
    const lacking = owed.get(reached.present);
    owed.delete(reached.present);
    const history = lacking ? amended(reached, lacking) : reached;
    show(history, clipToSee(project, history.present, clip?.id), { notice: null });
  };

  return {
    get: store.get,
    subscribe: store.subscribe,
    open: (project, clipId) =>
      show(startHistory(project), clipId, {
        ...NOTHING_PICKED,
        cutsLocked: false,
        layersLocked: false,
        notice: null,
      }),
    close: () => show(nothing, null, { notice: null }),
    openClip: (clipId) => show(store.get().history, clipId, { notice: null }),
    dispatch: (command) => dispatchAll([command]),
    dispatchCoalesced: (command, key, { goesOn, isWhole } = {}) =>
      dispatchAll([command], key, {
        isWhole,
        ...(goesOn !== undefined && { windowMs: goesOn ? Number.POSITIVE_INFINITY : -1 }),
      }),
    dispatchAll: (commands, key) => dispatchAll(commands, key),
    note(command) {
      const before = store.get().history;
      const noted = (state: Project) => {
        const next = applyCommand(state, command);
        if (owed.has(state)) owed.set(next, owed.get(state)!);
        return next;
      };
      const { past, present, future } = before;
      const history = {
        ...before,
        past: past.map(noted),
        present: noted(present),
        future: future.map(noted),
      };
      carryHistoryMeta(steps, before, history);
      showInPlace(history);
    },
    amend(command) {
      const before = store.get().history;
      for (const state of new Set([...before.past, ...before.future])) {
        owed.set(state, [...(owed.get(state) ?? []), command]);
      }
      const history = amended(before, [command]);
      if (history.present === before.present) return;
      showInPlace(history);
      const told = editNoticeFor(before.present, history.present);
      if (told) store.set({ notice: { text: told.text } });
    },
    follow(rule) {
      rules.add(rule);
      return () => void rules.delete(rule);
    },
    undo: () => travel(undo(store.get().history)),
    redo: () => travel(redo(store.get().history)),
    jumpTo: (depth) => travel(jumpTo(store.get().history, depth)),
    pick: (picked) => store.set(picked),
    openTab: (id) => store.set({ tab: tabFor(id)?.id ?? store.get().tab }),
    lock: (locks) => store.set(locks),
    say(text, { undo: offersUndo, tone, action } = {}) {
      const { notice: before, project } = store.get();
      const loss = offersUndo && before?.undoes === project && before.loss;
      store.set({
        notice: {
          text: loss ? `${text}. ${loss}` : text,
          ...(loss && { loss }),
          ...(tone && { tone }),
          ...(action && { action }),
          ...(offersUndo && { undoes: project }),
        },
      });
    },
    hush: () => store.set({ notice: null }),
    steps,
  };
}

export const editor = createEditor();
editor.follow(followCuts);

export function useEditor<Part>(select: (state: EditorState) => Part): Part {
  return useStore(editor, select);
}

function openClipOf({ clip }: EditorState): Clip {
  if (!clip) throw new Error('no clip is open');
  return clip;
}

/** The open clip, for everything that is only shown while there is one: stage, timeline and panels. */
export function useClip(): Clip {
  return useEditor(openClipOf);
}
