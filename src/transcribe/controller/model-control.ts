import {
  type DownloadAnswer,
  deleteModel,
  downloadModel,
  getModelState,
  isMemorySufficient,
  type ModelProgress,
  modelPath,
  sha256File,
} from '#kit/models/model-store.ts';
import type { TranscribeModelState } from '../types.ts';
import type { WhisperModel } from '../whisper/whisper-models.ts';

interface ModelControlOptions {
  manifest: WhisperModel;
  dir: string;
  totalMemoryBytes: number;
  fetchImpl?: typeof fetch;
  /** Called when the state for the page has changed. */
  onChange(): void;
}

export type ModelControl = ReturnType<typeof createModelControl>;

/** Limits progress updates, because a fast connection reports progress hundreds of times a second. */
const PROGRESS_PUSH_MS = 100;
const MAX_DETAIL = 200;

/** Manages the speech model on the disk: its state, download and removal. */
export function createModelControl(options: ModelControlOptions) {
  const { manifest, dir, totalMemoryBytes, fetchImpl, onChange } = options;
  const place = { manifest, dir };
  const path = modelPath(place);
  const deviceSupported = isMemorySufficient(manifest, totalMemoryBytes);
  let onDisk: { status: 'missing' | 'partial' | 'ready'; partBytes: number } = {
    status: 'missing',
    partBytes: 0,
  };
  let download: { hand: AbortController; progress: ModelProgress } | null = null;

  /** Reads the state from the disk, except during a download, whose progress is more precise. */
  const refresh = async (): Promise<void> => {
    if (download) return;
    const state = await getModelState(place);
    if (!download) onDisk = state;
  };

  /** A running download continues. */
  const remove = async (): Promise<true> => {
    await deleteModel(place);
    await refresh();
    onChange();
    return true;
  };

  return {
    manifest,
    refresh,
    path,
    ready: () => !download && onDisk.status === 'ready',

    /**
     * Whether the model file is still identical to the downloaded one. A damaged file is deleted, so that it can be
     * downloaded again.
     */
    async isSound(): Promise<boolean> {
      const digest = await sha256File(path).catch(() => null);
      if (digest === manifest.sha256) return true;
      await remove();
      return false;
    },

    snapshot: (): TranscribeModelState => ({
      id: manifest.id,
      status: download ? 'downloading' : onDisk.status,
      progress: download?.progress ?? null,
      deviceSupported,
      sizeBytes: manifest.sizeBytes,
      ...(!download && onDisk.status === 'partial' && { partBytes: onDisk.partBytes }),
    }),

    async download(): Promise<DownloadAnswer | { ok: false; reason: 'busy' }> {
      if (download) return { ok: false, reason: 'busy' };
      const running = {
        hand: new AbortController(),
        progress: { receivedBytes: onDisk.partBytes, totalBytes: manifest.sizeBytes },
      };
      download = running;
      onChange();
      let pushedAt = 0;
      try {
        return await downloadModel({
          ...place,
          fetchImpl,
          signal: running.hand.signal,
          onProgress(progress) {
            running.progress = progress;
            if (Date.now() - pushedAt < PROGRESS_PUSH_MS) return;
            pushedAt = Date.now();
            onChange();
          },
        });
      } catch (error) {
        const detail = error instanceof Error ? error.message : String(error);
        return { ok: false, reason: 'failed', detail: detail.slice(0, MAX_DETAIL) };
      } finally {
        onDisk = await getModelState(place);
        download = null;
        onChange();
      }
    },

    /** Returns whether a download was running. */
    cancelDownload(): boolean {
      download?.hand.abort();
      return download !== null;
    },

    remove,
  };
}
