// Saves finished thumbnails to the export folder. Either all files of a save are written or none, and existing files
// are never replaced.

import { link, mkdir, open, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { sweepFolder } from '#kit/prune-folder.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { asRecord } from '#shared/record.ts';
import type { Fields } from './field-checks.ts';
import { hiddenName, removeQuietly } from './own-files.ts';
import { bytesOf, mimeOf, pngProblem } from './picture-bytes.ts';
import { isThumbSize, MAX_BYTES, SIZE_LABELS, type ThumbSize } from './thumb-limits.ts';

const TITLE_MAX = 20;
const MAX_NUMBER = 999;
const SAVE_PART_RE = /^\.썸네일_.*\.\d+\.[0-9a-f]{12}\.part$/;

interface SaveInput {
  title: string;
  format: 'png' | 'jpg';
  files: { size: ThumbSize; bytes: Buffer }[];
}

export const thumbFileBody = (title: string, size: ThumbSize) =>
  ['썸네일', sanitizeFileName(title, { max: TITLE_MAX, instead: '', fallback: '' }), SIZE_LABELS[size]]
    .filter(Boolean)
    .join('_');

function saveInputOf({ title, format, files: sent }: Fields): SaveInput | null {
  if (typeof title !== 'string' || (format !== 'png' && format !== 'jpg') || !Array.isArray(sent))
    return null;
  const files = sent.flatMap((file) => {
    const { size, bytes: content } = asRecord(file) ?? {};
    const bytes = bytesOf(content);
    const isPicture = format === 'png' ? !pngProblem(bytes) : mimeOf(bytes) === 'image/jpeg';
    return isThumbSize(size) && isPicture && bytes.length <= MAX_BYTES ? [{ size, bytes }] : [];
  });
  const isEachOnce = new Set(files.map(({ size }) => size)).size === sent.length;
  return files.length > 0 && isEachOnce ? { title, format, files } : null;
}

const isTaken = (error: unknown) => (error as NodeJS.ErrnoException).code === 'EEXIST';

/** Writes a new file without replacing an existing one. Used on file systems without hard links. */
async function createExclusively(path: string, bytes: Buffer): Promise<void> {
  const file = await open(path, 'wx');
  try {
    await file.writeFile(bytes).finally(() => file.close());
  } catch (error) {
    await removeQuietly(path);
    throw error;
  }
}

interface ExportServices {
  exportDir(): Promise<string>;
  reveal(path: string): unknown;
  hardLink?: typeof link;
}

export function createThumbExport({ exportDir, reveal, hardLink = link }: ExportServices) {
  const inTurn = createSerialQueue();
  const made = new Set<string>();

  /**
   * Creates the file in a single step, so that not even a file that another program creates at the same moment is
   * overwritten.
   */
  async function claimName(dir: string, body: string, format: string, bytes: Buffer): Promise<string> {
    const part = join(dir, hiddenName(body, 'part'));
    try {
      await writeFile(part, bytes);
      for (let number = 1; ; number++) {
        const path = join(dir, `${body}${number > 1 ? ` (${number})` : ''}.${format}`);
        try {
          await hardLink(part, path).catch((error) =>
            isTaken(error) ? Promise.reject(error) : createExclusively(path, bytes),
          );
          return path;
        } catch (error) {
          if (!isTaken(error) || number === MAX_NUMBER) throw error;
        }
      }
    } finally {
      await removeQuietly(part);
    }
  }

  async function saveAll({ title, format, files }: SaveInput): Promise<OkAnswer<{ paths: string[] }>> {
    const paths: string[] = [];
    try {
      const dir = await exportDir();
      await mkdir(dir, { recursive: true });
      for (const { size, bytes } of files) {
        paths.push(await claimName(dir, thumbFileBody(title, size), format, bytes));
      }
    } catch {
      await Promise.all(paths.map(removeQuietly));
      return failed('write');
    }
    for (const path of paths) made.add(path);
    return { ok: true, paths };
  }

  return {
    async save(request: Fields): Promise<OkAnswer<{ paths: string[] }>> {
      const input = saveInputOf(request);
      return input ? inTurn(() => saveAll(input)) : failed('invalid');
    },

    async reveal({ path }: Fields): Promise<OkAnswer> {
      if (typeof path !== 'string' || !made.has(path)) return failed('invalid');
      await Promise.resolve(path)
        .then(reveal)
        .catch(() => {});
      return { ok: true };
    },

    sweep: async (startedAt: number) => sweepFolder(await exportDir(), SAVE_PART_RE, startedAt),
  };
}
