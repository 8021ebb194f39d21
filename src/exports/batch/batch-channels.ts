import type { AskerEvent } from '#bridge/contract.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { fileExists } from '#kit/file-facts.ts';
import { getUniqueOutputPath } from '#media/export-name.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { JobEnd } from '#shell/stores/job-board.ts';
import { requireFolder, savingInto } from '../save-failure.ts';
import type { SingleExportServices } from '../single-export.ts';
import { type BatchStop, fileNumber, runBatchItems } from './batch-render.ts';
import type { ExportFolderStore } from './export-folder-store.ts';
import type { BatchRequest, BatchResult } from './requests.ts';

const NO_ITEMS_TEXT = '렌더링할 쇼츠 편집안을 선택해 주세요.';
const MAX_LOGGED = 2000;

export interface BatchServices extends Omit<SingleExportServices, 'savePlaces'> {
  batchStop: BatchStop;
  exportFolder: Pick<ExportFolderStore, 'resolveBatchFolder'>;
  notifyIfAway(body: string): unknown;
  logFailure(message: string, stack?: string): void;
}

type Request = { readonly [Field in keyof BatchRequest]?: unknown };
type Outcome = Awaited<ReturnType<typeof runBatchItems>>;

const batchRecordOf = (list: unknown, clipId: unknown) =>
  Array.isArray(list) && typeof clipId === 'string'
    ? list.find((meta) => asRecord(meta)?.clipId === clipId)
    : null;

const failuresOf = ({ failed }: Outcome) => failed.filter(({ reason }) => reason === 'failed').length;

function rowEndOf(outcome: Outcome): JobEnd {
  if (failuresOf(outcome) > 0) return { ok: false, reason: 'failed' };
  if (!outcome.stopped) return { ok: true };
  return { ok: false, reason: outcome.results.length > 0 ? 'stopped' : 'cancelled' };
}

export function registerBatchChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: BatchServices,
): void {
  const { batchStop, exportFolder, jobBoard, renderShortPayloadToFile, finishFilm } = services;

  const makeAll = (
    event: AskerEvent,
    request: Request,
    items: RenderPayload[],
    folder: string,
    shouldStop: () => boolean,
  ) => {
    const count = items.length;
    const runKey = Number.isSafeInteger(request.runKey) ? (request.runKey as number) : null;

    const makeOne = async (row: string, payload: RenderPayload, index: number): Promise<BatchResult> => {
      await requireFolder(folder);
      const { id: candidateId, title } = payload.candidate ?? {};
      const stem = sanitizeFileName(title || `short-${index + 1}`);
      const number = String(fileNumber(request.numbers, index)).padStart(2, '0');
      const wanted = await getUniqueOutputPath(folder, `${number}-${stem}.mp4`, { exists: fileExists });
      const percentOf = (own: number) => Math.floor((index * 100 + own) / count);
      const phase = `${index + 1}/${count}`;
      jobBoard.progress(row, { phase, title, percent: percentOf(0), started: false });
      const rendering = renderShortPayloadToFile(payload, wanted, {
        dropTempDir: true,
        isNew: true,
        onProgress(progress) {
          const percent = percentOf(progress.percent);
          jobBoard.progress(row, { percent, started: true });
          pushToAsker(event, 'qx:shorts:render-progress', { ...progress, percent, index, count, runKey });
        },
      });
      const result = await savingInto(folder, rendering);
      const { outputPath } = result;
      const label = await finishFilm({
        outputPath,
        payload,
        meta: batchRecordOf(request.library, candidateId),
        result,
      });
      const outputUrl = createMediaProtocolUrl(outputPath);
      return { ...result, ...label, outputUrl, candidateId, title: title || stem };
    };

    return jobBoard.track<Outcome>(
      { kind: 'render', projectId: isValidId(request.projectId) ? request.projectId : null },
      (row) =>
        runBatchItems({
          items,
          shouldStop,
          render: (payload, index) => makeOne(row, payload, index),
          onItem: (end) => pushToAsker(event, 'qx:shorts:render-batch-item', { ...end, count, runKey }),
          onError(error, index) {
            const { message, stack } = error instanceof Error ? error : new Error(String(error));
            services.logFailure(
              `${index + 1}/${count} ${message.slice(0, MAX_LOGGED)}`,
              stack?.slice(0, MAX_LOGGED),
            );
          },
        }),
      rowEndOf,
    );
  };

  handle('qx:shorts:render-batch', async (event, payload) => {
    const request = payload ?? {};
    const items = listOf(request.items).filter(Boolean).map(readPayload);
    if (items.length === 0) throw new Error(NO_ITEMS_TEXT);
    if (batchStop.running()) return { canceled: false, busy: true, outputPaths: [], results: [], failed: [] };
    // The batch begins before the dialog opens, so that a second request doesn't open another one.
    const run = batchStop.begin();
    try {
      const mode = request.folder === 'remembered' ? 'remembered' : 'ask';
      const outputDirectory = (await exportFolder.resolveBatchFolder(mode))?.folder;
      if (!outputDirectory) return { canceled: true };
      const outcome = await makeAll(event, request, items, outputDirectory, () => run.stopped);
      const outputPaths = outcome.results.map(({ outputPath }) => outputPath);
      const [outputPath] = outputPaths;
      if (outputPath)
        services.showShortsRenderNotification({ count: outputPaths.length, outputDirectory, outputPath });
      if (failuresOf(outcome) > 0) services.notifyIfAway(`쇼츠 ${failuresOf(outcome)}개를 만들지 못했어요`);
      return { canceled: false, outputDirectory, outputPaths, ...outcome };
    } finally {
      batchStop.end(run);
    }
  });

  handle('qx:shorts:render-batch:stop', () => ({ ok: batchStop.stop() }));
}
