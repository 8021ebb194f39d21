import { textWidthMeasurer } from '#captions/caption-font-metrics.ts';
import { attachedVideoSeconds, resolveIntroCover } from '#render/cover-rules.ts';
import { createSourceOptions } from '#render/source-options.ts';
import { createCaptionExportOffset, createSecondsAroundBody } from '#subtitles/export-offset.ts';
import { createCaptionRows } from '#subtitles/stage/caption-rows.ts';
import { createStageBackdrop } from '#subtitles/stage/stage-backdrop.ts';
import type { StageServices } from '#subtitles/stage/stage-captions.ts';
import { registerStageChannels, type StageChannelServices } from '#subtitles/stage/stage-channels.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

function createStage(core: Core): StageChannelServices {
  const { renderer } = core.slots;
  const { getRenderFontsDir } = renderer;
  const lengths = {
    probeMediaPath: core.mediaProbe.sourceMediaInfo,
    attachedVideoSeconds,
    resolveIntroCover,
    pickAttachedVideo: renderer.pickAttachedVideo,
    pickedThumbnail: renderer.thumbnails.pickedThumbnail,
  };
  const services: StageServices = {
    ...renderer,
    sourceOptions: createSourceOptions(core.mediaProbe),
    secondsAroundBody: createSecondsAroundBody(lengths),
    stageTextWidthOf() {
      const fontsDir = getRenderFontsDir();
      return (family, text, size) => textWidthMeasurer(fontsDir, family)?.(text, size) ?? null;
    },
  };
  return {
    getRenderFontsDir,
    async computeStageCaptions(payload) {
      // This module also loads all motion graphics in order to measure them, so it is loaded only when an editor is
      // open.
      const { createStageCaptions } = await import('#subtitles/stage/stage-captions.ts');
      return createStageCaptions(services)(payload);
    },
    computeCaptionRows: createCaptionRows(renderer),
    computeStageBackdrop: createStageBackdrop(renderer.frames.renderShortPayloadToFrame),
    captionExportOffsetSeconds: createCaptionExportOffset(lengths),
  };
}

/** Shows in the editor what a clip will look like before it is rendered. Needs the renderer. */
export function buildStage(core: Core): Concern {
  const stage = createStage(core);
  core.slots.stage = stage;
  return { register: (frame) => registerStageChannels(frame, stage) };
}
