import type { AdjustedTurn } from '#editing/say/say-adjust.ts';
import type { SayNearTab, SayStep } from '#shared/say-types.ts';
import { createStore } from '#ui/kit/state/store.ts';
import type { SayMissLine } from './say-misses.ts';

export interface SayTurn extends AdjustedTurn {
  text: string;
  /** `asking`: the server is interpreting it. `plan`: it waits for the user's choices. `unknown`: nothing was done. */
  state: 'asking' | 'plan' | 'done' | 'unknown';
  /** Messages on what was done. */
  lines: string[];
  /** Steps that wait for the user's choices. `picks` uses their indexes. */
  steps: SayStep[];
  picks: Record<number, string>;
  /** Steps that weren't understood. */
  rest: SayStep[];
  near: SayNearTab | null;
  misses: SayMissLine[];
  /** Tabs that show the result. */
  tabs: string[];
  /** Lets the same text get the server's answer again, without another request. */
  giveBack?(): void;
}

export const sayTurns = createStore<{ turns: readonly SayTurn[] }>({ turns: [] });
