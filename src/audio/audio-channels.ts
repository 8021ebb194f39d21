import { setTimeout as wait } from 'node:timers/promises';
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { CreateShortsRenderPlan } from '#render/render-plan.ts';
import { FAST_PREVIEW_RENDER_SIZE } from '#shared/limits.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { SILENCE_TRIM_MODES, type SilenceTrimMode } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import type { Variables } from '#shared/variables.ts';
import { summarizeTrimModes, type TrimSummary } from '#timing/plan-length.ts';
import { LEVEL_STEP_SECONDS } from './level-curve.ts';
import type { SoundMeasures } from './sound-measures.ts';

const MAX_DELAY_MS = 30 * 60_000;

interface AudioServices extends SoundMeasures {
  sourceMediaInfo: MediaProbe['sourceMediaInfo'];
  createShortsRenderPlan: CreateShortsRenderPlan;
  env: Variables;
}

export function registerAudioChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: AudioServices,
): void {
  const { ensureSilenceMap, ensureAudioLevels, sourceMediaInfo, createShortsRenderPlan, env } = services;

  handle('qx:shorts:silence-map', async (_event, payload) => {
    const path = payload?.videoPath;
    const length = (await sourceMediaInfo(path))?.durationSeconds;
    return { intervals: await ensureSilenceMap(path, length, { queued: true }) };
  });

  handle('qx:shorts:audio-levels', async (_event, payload) => {
    const path = payload?.videoPath;
    // Simulates slow answers, so that developers can see how the page handles them.
    const delay = finiteNumber(env.QX_AUDIO_LEVELS_DELAY_MS) ?? 0;
    if (path && delay > 0) await wait(Math.min(delay, MAX_DELAY_MS));
    return { step: LEVEL_STEP_SECONDS, levels: await ensureAudioLevels(path) };
  });

  handle('qx:shorts:silence:estimate', async (_event, payload) => {
    try {
      return await estimateSilenceTrim(readPayload(payload), createShortsRenderPlan);
    } catch (error) {
      const message = error instanceof Error ? error.message : error;
      console.info(`쉬는 곳 줄이기를 못 쟀습니다 — 칩만 보입니다: ${message}`);
      return null;
    }
  });
}

/**
 * Computes the estimates from the same plans that would be rendered. They are made one after another, because the first
 * one measures the source.
 */
export async function estimateSilenceTrim(
  payload: RenderPayload,
  createShortsRenderPlan: CreateShortsRenderPlan,
): Promise<TrimSummary | null> {
  const segments = payload.candidate?.segments;
  if (!payload.videoPath || !Array.isArray(segments) || segments.length === 0) return null;
  const plans: Partial<Record<SilenceTrimMode, RenderPlan>> = {};
  for (const silenceTrimMode of SILENCE_TRIM_MODES) {
    plans[silenceTrimMode] = await createShortsRenderPlan(
      { ...payload, silenceTrimMode },
      { renderSize: FAST_PREVIEW_RENDER_SIZE },
    );
  }
  return summarizeTrimModes(plans);
}
