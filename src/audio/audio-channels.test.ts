import { expect, test, vi } from 'vitest';
import { createRenderPlanner } from '#render/render-plan.ts';
import { PLAIN_PLAN } from '#render/testing/plain-services.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { estimateSilenceTrim } from './audio-channels.ts';

test('tells what each level of trimming does, from plans made one after another', async () => {
  let measuring = 0;
  const ensureSilenceMap = vi.fn(async () => {
    measuring += 1;
    expect(measuring).toBe(1);
    await Promise.resolve();
    measuring -= 1;
    return [
      { startSeconds: 10, endSeconds: 12 },
      { startSeconds: 18, endSeconds: 20 },
    ];
  });
  const create = createRenderPlanner({ ...PLAIN_PLAN, ensureSilenceMap });
  const captions = [{ startSeconds: 2, endSeconds: 8, text: '말' }];
  const payload: RenderPayload = {
    videoPath: '/talk.mp4',
    speed: 2,
    candidate: { segments: [{ sourceStartSeconds: 10, sourceEndSeconds: 20, captions }] },
  };
  const summary = await estimateSilenceTrim(payload, create);
  expect(summary?.modes.off).toEqual({ seconds: 5, deltaSeconds: 0, places: 0 });
  // 0.15 s of the pause stay before the speech and 0.3 s after it.
  expect(summary?.modes.normal).toMatchObject({ deltaSeconds: -1.775, places: 2 });
  expect(ensureSilenceMap).toHaveBeenCalledTimes(3);
  expect(await estimateSilenceTrim({ ...payload, candidate: { segments: [] } }, create)).toBeNull();
});
