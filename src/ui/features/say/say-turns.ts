// The requests that were typed in this editor, with what came of each.
import type { AdjustedTurn } from '#editing/say/say-adjust.ts';
import type { SayNearTab, SayStep } from '#shared/say-types.ts';
import { createStore } from '#ui/kit/store.ts';
import type { SayMissLine } from './say-misses.ts';

export interface SayTurn extends AdjustedTurn {
  text: string;
  /** `asking`: the server reads it. `plan`: a question card waits. `unknown`: nothing ran. */
  state: 'asking' | 'plan' | 'done' | 'unknown';
  /** What was done. */
  lines: string[];
  /** Those that wait for the picks, which are by a step's place among them. */
  steps: SayStep[];
  picks: Record<number, string>;
  /** What wasn't read. */
  rest: SayStep[];
  near: SayNearTab | null;
  misses: SayMissLine[];
  /** Where what was done can be seen. */
  tabs: string[];
}

export const sayTurns = createStore<{ turns: readonly SayTurn[] }>({ turns: [] });
