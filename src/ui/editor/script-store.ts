// What is picked in the script and which line is being typed into. Only the rows that it is about draw again.
import { createStore, useStore } from '#ui/kit/store.ts';

/** Token numbers, as `scriptRows` counts them. */
export interface ScriptPick {
  anchor: number;
  focus: number;
}

/** Places between the characters of a text. */
export interface TextRange {
  from: number;
  to: number;
}

interface LineEdit {
  captionId: string;
  /** What is marked in the text at first; without it the cursor stands at the end. */
  marked?: TextRange;
}

interface ScriptState {
  pick: ScriptPick | null;
  /** The pointer is still picking. */
  isPicking: boolean;
  edit: LineEdit | null;
}

export const script = createStore<ScriptState>({ pick: null, isPicking: false, edit: null });

export const pickedRange = ({ anchor, focus }: ScriptPick) => ({
  from: Math.min(anchor, focus),
  to: Math.max(anchor, focus),
});

/** How many tokens of a stretch are picked, and from which on; as a text, as a new object would draw the row again. */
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
