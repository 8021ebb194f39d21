/**
 * Fetches the pictures and videos that were ordered anew for a film's scenes and that nobody waits for. The next press
 * for their scene gets them without a request.
 */
import type { Waits } from '#ai/create/until-settled.ts';
import { failed } from '#shared/answer.ts';
import type { RedrawStep, RevideoStep, SwapFailure } from '#shared/scratch/swap.ts';
import { swapStepsOf } from '../record/clean-up.ts';
import { saveRun } from '../record/run-file.ts';
import type { StepHandlers } from '../step-handlers.ts';
import { fetchRedraw } from './redraw.ts';
import { fetchRevideo, type RevideoHands } from './revideo.ts';
import type { Press } from './send-step.ts';
import { type FoundRun, isFor, isOverdue, withRunLock } from './swap-record.ts';

interface Fetching
  extends Pick<Press, 'signal' | 'user' | 'waits'>,
    Pick<RevideoHands, 'client' | 'pending'> {
  imageWith(waits: Waits): StepHandlers['image'];
  onReceived(): void;
  /** Writes the whole record, for whoever alone may write it. */
  persist?: Press['persist'];
}

/** Returns whether the server may hold nothing more of them. */
export async function fetchOrdered(found: FoundRun, fetching: Fetching): Promise<boolean> {
  const { dir, run } = found;
  const { user, imageWith, onReceived, persist } = fetching;
  async function isOver(step: RedrawStep | RevideoStep): Promise<boolean> {
    /** The record may be written meanwhile, for example when the page has used another picture. */
    const persistStep = () =>
      withRunLock(found, (stored) => {
        const same = swapStepsOf(stored).find(({ key }) => key === step.key);
        return same && saveRun(dir, Object.assign(same, step) && stored);
      });
    const press = { ...fetching, run, dir, persist: persist ?? persistStep, scene: step.scene };
    const fetch = () =>
      step.kind === 'image' ? fetchRedraw(press, step, imageWith) : fetchRevideo(press, step, fetching);
    const notNow: SwapFailure = { ...failed('failed'), held: true };
    const received = user && isFor(user, run, step) ? await fetch().catch(() => notNow) : notNow;
    if (received.ok) onReceived();
    return received.ok || !received.held;
  }
  const open = swapStepsOf(run).filter((step) => step.status === 'sent' && !isOverdue(step, Date.now()));
  // One that the server never answers must not keep the others waiting until they are deleted.
  return (await Promise.all(open.map(isOver))).every(Boolean);
}
