// The open project with its history, the open clip and the selection. Components read it with `useEditor` and
// `useClip`; event handlers call it directly.

import { followCuts } from '#editing/layers/follow-cuts.ts';
import { PICK_RULES, type Picked, type PickedKind } from '#editing/picked.ts';
import { followWords } from '#editing/script/follow-words.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { AutomaticCommand, EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Clip, emptyProject, newId, type Project } from '#shared/project/project-types.ts';
import { createStore, type Readable, useStore } from '#ui/kit/state/store.ts';
import { tabFor } from '#ui/places/register.ts';
import type { EditRule } from '#ui/places/steps.ts';
import {
  carryHistoryMeta,
  dropStep,
  type HistoryMeta,
  type HistoryOptions,
  type HistoryState,
  historyLabel,
  jumpTo,
  otherStates,
  pushHistory,
  redo,
  startHistory,
  undo,
} from './edit-history.ts';
import { editNoticeFor } from './edit-notices.ts';

interface Notice {
  text: string;
  tone?: 'fail';
  /** The project after the action. Undo is offered while the project is unchanged. */
  undoes?: Project;
  /** What the edit removed from lines that the user had changed. */
  loss?: string;
  action?: { label: string; onClick(): void };
}

export interface EditorState {
  /** The one thing on which the keys act. It is let go when the clip no longer contains it. */
  picked: Picked | null;
  /** The user wants to write the text of what is picked, so its field takes the focus (`useWritingField`). */
  isWriting: boolean;
  history: HistoryState;
  /** The current state of the project. Without an id when no project is open. */
  project: Project;
  clip: Clip | null;
  tab: string;
  cutsLocked: boolean;
  layersLocked: boolean;
  notice: Notice | null;
  /** Takes back the last action, if what it changed isn't stored in the project. */
  bringBack: (() => void) | null;
}

export interface Editor extends Readable<EditorState> {
  open(project: Project, clipId?: string | null): void;
  /** Opens a project with the history that it had when it was closed. */
  resume(history: HistoryState, clipId?: string | null): void;
  close(): void;
  openClip(clipId: string): void;
  /** Applies one command as one undo step. All `dispatch` functions return whether anything changed. */
  dispatch(command: EditCommand): boolean;
  /**
   * Commands with the same key in quick succession form one undo step. `goesOn` states explicitly whether the same drag
   * continues. `isWhole`: the command replaces the step's earlier ones, so that a drag can return to its start without
   * losses.
   */
  dispatchCoalesced(
    command: EditCommand,
    key: string,
    options?: { goesOn?: boolean; isWhole?: boolean },
  ): boolean;
  /** Drops the step of a drag that was cancelled or led back to its start. What it had erased can be redone again. */
  endDrag(how: { canceled: boolean }): void;
  dispatchAll(commands: readonly EditCommand[], key?: string): boolean;
  /** Applies a result that has taken time. What the user has undone meanwhile can still be redone. */
  lay(commands: readonly EditCommand[], key?: string): void;
  /**
   * Applies an automatic step, which is no undo step. Other states of the history receive it when they are shown.
   */
  amend(command: AutomaticCommand): void;
  /** Lets states of a history receive commands when they are shown. */
  owe(states: readonly Project[], commands: readonly EditCommand[]): void;
  /** Returns an earlier state of the project with the measurements that have arrived since. */
  measured(project: Project): Project;
  /** Registers a rule whose commands join the undo step of each edit. The returned function removes it. */
  follow(rule: EditRule): () => void;
  /** Lets undo restore something that isn't stored in the project, until an edit comes. */
  undoBy(bringBack: () => void): void;
  undo(): void;
  redo(): void;
  jumpTo(depth: number): void;
  pick(picked: Picked | null, options?: { toWrite?: boolean }): void;
  /** Does nothing for an unregistered tab. */
  openTab(id: string): void;
  lock(locks: Partial<Pick<EditorState, 'cutsLocked' | 'layersLocked'>>): void;
  /** Shows a message in the notice line. `undo` adds a button that undoes the last step. */
  say(text: string, options?: { undo?: boolean } & Pick<Notice, 'tone' | 'action'>): void;
  hush(): void;
  /** Names of the steps, by the state that each has made. */
  readonly steps: HistoryMeta;
}

const NOTHING_PICKED = { picked: null, isWriting: false } as const;

/** When undo or redo doesn't change the open clip, the clip that it changed is opened. */
function clipToSee(before: Project, after: Project, openId: string | undefined): string | undefined {
  const changed = after.clips.filter((clip) => !before.clips.some((other) => same(other, clip)));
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
    bringBack: null,
  });
  const steps: HistoryMeta = new WeakMap();
  const rules = new Set<EditRule>();
  /** The key of the last drag. An arrow key right after it changes the same thing, but is a step of its own. */
  let dragKey: string | null = null;
  /** Commands that a state of the history hasn't received yet. Updating all states at once would take seconds. */
  const owed = new WeakMap<Project, readonly EditCommand[]>();
  /** The state that replaced another one when an automatic step arrived. */
  const replacedBy = new WeakMap<Project, Project>();

  /** Shows a history. The open clip stays open if the project contains it; otherwise the clip at its position opens. */
  const show = (history: HistoryState, clipId: string | null | undefined, change?: Partial<EditorState>) => {
    const project = history.present;
    const before = store.get();
    const place = before.project.clips.findIndex(({ id }) => id === clipId);
    const inPlace = project.clips[Math.min(place, project.clips.length - 1)];
    const clip = project.clips.find(({ id }) => id === clipId) ?? inPlace ?? project.clips[0] ?? null;
    const { picked } = before;
    const isStillThere =
      picked && clip && clip.id === before.clip?.id && PICK_RULES[picked.kind].isIn(clip, picked.id);
    store.set({ history, project, clip, ...(!isStillThere && NOTHING_PICKED), ...change });
  };

  const dispatchAll = (commands: readonly EditCommand[], key = newId(), given: HistoryOptions = {}) => {
    const { history: before, clip } = store.get();
    const at = now();
    // A measurement that arrived during a drag exists only in the drag's own states, so these can't be replaced.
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
    show(history, clip?.id, { bringBack: null });
    // Compares with the state before the whole step, so that a drag finally reports everything it removed.
    const told = editNoticeFor(start, present);
    if (!told && goesOn && store.get().notice?.loss) store.set({ notice: null });
    if (told) {
      const { text } = told;
      store.set({ notice: { text, loss: text, ...(told.undo && { undoes: present }) } });
    }
    return true;
  };
  /** Applies an automatic step and what must follow it, so that elements stay on their scenes when cuts move. */
  const afterStep = (project: Project, command: EditCommand) => {
    const next = applyCommand(project, command);
    return next === project
      ? project
      : [...rules].reduce((state, rule) => rule(project, state).reduce(applyCommand, state), next);
  };
  const owe = (states: readonly Project[], commands: readonly EditCommand[]) => {
    for (const state of new Set(states)) owed.set(state, [...(owed.get(state) ?? []), ...commands]);
  };
  /** Returns the history with these steps applied to its current state. */
  const amended = (before: HistoryState, commands: readonly EditCommand[]) => {
    const history = { ...before, present: commands.reduce(afterStep, before.present) };
    if (history.present !== before.present) replacedBy.set(before.present, history.present);
    carryHistoryMeta(steps, before, history);
    return history;
  };
  const measured = (project: Project) => {
    let state = project;
    for (let next = replacedBy.get(state); next; next = replacedBy.get(state)) state = next;
    return (owed.get(state) ?? []).reduce(afterStep, state);
  };
  /** Replaces states without changing the steps. An offer to undo remains valid. */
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
    show(history, clipToSee(project, history.present, clip?.id), { notice: null, bringBack: null });
  };

  const resume = (history: HistoryState, clipId?: string | null) =>
    show(history, clipId, {
      ...NOTHING_PICKED,
      cutsLocked: false,
      layersLocked: false,
      notice: null,
      bringBack: null,
    });

  return {
    get: store.get,
    subscribe: store.subscribe,
    open: (project, clipId) => resume(startHistory(project), clipId),
    resume,
    close: () => show(nothing, null, { notice: null }),
    openClip: (clipId) => show(store.get().history, clipId, { notice: null }),
    dispatch: (command) => dispatchAll([command]),
    dispatchCoalesced(command, key, { goesOn, isWhole } = {}) {
      const isAfterDrag = goesOn === undefined && key === dragKey;
      dragKey = goesOn === undefined ? null : key;
      if (goesOn === undefined && !isAfterDrag) return dispatchAll([command], key, { isWhole });
      return dispatchAll([command], key, { isWhole, windowMs: goesOn ? Number.POSITIVE_INFINITY : -1 });
    },
    endDrag({ canceled }) {
      const { history } = store.get();
      const start = history.lastKey === dragKey && history.past.at(-1);
      if (start && (canceled || same(history.present, measured(start)))) travel(dropStep(history));
    },
    dispatchAll: (commands, key) => dispatchAll(commands, key),
    lay(commands, key) {
      const { future } = store.get().history;
      if (!dispatchAll(commands, key, { windowMs: Number.POSITIVE_INFINITY })) return;
      owe(future, commands);
      store.set({ history: { ...store.get().history, future } });
    },
    owe,
    amend(command) {
      const before = store.get().history;
      owe(otherStates(before), [command]);
      const history = amended(before, [command]);
      if (history.present === before.present) return;
      showInPlace(history);
      const told = editNoticeFor(before.present, history.present);
      if (told) store.set({ notice: { text: told.text } });
    },
    measured,
    follow(rule) {
      rules.add(rule);
      return () => void rules.delete(rule);
    },
    undoBy(bringBack) {
      const { bringBack: earlier } = store.get();
      const takeBack = () => {
        store.set({ bringBack: earlier });
        bringBack();
      };
      store.set({ bringBack: takeBack, notice: null });
    },
    undo() {
      const { bringBack, history } = store.get();
      if (bringBack) bringBack();
      else travel(undo(history));
    },
    redo: () => travel(redo(store.get().history)),
    jumpTo: (depth) => travel(jumpTo(store.get().history, depth)),
    pick: (picked, { toWrite = false } = {}) => store.set({ picked, isWriting: toWrite }),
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
editor.follow(followWords);

export function useEditor<Part>(select: (state: EditorState) => Part): Part {
  return useStore(editor, select);
}

/** Returns the id of what is picked if it is of this kind. */
export const pickedIn = ({ picked }: EditorState, kind: PickedKind): string | null =>
  picked?.kind === kind ? (picked.id ?? null) : null;

export const usePickedId = (kind: PickedKind) => useEditor((state) => pickedIn(state, kind));

function openClipOf({ clip }: EditorState): Clip {
  if (!clip) throw new Error('no clip is open');
  return clip;
}

/** Returns the open clip. Use this only in components that are shown while a clip is open. */
export function useClip(): Clip {
  return useEditor(openClipOf);
}
