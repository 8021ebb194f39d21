// Manages photos, backgrounds and stills for thumbnails. Nothing is removed while it may be in use.
import { randomBytes } from 'node:crypto';
import { mkdir, readFile, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { type Fields, isVideoSecond } from './field-checks.ts';
import { fileProblem, namesIn, removeQuietly, writeAtomic } from './own-files.ts';
import {
  bytesOf,
  FRAME_SIDE,
  fitsSide,
  fullStillArgs,
  mimeOf,
  pngProblem,
  pngSizeOfFile,
} from './picture-bytes.ts';
import { isBasePhotoId, isPhotoId, MAX_BYTES } from './thumb-limits.ts';

const KEEP_PHOTOS = 60;

interface PhotoServices {
  dir: string;
  runFfmpeg(args: string[]): Promise<unknown>;
  mayRead(path: string): boolean;
  sourceAllowed(projectId: string, videoPath: string): Promise<boolean>;
  /** Returns a text with the ids used by looks, preachers and cards, or null when this can't be determined. */
  usedText(): Promise<string | null>;
  isBeingCut(id: string): boolean;
}

const newId = (prefix: string) => `${prefix}-${randomBytes(8).toString('hex')}`;
const isAbsolutePath = (value: unknown): value is string => typeof value === 'string' && isAbsolute(value);
const idOfName = (name: string) => (name.endsWith('.png') ? name.slice(0, -4) : '');

export function createPhotos(services: PhotoServices) {
  const { dir, runFfmpeg, mayRead, sourceAllowed, usedText, isBeingCut } = services;
  const pathOf = (id: string) => join(dir, `${id}.png`);

  async function forget(ids: readonly unknown[]): Promise<number> {
    const used = ids.length > 0 ? await usedText() : null;
    if (used === null) return 0;
    let removed = 0;
    for (const id of new Set(ids.filter(isBasePhotoId))) {
      if (used.includes(id) || (await fileProblem(pathOf(id))) || isBeingCut(id)) continue;
      await Promise.all(['.png', '.cut.png', '.cut.json'].map((end) => removeQuietly(join(dir, id + end))));
      removed++;
    }
    return removed;
  }

  async function prune(fresh: string): Promise<void> {
    const aged: { id: string; at: number }[] = [];
    for (const id of (await namesIn(dir)).map(idOfName).filter(isBasePhotoId)) {
      const info = await stat(pathOf(id)).catch(() => null);
      if (info) aged.push({ id, at: info.mtimeMs });
    }
    const old = aged.sort((one, other) => other.at - one.at).slice(KEEP_PHOTOS);
    await forget(old.map(({ id }) => id).filter((id) => id !== fresh));
  }

  /** Returns where the requested picture lies, or why it can't be read. */
  async function targetOf({ id, path }: Fields): Promise<{ path: string } | { problem: string }> {
    if (id === undefined) {
      if (!isAbsolutePath(path) || path.split(/[\\/]/).includes('..')) return { problem: 'invalid' };
      if (dirname(resolve(path)) === resolve(dir)) return targetOf({ id: idOfName(basename(path)) });
      return mayRead(path) ? { path } : { problem: 'invalid' };
    }
    if (!isPhotoId(id)) return { problem: 'invalid' };
    const problem = await fileProblem(pathOf(id));
    return problem ? { problem } : { path: pathOf(id) };
  }

  return {
    forget,

    async photo({ bytes: sent, kind }: Fields): Promise<OkAnswer<{ id: string }>> {
      if (kind !== 'photo' && kind !== 'bg') return failed('invalid');
      const bytes = bytesOf(sent);
      const problem = pngProblem(bytes);
      if (problem) return failed(problem);
      const id = newId(kind);
      try {
        await writeAtomic(pathOf(id), bytes);
      } catch {
        return failed('write');
      }
      await prune(id);
      return { ok: true, id };
    },

    async read(request: Fields): Promise<OkAnswer<{ bytes: Uint8Array; mime: string }>> {
      const target = await targetOf(request);
      if ('problem' in target) return failed(target.problem);
      try {
        const info = await stat(target.path);
        if (!info.isFile() || info.size > MAX_BYTES) return failed('too-big');
        const bytes = await readFile(target.path);
        const mime = mimeOf(bytes);
        return mime ? { ok: true, bytes, mime } : failed('invalid');
      } catch {
        return failed('missing');
      }
    },

    async frame({ projectId, videoPath, second }: Fields): Promise<OkAnswer<{ id: string }>> {
      const isWellFormed = isValidId(projectId) && isAbsolutePath(videoPath) && isVideoSecond(second);
      if (!isWellFormed || !(await sourceAllowed(projectId, videoPath))) return failed('invalid');
      const id = newId('frame');
      try {
        await mkdir(dir, { recursive: true });
        await replaceThrough(pathOf(id), join(dir, `.${id}.${process.pid}.tmp.png`), async (out) => {
          await runFfmpeg(fullStillArgs(videoPath, second, out));
          if (!fitsSide(await pngSizeOfFile(out), FRAME_SIDE)) throw new Error('not a still');
        });
      } catch {
        return failed('failed');
      }
      await prune(id);
      return { ok: true, id };
    },
  };
}
