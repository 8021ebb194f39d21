/**
 * Downloads an emoji when it is first needed, and keeps it. Only codes from the catalogue and of the application's own
 * stickers are accepted, so the page can't influence addresses or paths.
 */
import { constants, copyFile, mkdir, readdir, utimes, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { replaceFile, replaceThrough } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rename, rm } from '#kit/patient-files.ts';
import { hasLetters } from '#kit/read-parts.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import type { AnimatedMeta } from '#shared/project/layers/animated-picture.ts';
import type { FetchAsset, FetchFailure } from '../fetch-asset.ts';
import { readAnimatedMeta } from '../pictures/apng-facts.ts';
import { failureOf, type PreparedImage } from '../pictures/image-convert.ts';
import { isPng, sniffImage } from '../pictures/picture-heads.ts';
import { emojiFolder, emojiPath, LAYER_SIZE, PICTURE_NAME, temporaryBeside } from './emoji-cache.ts';
import {
  ANIMATED_SHA256,
  animatedCodeFor,
  animatedUrls,
  emojiKinds,
  emojiStyleFor,
  emojiUrls,
} from './emoji-catalog.ts';
import { type StickerId, stickerIdOf } from './own-stickers.ts';
import type { EmojiStyle, StillStyle } from './requests.ts';

/**
 * Any other size is refused before an address or a path is built from it.
 */
const EMOJI_SIZES = [72, LAYER_SIZE];
const MAX_EMOJI_BYTES = 2 * 1024 * 1024;
const FETCH_TIMEOUT_MS = 20_000;
const MAX_ANIMATED_BYTES = 4 * 1024 * 1024;
const ANIMATED_FETCH_TIMEOUT_MS = 30_000;
/**
 * Shorter replies are refused before chunk names are looked up at fixed places from the start and
 * the end.
 */
const SMALLEST_PNG_BYTES = 57;
/**
 * Failures that aren't listed keep their own name, for example 'too-large'.
 */
const REASONS: Partial<Record<FetchFailure, string>> = { timeout: 'offline', 'bad-content': 'bad-image' };

export interface EmojiStoreOptions {
  rootDir: string;
  fetchAsset: FetchAsset;
  /** Converts a moving WebP to an APNG with a fixed frame rate. */
  convertAnimated(webpPath: string): Promise<PreparedImage>;
  /**
   * The store creates only the parent of workDir, so this function creates workDir itself and
   * leaves the finished APNG at outPath. The store removes workDir afterwards, also after a
   * failure.
   */
  bakeSticker(id: StickerId, workDir: string, outPath: string): Promise<void>;
}

/**
 * The style is the one that was stored, which can differ from the one that was asked for.
 */
type StoredEmoji = OkAnswer<{ path: string; style: EmojiStyle; animated?: AnimatedMeta }>;
export type EmojiStore = ReturnType<typeof createEmojiStore>;

/** An interrupted download lacks the last chunk of the file. */
const isCompletePng = (bytes: Buffer) =>
  bytes.length >= SMALLEST_PNG_BYTES &&
  isPng(bytes) &&
  hasLetters(bytes, 'IHDR', 12) &&
  hasLetters(bytes, 'IEND', bytes.length - 8);

const notFetched = (reason: FetchFailure) => failed(REASONS[reason] ?? reason);
const notConverted = (reason: string) => failed(reason === 'unwritable' ? reason : 'convert-failed');
/**
 * Works for files and folders. Errors are swallowed, so that a failed clean-up can't replace the
 * answer of the job.
 */
const remove = (path: string) => rm(path, { recursive: true, force: true }).catch(() => {});

export function createEmojiStore({ rootDir, fetchAsset, convertAnimated, bakeSticker }: EmojiStoreOptions) {
  // The key is the path of the finished file. An entry exists only while its job runs.
  const pending = new Map<string, Promise<StoredEmoji>>();

  /**
   * Simultaneous requests for one file share a single download. A failure isn't remembered, so the next request tries
   * again.
   */
  function shared(path: string, start: () => Promise<StoredEmoji>): Promise<StoredEmoji> {
    // The callback of finally runs after the current code at the earliest, so the entry is deleted
    // after it is set below, even when the job ends at once.
    const job = pending.get(path) ?? start().finally(() => pending.delete(path));
    pending.set(path, job);
    return job;
  }

  async function downloadStill(
    code: string,
    style: StillStyle,
    size: number,
    path: string,
  ): Promise<StoredEmoji> {
    const fetched = await fetchAsset({
      urls: emojiUrls(code, style, size),
      maxBytes: MAX_EMOJI_BYTES,
      timeoutMs: FETCH_TIMEOUT_MS,
      accepts: isCompletePng,
    });
    if (!fetched.ok) return notFetched(fetched.reason);
    try {
      // This stands inside the try, so a folder that can't be created gives the answer
      // 'unwritable' instead of a rejection.
      await mkdir(dirname(path), { recursive: true });
      await replaceFile(path, fetched.bytes, { temporaryPath: temporaryBeside(path, 'part') });
      return { ok: true, path, style };
    } catch {
      return failed('unwritable');
    }
  }

  async function downloadAnimated(code: string, path: string): Promise<StoredEmoji> {
    const fetched = await fetchAsset({
      urls: animatedUrls(code),
      maxBytes: MAX_ANIMATED_BYTES,
      timeoutMs: ANIMATED_FETCH_TIMEOUT_MS,
      // This looks only at the kind of file. The digest is what ties the bytes to the catalogue,
      // so a genuine WebP with one byte more fails.
      accepts: (bytes) => sniffImage(bytes).format === 'webp',
      digest: { algorithm: 'sha256', hex: ANIMATED_SHA256.get(code)! },
    });
    if (!fetched.ok) return notFetched(fetched.reason);
    const webp = temporaryBeside(path, 'webp');
    // Declared outside the try, because the finally block needs it to remove the converted file.
    let made: PreparedImage | undefined;
    try {
      await mkdir(dirname(path), { recursive: true });
      await writeFile(webp, fetched.bytes);
      made = await convertAnimated(webp);
      if (!made.ok) return notConverted(made.reason);
      const { path: converted, animated } = made;
      // A picture without facts about its animation can't serve as a moving emoji, so nothing is
      // stored.
      if (!animated) return failed('convert-failed');
      // The file is copied, because the conversion may have written it to another disk.
      await replaceThrough(path, temporaryBeside(path, 'part'), (beside) =>
        copyFile(converted, beside, constants.COPYFILE_FICLONE),
      );
      return { ok: true, path, style: 'anim', animated };
    } finally {
      await remove(webp);
      // Only a file that the converter marks as temporary is removed. Any other file that it names
      // stays.
      if (made?.ok && made.temp) await remove(made.path);
    }
  }

  async function bake(id: StickerId, path: string): Promise<StoredEmoji> {
    await mkdir(dirname(path), { recursive: true });
    // The work folder lies beside the target, so the rename below stays on one disk and replaces
    // the old file in a single step.
    const workDir = temporaryBeside(path, 'work');
    const baked = join(workDir, 'out.png');
    try {
      await bakeSticker(id, workDir, baked);
      // The result is read before the rename, so a bake without a usable animation never replaces
      // the file at the target path.
      const animated = readAnimatedMeta(baked);
      if (!animated) return failed('convert-failed');
      await rename(baked, path);
      return { ok: true, path, style: 'anim', animated };
    } catch (error) {
      // Anything except 'unwritable' is reported as 'convert-failed', including an error thrown by
      // ffmpeg's run.
      return notConverted(failureOf(error));
    } finally {
      await remove(workDir);
    }
  }

  return {
    async ensure(code: string, wanted: unknown, size: number): Promise<StoredEmoji> {
      const style = emojiStyleFor(code, wanted);
      // This check must come before the path is built, because the code becomes part of the file
      // name.
      if (!style || !EMOJI_SIZES.includes(size)) return failed('unknown-emoji');
      const path = emojiPath(rootDir, code, style, size);
      // The look at the disk is part of the shared job, so two simultaneous requests can't both
      // find the file missing and download it twice. A stored file is judged by its size alone.
      return shared(path, async () =>
        (await fileSize(path)) > 0 ? { ok: true, path, style } : downloadStill(code, style, size, path),
      );
    },

    /**
     * Returns a moving emoji in a skin tone, or one of the application's stickers. Rejects when the folder can't be
     * written.
     */
    async ensureAnimated(baseCode: string, tone = 0): Promise<StoredEmoji> {
      const code = animatedCodeFor(baseCode, tone);
      if (!code) return failed('unknown-emoji');
      // The path uses the code with its tone, so 1f44d in tone 3 is kept as 1f44d_1f3fd, apart
      // from the plain one.
      const path = emojiPath(rootDir, code, 'anim');
      return shared(path, async () => {
        // A kept file counts only if its animation can be read. A damaged one is therefore made
        // again instead of being returned.
        const animated = readAnimatedMeta(path);
        // Stickers have no address to download from, so they are baked here.
        const id = stickerIdOf(code);
        if (!animated) return id ? bake(id, path) : downloadAnimated(code, path);
        // The clean-up takes this as the time of last use.
        await utimes(path, new Date(), new Date()).catch(() => {});
        return { ok: true, path, style: 'anim', animated };
      });
    },

    /** Lists the layer pictures that were downloaded already. */
    async list() {
      const rows = [];
      for (const style of ['2d', '3d', 'anim'] as const) {
        // A style that was never stored has no folder yet and adds no rows.
        const names = await readdir(emojiFolder(rootDir, style)).catch(() => []);
        for (const name of names.sort()) {
          const [, code = ''] = PICTURE_NAME.exec(name) ?? [];
          // Files with codes that the catalogue doesn't know are left out. Moving pictures need
          // their own lookup, because stickers have no entry among the still emoji.
          if (!(style === 'anim' ? animatedCodeFor(code) : emojiKinds(code))) continue;
          rows.push({ id: `${style}-${code}`, code, style, path: emojiPath(rootDir, code, style) });
        }
      }
      return rows;
    },
  };
}
