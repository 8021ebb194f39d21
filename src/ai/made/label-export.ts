/**
 * Writes into a finished film's metadata that it contains AI-made material. Picture and sound are copied without
 * encoding them again.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { copyFile, mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { LabelAiExport } from '#exports/finish-film.ts';
import { replaceThrough } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rename, rm } from '#kit/patient-files.ts';
import { pruneFolder } from '#kit/prune-folder.ts';
import { replaceTempPath } from '#media/replace-export.ts';
import { exportAiInfo, labelText } from '#shared/ai-label.ts';
import { asRecord } from '#shared/record.ts';
import type { AiMadeStore } from './made-store.ts';

/** The end of the temporary file's name. ffmpeg recognises the format by it. */
const TMP_SUFFIX = '.ai-label.mp4';
const KEEP_MS = 10 * 60_000;

const labelArgs = (input: string, output: string, text: string) => [
  ...['-i', input, '-map', '0', '-c', 'copy'],
  ...['-metadata', `comment=${text}`, '-metadata', `description=${text}`],
  ...['-movflags', '+faststart', output],
];

interface LabelServices {
  made: Pick<AiMadeStore, 'read'>;
  productName: string;
  /** Runs ffmpeg. Rejects after any failure. */
  ffmpeg(args: string[]): Promise<unknown>;
  tmpDir(): string;
  log(message: string): void;
}

async function moveOver(filePath: string, labelled: string): Promise<void> {
  try {
    await rename(labelled, filePath);
  } catch (error) {
    if (asRecord(error)?.code !== 'EXDEV') throw error;
    await replaceThrough(filePath, replaceTempPath(filePath, randomUUID()), (beside) =>
      copyFile(labelled, beside),
    );
  }
}

export function createLabelAiExport({
  made,
  productName,
  ffmpeg,
  tmpDir,
  log,
}: LabelServices): LabelAiExport {
  /** Labels a film. If this fails, the film stays unchanged. */
  async function labelExport(filePath: string, text: string): Promise<void> {
    const labelled = join(tmpDir(), randomBytes(6).toString('hex') + TMP_SUFFIX);
    try {
      await mkdir(dirname(labelled), { recursive: true });
      await ffmpeg(labelArgs(filePath, labelled, text));
      if (!((await fileSize(labelled)) > 0)) throw new Error('nothing was written');
      await moveOver(filePath, labelled);
    } finally {
      await rm(labelled, { force: true }).catch(() => {});
    }
  }

  return async (path, payload, record) => {
    const { kinds, providers } = exportAiInfo({ payload, record, made: await made.read() });
    if (kinds.length === 0) return null;
    const status = await labelExport(path, labelText(productName, kinds)).then(
      () => 'added' as const,
      () => 'failed' as const,
    );
    log(`${status} ${kinds.join(',')}`);
    return { status, kinds, providers };
  };
}

/**
 * Deletes files that earlier runs left behind. Recent ones stay, because another running application may be writing
 * them.
 */
export const sweepLabelTmp = (tmpDir: string) => pruneFolder(tmpDir, KEEP_MS);
