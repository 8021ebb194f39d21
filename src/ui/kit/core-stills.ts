// Pictures that the core takes out of a video.
import type { SourceSeconds } from '#shared/clocks.ts';
import { same } from '#shared/project/fields.ts';
import { createSlots } from './slots.ts';

interface StillMoment {
  url: string;
  at: SourceSeconds;
  /** Of its longer side. */
  mostPixels: number;
  /** Whether it is likely to be wanted again on another day. */
  keep?: boolean;
}

/** Each picture is a run of ffmpeg, and a screen may want twenty. */
const slots = createSlots(4);

async function load(moment: StillMoment & { onlyKept?: boolean }): Promise<ImageBitmap | null> {
  try {
    const answer = await globalThis.qxDesktop?.media.still(moment);
    return answer?.ok ? await createImageBitmap(new Blob([answer.jpeg as Uint8Array<ArrayBuffer>])) : null;
  } catch {
    return null;
  }
}

/**
 * Fetches one picture at a time, and the latest moment wins. `onStill` gets null when the core has none. While others
 * wait for theirs, only those that are seen get one.
 */
export function createCoreStills(onStill: (still: ImageBitmap | null) => void, isSeen = () => true) {
  let wanted: StillMoment | null = null;
  let isAsking = false;

  const ask = async () => {
    isAsking = true;
    let moment = wanted;
    // What is kept waits for no run.
    let still = moment?.keep ? await load({ ...moment, onlyKept: true }) : null;
    if (!still) {
      let giveBack = () => {};
      await new Promise<void>((mine) => {
        giveBack = slots.take(mine, isSeen);
      });
      moment = wanted;
      still = moment && (await load(moment));
      giveBack();
    }
    isAsking = false;
    if (!wanted) return;
    if (wanted.url === moment?.url) onStill(still);
    if (wanted !== moment) void ask();
  };

  return {
    /** Cheap while nothing changes. */
    show(moment: StillMoment): void {
      if (same(wanted, moment)) return;
      wanted = moment;
      if (!isAsking) void ask();
    },
    stop(): void {
      wanted = null;
    },
  };
}
