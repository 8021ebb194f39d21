// The files of the aligner: a Korean speech model and its vocabulary. The user downloads them once.
import { readdir, readFile } from 'node:fs/promises';
import {
  type DownloadAnswer,
  type DownloadOptions,
  deleteModel,
  downloadModel,
  getModelState,
  type ModelManifest,
  modelPath,
} from '#kit/models/model-store.ts';
import type { Vocabulary } from './align-types.ts';
import type { AlignModelState } from './requests.ts';

const GIB = 2 ** 30;
/** The address always points to the newest revision, so the downloaded files are checked by their digests. */
const HOME = 'https://huggingface.co/FinDIT-Studio/wav2vec2-large-xlsr-53-korean-onnx/resolve/main';

export const OFFICIAL_MANIFEST = {
  id: 'caption-align',
  version: 'caption-align-ko-fp32-v2',
  fileName: 'caption-align-ko-fp32-v2.onnx',
  url: `${HOME}/model.onnx`,
  sha256: 'c43c01d7827bda6aaae60b04b722fea9a63399dd94b495166e4ddb529cf81a54',
  sizeBytes: 1_300_000_000,
  sizeIsEstimate: true,
  displaySize: '약 1.3GB',
  diskHeadroomBytes: GIB,
  minTotalMemoryBytes: 12 * GIB,
};

export const VOCABULARY_MANIFEST = {
  id: 'caption-align-vocab',
  fileName: 'caption-align-ko-fp32-v2.tokenizer.json',
  url: `${HOME}/tokenizer.json`,
  sha256: '2890d0bbe027b185a4a429f4ca295c1e74f92f792c1517e76405db93ed36cf1c',
  sizeBytes: 100_000,
  sizeIsEstimate: true,
  diskHeadroomBytes: 0,
  minTotalMemoryBytes: 0,
};

export interface AlignManifests {
  manifest: typeof OFFICIAL_MANIFEST;
  vocabManifest: ModelManifest;
}

export function createAlignModel(dir: string, { manifest, vocabManifest }: AlignManifests) {
  const model = { dir, manifest };
  const vocabulary = { dir, manifest: vocabManifest };

  return {
    path: modelPath(model),

    /** Reads the model's state from the disk, and deletes files of other versions. */
    async state(): Promise<AlignModelState> {
      const names = await readdir(dir).catch(() => []);
      const staleFileNames = names.flatMap((name) => /^(.*\.onnx)(\.part)?$/i.exec(name)?.[1] ?? []);
      const [own, words] = await Promise.all([
        getModelState({ dir, manifest: { ...manifest, staleFileNames } }),
        getModelState(vocabulary),
      ]);
      const status = own.status === 'ready' && words.status === 'ready' ? 'ready' : 'missing';
      return { ...own, status, version: manifest.version };
    },

    /** The small vocabulary is downloaded first, because the large model is useless without it. */
    async download(
      options: Pick<DownloadOptions, 'onProgress' | 'signal' | 'fetchImpl' | 'measureFreeBytes'>,
    ): Promise<DownloadAnswer> {
      const first = await downloadModel({ ...options, ...vocabulary, onProgress: undefined });
      return first.ok ? downloadModel({ ...options, ...model }) : first;
    },

    async remove(): Promise<void> {
      await deleteModel(model);
      await deleteModel(vocabulary);
    },

    async readVocabulary(): Promise<Vocabulary> {
      const tokenizer = JSON.parse(await readFile(modelPath(vocabulary), 'utf8'));
      const vocab: Record<string, number> = { ...tokenizer.model.vocab };
      // The blank may be listed only among the added tokens. Other added tokens may have no class in the model, so they
      // are ignored.
      for (const { content, id } of tokenizer.added_tokens ?? [])
        if (content === '[PAD]') vocab[content] ??= id;
      if (!Number.isInteger(vocab['[PAD]'])) throw new Error('the vocabulary has no blank');
      return vocab;
    },
  };
}
