/** Keeps what a look at a link has read, so that its download needn't ask the site again. */
import { rmSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { TempDirs } from './work-folders.ts';
import type { VideoInfo } from './yt-dlp.ts';

/** The addresses of a video's formats expire. */
const PEEK_INFO_TTL_MS = 20 * 60_000;
const PEEK_INFO_LIMIT = 3;

interface PeekInfo {
  /** Alone in a work folder, which belongs to whoever has the entry. */
  infoPath: string;
  metadata: VideoInfo;
  at: number;
  timer: NodeJS.Timeout;
}

export type PeekCache = ReturnType<typeof createPeekCache>;

export function createPeekCache({ createShortsTempDir, dropRenderTempDir }: TempDirs, now = Date.now) {
  const entries = new Map<string, PeekInfo>();

  function remove(link: string): PeekInfo | null {
    const entry = entries.get(link) ?? null;
    clearTimeout(entry?.timer);
    entries.delete(link);
    return entry;
  }

  function forgetPeekInfo(link: string): void {
    const entry = remove(link);
    if (entry) void dropRenderTempDir(dirname(entry.infoPath));
  }

  /** Leaves the entry for the download. The clock decides, as timers stand still while the machine sleeps. */
  function peekMetadata(link: string): VideoInfo | null {
    const entry = entries.get(link);
    return entry && now() - entry.at <= PEEK_INFO_TTL_MS ? entry.metadata : null;
  }

  return {
    peekMetadata,

    /** Never fails: without an entry, the download reads the information itself. */
    async rememberPeekInfo(link: string, metadata: VideoInfo): Promise<void> {
      const dir = await createShortsTempDir().catch(() => null);
      if (!dir) return;
      const infoPath = join(dir, 'info.json');
      try {
        await writeFile(infoPath, JSON.stringify(metadata));
      } catch {
        await dropRenderTempDir(dir);
        return;
      }
      forgetPeekInfo(link);
      const timer = setTimeout(forgetPeekInfo, PEEK_INFO_TTL_MS, link).unref();
      entries.set(link, { infoPath, metadata, at: now(), timer });
      for (const old of [...entries.keys()].slice(0, -PEEK_INFO_LIMIT)) forgetPeekInfo(old);
    },

    takePeekInfo(link: string): PeekInfo | null {
      if (!peekMetadata(link)) forgetPeekInfo(link);
      return remove(link);
    },

    /** At the end of the application, where nothing can be waited for. */
    dropPeekInfosSync(): void {
      for (const link of [...entries.keys()]) {
        try {
          rmSync(dirname(remove(link)!.infoPath), { recursive: true });
        } catch {
          // A later start sweeps it.
        }
      }
    },
  };
}
