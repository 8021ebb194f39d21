// Still pictures that the core extracts from videos.
import type { SourceSeconds } from '#shared/clocks.ts';
import { same } from '#shared/project/checks/fields.ts';
import { createSlots } from '../state/slots.ts';

interface StillMoment {
  url: string;
  at: SourceSeconds;
  /** Upper limit for the picture's longer side. */
  mostPixels: number;
  /** Whether the core stores the picture for later sessions. */
  keep?: boolean;
}

/** Each picture starts an ffmpeg process, and a screen may need twenty pictures. */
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
 * Fetches one picture at a time; only the latest requested moment is shown. `onStill` gets null when the core has no
 * picture. Pictures in view are fetched before others.
 */
export function createCoreStills(onStill: (still: ImageBitmap | null) => void, isSeen = () => true) {
  let wanted: StillMoment | null = null;
  let arrived: StillMoment | null = null;
  let isAsking = false;

  const ask = async () => {
    isAsking = true;
    let moment = wanted;
    // A stored picture needs no ffmpeg process, so it doesn't wait for a free slot.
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
    arrived = moment;
    if (wanted.url === moment?.url) onStill(still);
    if (wanted !== moment) void ask();
  };

  return {
    /** Does nothing when the moment is the same as before. */
    show(moment: StillMoment): void {
      if (same(wanted, moment)) return;
      wanted = moment;
      if (!isAsking) void ask();
    },
    /** Whether the picture of the latest moment hasn't arrived yet. */
    isLate: () => wanted !== arrived,
    stop(): void {
      wanted = null;
    },
  };
}
