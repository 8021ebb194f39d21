/*
 * Connects the stage's request channels to the services that compute captions, fonts, backdrop and
 * caption rows. Arguments arrive untyped, so the handlers narrow them before computing, except
 * that the fonts handler leaves this to `readStageFonts`. The revision channel alone keeps state
 * between calls.
 */
import type { RequestFrame } from '#bridge/request-frame.ts';
import { failed } from '#shared/answer.ts';
import { revised, UNKNOWN_BASE, type Version } from '#shared/changes.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { readPayload, readPayloadIn } from '#shared/render/read-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { ComputeCaptionRows } from './caption-rows.ts';
import type { createStageBackdrop } from './stage-backdrop.ts';
import type { ComputeStageCaptions } from './stage-captions.ts';
import { readStageFonts } from './stage-fonts.ts';

export interface StageChannelServices {
  computeStageCaptions: ComputeStageCaptions;
  computeCaptionRows: ComputeCaptionRows;
  computeStageBackdrop: ReturnType<typeof createStageBackdrop>;
  captionExportOffsetSeconds(payload: RenderPayload): Promise<number>;
  getRenderFontsDir(): string | null;
}

export function registerStageChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: StageChannelServices,
): void {
  handle('qx:shorts:stage:captions', (_event, payload) =>
    services.computeStageCaptions(readPayload(payload)),
  );
  // Lives as long as the registration, since each revision is applied to the version left by the
  // call before. If `revised` gives null, the base is lost too: the answer is
  // `failed(UNKNOWN_BASE)`, and the next call starts from null.
  let shown: Version | null = null;
  handle('qx:shorts:stage:captions-of-revision', (_event, revision) => {
    shown = revised(shown, revision);
    return shown ? services.computeStageCaptions(readPayload(shown.value)) : failed(UNKNOWN_BASE);
  });
  handle('qx:shorts:stage:fonts', (_event, wanted) => readStageFonts(services.getRenderFontsDir(), wanted));
  handle('qx:shorts:stage:backdrop', (_event, input) => {
    const { sourceSecond, large } = asRecord(input) ?? {};
    return services.computeStageBackdrop({
      payload: readPayloadIn(input),
      sourceSecond: finiteNumber(sourceSecond) ?? 0,
      large: large === true,
    });
  });
  // A rejected export offset becomes null and the rows still arrive, whereas a failure in
  // `computeCaptionRows` rejects the whole request.
  handle('qx:shorts:caption-rows', async (_event, sent) => {
    const payload = readPayload(sent);
    return {
      ...(await services.computeCaptionRows(payload)),
      exportOffsetSeconds: await services.captionExportOffsetSeconds(payload).catch(() => null),
    };
  });
}
