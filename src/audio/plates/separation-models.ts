/*
 * Downloads the two separation models and returns their paths, or the first failure. Callers that
 * arrive during a download join it, and each listener hears the progress of both files as one
 * ratio.
 */
import { createJoinedWork } from '#kit/joined-work.ts';
import { type DownloadFailure, downloadModel, type ModelManifest } from '#kit/models/model-store.ts';

/**
 * Names a fixed revision, so the files keep matching the sizes and hashes below.
 */
const REVISION =
  'https://huggingface.co/csukuangfj/sherpa-onnx-spleeter-2stems-fp16/resolve/93ba771920ade509f8cbd6825b1a90856c797e08';

type Stem = 'vocals' | 'accompaniment';
type StemManifest = ModelManifest & { id: Stem };

const stem = (id: Stem, sizeBytes: number, sha256: string): StemManifest => ({
  id,
  fileName: `spleeter-2stems-${id}.fp16.onnx`,
  url: `${REVISION}/${id}.fp16.onnx`,
  sizeBytes,
  sha256,
  diskHeadroomBytes: 256 * 1024 ** 2,
  minTotalMemoryBytes: 0,
});

export const MODEL_MANIFESTS = [
  stem('vocals', 19_681_017, '24cef84aedcd1fe87c0b743ef3370ad34dc1fabf6c9014d6128a75a538c7b668'),
  stem('accompaniment', 19_681_024, 'd14cea55793cc531a5875f5f4da08207d1c5ab9292e8e0099a104eecb014fcc0'),
];

type Models = { ok: true; paths: Record<Stem, string> } | DownloadFailure;
export type EnsureModels = (onProgress: (ratio: number) => void) => Promise<Models>;

/** Simultaneous callers share one download, because two would write into the same partial file. */
export function createEnsureModels(dir: string, manifests: () => readonly StemManifest[]): EnsureModels {
  const join = createJoinedWork<Models>();
  const listeners = new Set<(ratio: number) => void>();

  async function download(): Promise<Models> {
    const wanted = manifests();
    const totalBytes = wanted.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0);
    const paths = { vocals: '', accompaniment: '' };
    let finishedBytes = 0;
    const onProgress = ({ receivedBytes }: { receivedBytes: number }) => {
      // With the vocals finished and half of the accompaniment received, this gives about 29.5 of
      // 39.4 million bytes, or 0.75.
      for (const listener of listeners) listener((finishedBytes + receivedBytes) / totalBytes);
    };
    for (const manifest of wanted) {
      // The models are fetched in turn, and a failure ends the work before the next one is
      // requested.
      const answer = await downloadModel({ manifest, dir, onProgress });
      if (!answer.ok) return answer;
      paths[manifest.id] = answer.path;
      finishedBytes += manifest.sizeBytes;
    }
    // All sizes are in `finishedBytes` by now, so this reports exactly 1.
    onProgress({ receivedBytes: 0 });
    return { ok: true, paths };
  }

  return (onProgress) => {
    listeners.add(onProgress);
    // The listener is removed on failure too, so a later download doesn't call it.
    return join(dir, download).finally(() => listeners.delete(onProgress));
  };
}
