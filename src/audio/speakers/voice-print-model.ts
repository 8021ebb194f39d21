import {
  type DownloadAnswer,
  deleteModel,
  downloadModel,
  type ModelPlace,
  type ModelProgress,
  modelPath,
  sha256File,
} from '#kit/models/model-store.ts';
import { withTimeLimit } from '#kit/time-limit.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';

/** A stalled download must not block the feature for minutes. Data that has arrived is kept for the next attempt. */
const DOWNLOAD_LIMIT_MS = 60_000;
const FILE_NAME = '3dspeaker_speech_campplus_sv_zh_en_16k-common_advanced.onnx';

export const VOICE_PRINT_MODEL = {
  id: 'voice-print',
  fileName: FILE_NAME,
  // The folder's name is misspelled by its publisher.
  url: `https://github.com/k2-fsa/sherpa-onnx/releases/download/speaker-recongition-models/${FILE_NAME}`,
  sizeBytes: 28_281_164,
  sha256: 'aa3cfc16963a10586a9393f5035d6d6b57e98d358b347f80c2a30bf4f00ceba2',
  diskHeadroomBytes: 64 * 1024 ** 2,
  minTotalMemoryBytes: 0,
};

/**
 * The download appears in the job list only when data arrives, and ends without a message, because the feature reports
 * its own result.
 */
export async function ensureVoicePrintModel(
  place: ModelPlace,
  signal: AbortSignal,
  board: Pick<JobBoard, 'begin' | 'progress' | 'end' | 'seen'>,
): Promise<DownloadAnswer> {
  let row = '';
  const onProgress = ({ receivedBytes, totalBytes }: ModelProgress) => {
    row ||= board.begin({ kind: 'model' });
    board.progress(row, { percent: (100 * receivedBytes) / totalBytes });
  };
  const answer = await withTimeLimit(DOWNLOAD_LIMIT_MS, signal, (limited) =>
    downloadModel({ ...place, signal: limited, onProgress }),
  ).catch((): DownloadAnswer => ({ ok: false, reason: 'failed' }));
  if (row) {
    board.end(row, { ok: answer.ok, reason: signal.aborted ? 'cancelled' : 'failed' });
    board.seen(row);
  }
  return answer;
}

/**
 * Removes the model only when its file is damaged. An intact file that failed to open stays, because downloading it
 * again wouldn't help.
 */
export async function forgetVoicePrintModelIfBroken(place: ModelPlace): Promise<void> {
  const digest = await sha256File(modelPath(place)).catch(() => null);
  if (digest && digest !== place.manifest.sha256) await deleteModel(place).catch(() => {});
}
