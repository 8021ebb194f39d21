// Pictures of the clip that the core draws, for sources that the page can't play. One is drawn at a time, and the
// latest moment wins.

import type { SourceSeconds } from '#shared/clocks.ts';
import { mediaSrc } from '#shared/media-src.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';

export interface StillMoment {
  payload: RenderPayload;
  sourceSecond: SourceSeconds;
}

export interface StageStillsOptions {
  ask: (moment: StillMoment) => Promise<{ frameUrl: string }> | undefined;
  /** Null: the core can't draw one either. */
  onStill: (image: HTMLImageElement | null) => void;
}

export function createStageStills({ ask, onStill }: StageStillsOptions) {
  let wanted: StillMoment | null = null;
  let isAsking = false;

  const load = async (moment: StillMoment) => {
    const answer = await ask(moment);
    if (!answer) return null;
    const image = new Image();
    image.src = mediaSrc(answer.frameUrl);
    await image.decode();
    return image;
  };

  const run = async () => {
    isAsking = true;
    let moment = wanted;
    while (moment) {
      const image = await load(moment).catch(() => null);
      onStill(image);
      moment = wanted === moment ? null : wanted;
    }
    isAsking = false;
  };

  return {
    /** Cheap while nothing changes. */
    show(moment: StillMoment): void {
      if (wanted?.payload === moment.payload && wanted.sourceSecond === moment.sourceSecond) return;
      wanted = moment;
      if (!isAsking) void run();
    },
  };
}
