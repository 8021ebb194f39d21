/**
 * A clip's captions as the editor lists them and the exports write them. They come from the same events that the film
 * shows.
 */

import { buildSegmentBoundaries, captionRowsFromEvents } from '#captions/caption-events.ts';
import { buildCaptionRenderOptions } from '#captions/caption-render-options.ts';
import type { CreateShortsRenderPlan } from '#render/render-plan.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { FAST_PREVIEW_RENDER_SIZE } from '#shared/limits.ts';
import type { CaptionRenderOptions, CaptionRow } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { rateOf } from '#timing/segment-speed.ts';
import { buildCaptionEventsForCandidate } from '../events/candidate-events.ts';

const MIN_SPEED = 0.5;

export interface CaptionRowsAnswer {
  rows: CaptionRow[];
  playbackSpeed: number;
  /** The length of the body as it plays. */
  durationSeconds: PlayedSeconds;
}

interface CaptionRowServices {
  createShortsRenderPlan: CreateShortsRenderPlan;
  resolveCaptionFontOverride: (
    payload: RenderPayload,
  ) => Promise<{ extra: CaptionRenderOptions }> | { extra: CaptionRenderOptions };
}

export type ComputeCaptionRows = (payload: RenderPayload) => Promise<CaptionRowsAnswer>;

export function createCaptionRows(services: CaptionRowServices): ComputeCaptionRows {
  return async function computeCaptionRows(payload) {
    const plan = await services.createShortsRenderPlan(payload, { renderSize: FAST_PREVIEW_RENDER_SIZE });
    const { durationSeconds, playbackSpeed, renderCandidate: candidate } = plan;
    if (!(durationSeconds > 0) || candidate.captions.length === 0) {
      return { rows: [], playbackSpeed, durationSeconds };
    }
    const override = await services.resolveCaptionFontOverride(payload);
    const events = buildCaptionEventsForCandidate({
      candidate,
      duration: durationSeconds,
      clipStart: 0,
      clipEnd: durationSeconds,
      layout: payload.layout,
      options: buildCaptionRenderOptions(payload, {
        preserveCaptionCues: payload.preserveCaptionCues,
        playRes: plan.playRes,
        cutBoundaries: buildSegmentBoundaries(plan.segments),
        // Gaps are filled only in the film. In this list the user's lines keep their own ends.
        ...override.extra,
      }),
    });
    const speed = Math.max(MIN_SPEED, playbackSpeed);
    const rates = plan.segments.flatMap((cut) => cut.captions.map(({ id }) => [id, rateOf(cut)] as const));
    return {
      rows: captionRowsFromEvents(events, speed, new Map(rates)),
      playbackSpeed: speed,
      durationSeconds: durationSeconds / speed,
    };
  };
}
