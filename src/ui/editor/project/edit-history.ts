// The open project with its undo history. Commands with the same key in quick succession form one step, so that a drag
// or a button press is undone at once.
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { HISTORY_LIMIT, HISTORY_WINDOW_MS } from '#shared/project/editor-limits.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project } from '#shared/project/project-types.ts';
import { HISTORY } from './ko-history.ts';

export interface HistoryState {
  present: Project;
  /** Ordered from oldest to newest. */
  past: Project[];
  /** The state for the next redo comes first. */
  future: Project[];
  /** What the step that made `present` has taken from `future`. It is back as soon as that step is dropped. */
  erased: Project[];
  /** The key and time of the step that made `present`. */
  lastKey: string | null;
  lastAt: number | null;
  /** How many of the oldest states were deleted. */
  dropped: number;
}

export interface HistoryOptions {
  windowMs?: number;
  /**
   * The command describes the whole step, so it replaces the step's earlier commands. This allows a drag to return to
   * its start.
   */
  isWhole?: boolean;
  limit?: number;
}

export function startHistory(project: Project): HistoryState {
  return { present: project, past: [], future: [], erased: [], lastKey: null, lastAt: null, dropped: 0 };
}

/** Applies a command. If it changes nothing, the same history object is returned. */
export function pushHistory(
  history: HistoryState,
  command: EditCommand,
  key?: string | null,
  now: number | null = null,
  { windowMs = HISTORY_WINDOW_MS, isWhole = false, limit = HISTORY_LIMIT }: HistoryOptions = {},
): HistoryState {
  const present = applyCommand(history.present, command);
  if (present === history.present) return history;
  const lastKey = key || null;
  const lastAt = lastKey ? (now ?? 0) : null;
  const since = lastAt !== null && history.lastAt !== null ? lastAt - history.lastAt : -1;
  const goesOn = lastKey !== null && lastKey === history.lastKey && since >= 0 && since <= windowMs;
  const start = goesOn && history.past.at(-1);
  if (start)
    return { ...history, present: isWhole ? applyCommand(start, command) : present, future: [], lastAt };

  const past = [...history.past, history.present];
  const over = Math.max(0, past.length - limit);
  const dropped = history.dropped + over;
  return { present, past: past.slice(over), future: [], erased: history.future, lastKey, lastAt, dropped };
}

export const otherStates = ({ past, future, erased }: HistoryState) => [...past, ...future, ...erased];

/** Returns the history as if the last step had never been made. */
export function dropStep({ past, erased, dropped }: HistoryState): HistoryState {
  return { ...startHistory(past.at(-1)!), past: past.slice(0, -1), future: erased, dropped };
}

/** Moves back (negative) or forward by some states, as far as possible. The next edit starts a new step. */
function travel(history: HistoryState, steps: number): HistoryState {
  const states = [...history.past, history.present, ...history.future];
  const place = Math.min(states.length - 1, Math.max(0, history.past.length + steps));
  if (place === history.past.length) return history;
  return {
    present: states[place]!,
    past: states.slice(0, place),
    future: states.slice(place + 1),
    erased: [],
    lastKey: null,
    lastAt: null,
    dropped: history.dropped,
  };
}

export const undo = (history: HistoryState) => travel(history, -1);
export const redo = (history: HistoryState) => travel(history, 1);

/** `depth` is a value from `historySteps`, counted from the very first state. */
export function jumpTo(history: HistoryState, depth: number): HistoryState {
  return travel(history, depth - history.dropped - history.past.length);
}

// ── The list of steps ───────────────────────────────────────────────────────────────────────────────────

interface StepMeta {
  label: string;
  at: number;
  /** The key used for the step's commands. */
  key?: string;
}
/** Names of the steps, by the state that each has made. Stored outside the history. */
export type HistoryMeta = WeakMap<Project, StepMeta>;

export interface HistoryStep {
  depth: number;
  label: string;
  at: number | null;
  state: 'past' | 'now' | 'future';
}

export function historyLabel(command: EditCommand): string {
  if (command.type === 'set-design') {
    const keys = Object.keys(command.design);
    return (
      HISTORY.design.find(([pattern]) => keys.some((key) => pattern.test(key)))?.[1] ?? HISTORY.anyDesign
    );
  }
  const known = HISTORY.types[command.type];
  return known ?? HISTORY.families.find(([word]) => command.type.includes(word))?.[1] ?? HISTORY.anyEdit;
}

/** Moves the steps' names to new state objects, after a save or merge has replaced the old ones. */
export function carryHistoryMeta(
  meta: HistoryMeta,
  before: HistoryState | null,
  after: HistoryState | null,
): void {
  if (!before || !after || before === after) return;
  const carry = (from: Project, to: Project) => {
    const known = meta.get(from);
    if (from !== to && known) meta.set(to, known);
  };
  carry(before.present, after.present);
  for (const side of ['past', 'future'] as const) {
    if (before[side] === after[side] || before[side].length !== after[side].length) continue;
    for (const [place, state] of before[side].entries()) carry(state, after[side][place]!);
  }
}

export function historySteps(history: HistoryState | null, meta: HistoryMeta): HistoryStep[] {
  if (!history) return [];
  const { past, present, future, dropped } = history;
  return [...past, present, ...future].flatMap((project, place) => {
    if (project === present && place !== past.length) return [];
    const depth = dropped + place;
    const known = meta.get(project);
    return {
      depth,
      label: known?.label ?? (depth === 0 ? HISTORY.start : HISTORY.anyEdit),
      at: known?.at ?? null,
      state: place < past.length ? 'past' : place === past.length ? 'now' : 'future',
    };
  });
}
