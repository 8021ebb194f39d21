// What makes films and stills with the ffmpeg of this computer, for tests that look at the result.
import { mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { SilenceMap } from '#timing/silence-map.ts';
import { createFileRender } from '../encode/render-file.ts';
import { createRenderPlanner } from '../render-plan.ts';
import { createFrameRenderer } from '../stills/render-frame.ts';
import { PLAIN_PLAN, PLAIN_RENDER } from './plain-services.ts';

/** `work` is where films are made, and `stills` where pictures stay. Without the file `subtitles`, films have no texts. */
export function realFilms(
  stills: string,
  work = stills,
  subtitles: string | null = null,
  silences: SilenceMap = [],
) {
  const resolveMediaBinary = (program: string) => program;
  const probe = createMediaProbe(resolveMediaBinary);
  const services = {
    ...PLAIN_RENDER,
    resolveMediaBinary,
    probe,
    createShortsTempDir: async () => mkdtempSync(join(work, 'job-')),
    dropRenderTempDir: async (dir: string) => rmSync(dir, { recursive: true }),
    createShortsRenderPlan: createRenderPlanner({
      ...PLAIN_PLAN,
      ...probe,
      ensureSilenceMap: async () => [...silences],
    }),
    writeAssSubtitles: async () => subtitles,
    getShortsFrameCacheDir: async () => stills,
  };
  const renderFilm = createFileRender({
    ...services,
    withShortRender: (job) => job(),
    getSfxFilePath: String,
  });
  const frames = createFrameRenderer({
    ...services,
    withHeavyMediaLock: (job) => job(),
    rendererVersion: 'test',
  });
  return { services, renderFilm, frames };
}
