import type { StartUp } from './feature.ts';
import { registered } from './register.ts';
import { reportFailure } from './report-failure.ts';

async function run(work: StartUp): Promise<void> {
  try {
    await work.run();
  } catch (error) {
    reportFailure(`start of ${work.id}`, error);
  }
}

/** Dragging in a file doesn't count, because the page must respond to each of its moves. */
const FIRST_MOVES = ['pointermove', 'pointerdown', 'keydown'];

function atFirstMove(work: () => void): void {
  const done = new AbortController();
  const begin = () => {
    done.abort();
    work();
  };
  for (const move of FIRST_MOVES) addEventListener(move, begin, { capture: true, signal: done.signal });
}

/** The first picture waits no longer than this: a shifting layout is better than an empty window. */
const LONGEST_HOLD_MS = 1500;

/**
 * Starts the features' startup work in order, without waiting for each to end. A failure doesn't stop the rest. Resolves when the page
 * can be drawn.
 */
export async function runStartUp(): Promise<void> {
  const holding: Promise<void>[] = [];
  for (const work of registered('startUp')) {
    const begin = () => {
      const running = run(work);
      if (work.holdsPicture) holding.push(running);
    };
    const whenIdle = () => void requestIdleCallback(begin);
    if (work.waits === 'user') atFirstMove(whenIdle);
    else if (work.waits === 'idle') whenIdle();
    else begin();
  }
  await Promise.race([Promise.all(holding), new Promise((late) => setTimeout(late, LONGEST_HOLD_MS))]);
}
