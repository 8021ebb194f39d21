// Manages the folder of plates. The modification time of a plate is the time of its last use.
import { mkdir, stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { createLineReader } from '#kit/process/line-reader.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { musicLevelArgs, musicLevelTimeoutMs, type PlateSource } from './plate-args.ts';
import { CONTAINERS, musicLevelKey, SIDE_SUFFIXES, voiceOnlyKey } from './plate-names.ts';

/** The time isn't updated more often, because it is also part of the key of cached stills. */
const TOUCH_EVERY_MS = 86_400_000;

const statOf = (path: string) => stat(path).catch(() => null);

/**
 * Files that belong to a plate are only valid while they aren't older than it. So their times are updated together with
 * it.
 */
async function touchUsed(path: string, mtimeMs: number): Promise<void> {
  const now = new Date();
  if (now.getTime() - mtimeMs < TOUCH_EVERY_MS) return;
  await utimes(path, now, now);
  for (const suffix of SIDE_SUFFIXES) {
    const side = await statOf(path + suffix);
    if (side?.isFile() && side.mtimeMs >= mtimeMs) await utimes(path + suffix, now, now).catch(() => {});
  }
}

interface MusicLevelWish {
  fingerprint: string;
  level: number;
  voicePath: string;
  videoPath: string;
  source: PlateSource;
  onProgress(ratio: number): void;
}

export type PlateStore = ReturnType<typeof createPlateStore>;

export function createPlateStore(dir: string, ffmpegPath: () => string) {
  const makingMusicLevel = new Map<string, Promise<string>>();

  async function find(key: string): Promise<string | null> {
    for (const container of CONTAINERS) {
      const path = join(dir, `${key}.${container}`);
      const info = await statOf(path);
      if (!info?.isFile() || info.size === 0) continue;
      await touchUsed(path, info.mtimeMs).catch(() => {});
      return path;
    }
    return null;
  }

  /** ffmpeg chooses the container by the last file extension, so the temporary name must also end with it. */
  async function write(key: string, container: string, fill: (partPath: string) => Promise<unknown>) {
    const path = join(dir, `${key}.${container}`);
    await mkdir(dir, { recursive: true });
    for (const ending of CONTAINERS) await rm(join(dir, `${key}.part.${ending}`), { force: true });
    await replaceThrough(path, join(dir, `${key}.part.${container}`), async (partPath) => {
      await fill(partPath);
      if (!((await fileSize(partPath)) > 0)) throw new Error('the plate is empty');
    });
    return path;
  }

  async function makeMusicLevel(key: string, wish: MusicLevelWish): Promise<string> {
    const { level, voicePath, videoPath, onProgress } = wish;
    const { audioStreamIndex, durationSeconds } = wish.source;
    const found = await find(key);
    if (found) return found;
    const lines = createLineReader((line) => {
      const [, microseconds] = /^out_time_us=(\d+)/.exec(line.trim()) ?? [];
      if (microseconds && durationSeconds > 0)
        onProgress(Math.min(0.99, Number(microseconds) / 1e6 / durationSeconds));
    });
    const path = await write(key, voicePath.endsWith('.mkv') ? 'mkv' : 'mp4', (outPath) =>
      runProcess(ffmpegPath(), musicLevelArgs({ voicePath, videoPath, outPath, level, audioStreamIndex }), {
        timeoutMs: musicLevelTimeoutMs(durationSeconds),
        onStdout: lines.read,
      }),
    );
    onProgress(1);
    return path;
  }

  return {
    findVoiceOnly: (fingerprint: string) => find(voiceOnlyKey(fingerprint)),
    findMusicLevel: (fingerprint: string, level: number) => find(musicLevelKey(fingerprint, level)),
    write,
    /** Simultaneous calls for the same plate share one run. */
    ensureMusicLevel(wish: MusicLevelWish): Promise<string> {
      const key = musicLevelKey(wish.fingerprint, wish.level);
      const making =
        makingMusicLevel.get(key) ?? makeMusicLevel(key, wish).finally(() => makingMusicLevel.delete(key));
      makingMusicLevel.set(key, making);
      return making;
    },
    musicLevelBusyKeys: () => [...makingMusicLevel.keys()],
  };
}
