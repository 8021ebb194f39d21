// The selection in the script and the line being edited. Only affected rows render again.
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { editor } from '../project/editor-store.ts';

/** Token numbers, as counted by `scriptRows`. */
export interface ScriptPick {
  anchor: number;
  focus: number;
}

/** Positions between characters. */
export interface TextRange {
  from: number;
  to: number;
}

interface LineEdit {
  captionId: string;
  /** The text that is selected at first. Without it, the cursor is at the end. */
  marked?: TextRange;
}

interface ScriptState {
  pick: ScriptPick | null;
  /** The user is still dragging the selection. */
  isPicking: boolean;
  edit: LineEdit | null;
}

export const script = createStore<ScriptState>({ pick: null, isPicking: false, edit: null });

// The keys act on what was chosen last, so words and anything else let go of each other.
script.subscribe(() => {
  if (script.get().pick) editor.pick(null);
});
editor.subscribe(() => {
  if (editor.get().picked) script.set({ pick: null });
});

export const pickedRange = ({ anchor, focus }: ScriptPick) => ({
  from: Math.min(anchor, focus),
  to: Math.max(anchor, focus),
});

/** The selected part of a range of tokens. Compared as a text, because a new object would render the row again. */
export function usePickedIn(first: number, count: number): { from: number; to: number } | null {
  const key = useStore(script, ({ pick }) => {
    if (!pick) return '';
    const range = pickedRange(pick);
    const from = Math.max(range.from, first);
    const to = Math.min(range.to, first + count - 1);
    return from <= to ? `${from} ${to}` : '';
  });
  if (!key) return null;
  const [from, to] = key.split(' ').map(Number) as [number, number];
  return { from, to };
}
