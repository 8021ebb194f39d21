/*
 * Connects the page's alignment channels to the controller. Most calls pass straight through; the
 * `align` payload is first brought into the shape of a request, with fallbacks for missing or
 * wrong fields.
 */
import type { RegisterHandle } from '#bridge/contract.ts';
import { looseNumber } from '#shared/numbers.ts';
import { textOf } from '#shared/record.ts';
import type { CaptionAlignController } from './caption-align-controller.ts';

/**
 * Undefined, not an empty list, for anything else: missing `sentences` select alignment by ranges,
 * while an empty list would still select alignment by sentences.
 */
const listOf = (value: unknown) => (Array.isArray(value) ? value : undefined);

export function registerAlignChannels(handle: RegisterHandle, aligner: CaptionAlignController): void {
  handle('qx:shorts:precision-align:get-state', () => aligner.getStateAsync());
  handle('qx:shorts:precision-align:download', () => aligner.startDownload());
  handle('qx:shorts:precision-align:cancel-download', () => aligner.cancelDownload());
  handle('qx:shorts:precision-align:delete-model', () => aligner.deleteModel());
  handle('qx:shorts:precision-align:cancel', () => aligner.cancelAlign());
  handle('qx:shorts:precision-align:align', (_event, payload) =>
    aligner.align({
      mediaPath: textOf(payload?.videoPath),
      mediaDuration: looseNumber(payload?.mediaDuration),
      ranges: listOf(payload?.ranges) ?? [],
      words: listOf(payload?.words) ?? [],
      sentences: listOf(payload?.sentences),
      background: payload?.background === true,
    }),
  );
}
