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

/** Starts the features' work in its order. None waits for another, and one that fails stops nothing. */
export function runStartUp(): void {
  for (const work of registered('startUp')) {
    if (work.idle) requestIdleCallback(() => void run(work));
    else void run(work);
  }
}
