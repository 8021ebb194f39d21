/** Keeps the facts about a link after the first look at it, so that the download needn't ask the site again. */
import { writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { rmSync } from '#kit/patient-files.ts';
import type { TempDirs } from './work-folders.ts';
import type { VideoInfo } from './yt-dlp.ts';

/** Twenty minutes, because the addresses of a video's formats expire. */
const PEEK_INFO_TTL_MS = 20 * 60_000;
const PEEK_INFO_LIMIT = 3;

interface PeekInfo {
  /** The file with the facts. It lies alone in a temporary folder, which belongs to the entry. */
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

  /**
   * The facts about a link, which stay stored for the download. Their age is checked by the clock, because timers stop
   * while the computer sleeps.
   */
  function peekMetadata(link: string): VideoInfo | null {
    const entry = entries.get(link);
    return entry && now() - entry.at <= PEEK_INFO_TTL_MS ? entry.metadata : null;
  }

  return {
    peekMetadata,

    /** Stores the facts about a link. Never throws: without them the download asks the site again. */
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

    /** Removes everything when the application ends and can't wait any more. */
    dropPeekInfosSync(): void {
      for (const link of [...entries.keys()]) {
        try {
          rmSync(dirname(remove(link)!.infoPath), { recursive: true });
        } catch {
          // What remains is deleted at the next start.
        }
      }
    },
  };
}
