// Pictures that the core takes out of a video which the page can't play.
import type { SourceSeconds } from '#shared/clocks.ts';
import { same } from '#shared/project/fields.ts';
import { createSlots } from './slots.ts';

interface StillMoment {
  url: string;
  at: SourceSeconds;
  /** Of its longer side. */
  mostPixels: number;
}

/** Each picture is a run of ffmpeg, and a screen may want twenty. */
const slots = createSlots(3);

async function load(moment: StillMoment): Promise<ImageBitmap | null> {
  const answer = await globalThis.qxDesktop?.media.still(moment);
  return answer?.ok ? createImageBitmap(new Blob([answer.jpeg as Uint8Array<ArrayBuffer>])) : null;
}

/** Fetches one picture at a time, and the latest moment wins. `onStill` gets null when the core has none either. */
export function createCoreStills(onStill: (still: ImageBitmap | null) => void) {
  let wanted: StillMoment | null = null;
  let isAsking = false;

  const ask = async () => {
    isAsking = true;
    let giveBack = () => {};
    await new Promise<void>((mine) => {
      giveBack = slots.take(mine);
    });
    const moment = wanted;
    const still = moment && (await load(moment).catch(() => null));
    giveBack();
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
