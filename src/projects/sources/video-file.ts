import { readFile, realpath, stat } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { isPathInside } from '#kit/path-inside.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { asRecord } from '#shared/record.ts';
import type { MediaInfo } from '#shared/render/render-types.ts';
import { projectFile } from '../project-id.ts';
import type { YouTubeOrigin } from '../youtube-origin.ts';

/** The result of importing a video into the source library. */
export interface StoredVideo {
  /** The path of the copy in the library. */
  filePath: string;
  /** The name under which the user knows the video. */
  originalName: string;
  /** The library already contained the video. */
  reused: boolean;
  /** How long copying took. Absent when the video was already downloaded earlier. */
  persistMs?: number;
  /** What was noted at the time of the download. Set only when the video was already downloaded earlier. */
  origin?: YouTubeOrigin;
}

interface PreparationTimings {
  cacheHit: boolean;
  metadataMs: number;
  downloadMs: number;
  persistMs: number;
  totalMs: number;
}

/** A stored video in the form that the page gets. A project's source is made from it. */
export interface QxVideoFile {
  path: string;
  name: string;
  sizeBytes: number;
  /** Null when ffprobe couldn't read the file. */
  mediaInfo: MediaInfo | null;
  playbackUrl: string;
  sourceType: 'local-file' | 'youtube-url' | 'drive-url';
  sourceUrl?: string;
  origin?: YouTubeOrigin;
  /** The part of a longer video that was downloaded. */
  section?: { from: SourceSeconds; to: SourceSeconds };
  preparationTimings?: PreparationTimings;
}

interface VideoFileServices {
  sourceMediaDir: string;
  projectsDir: string;
  sourceMediaInfo: MediaProbe['sourceMediaInfo'];
}

export type VideoFiles = ReturnType<typeof createVideoFiles>;

export function createVideoFiles({ sourceMediaDir, projectsDir, sourceMediaInfo }: VideoFileServices) {
  return {
    /**
     * Describes a video file for the page. `extra` takes precedence over the file's own facts. Throws when the file
     * doesn't exist.
     */
    async createVideoFilePayload(
      path: string,
      extra: Partial<QxVideoFile> & Pick<QxVideoFile, 'sourceType'>,
    ): Promise<QxVideoFile> {
      const { size } = await stat(path);
      return {
        path,
        name: basename(path),
        sizeBytes: size,
        mediaInfo: extra.mediaInfo ?? (await sourceMediaInfo(path)),
        playbackUrl: createMediaProtocolUrl(path),
        ...extra,
      };
    },

    /** The real path of a file in the source library, with links resolved; null for other files. */
    async resolveLibrarySource(path: string): Promise<string | null> {
      const [root, real] = await Promise.all(
        [sourceMediaDir, path].map((each) => realpath(each).catch(() => null)),
      );
      return root && real && isPathInside(root, real) ? real : null;
    },

    /**
     * Whether programs may read a video that the page names. It must be in the source library, or be the project's own
     * source. The project's id must already be checked.
     */
    async isTimelineSourceAllowed(projectId: string, videoPath: string): Promise<boolean> {
      const path = resolve(videoPath);
      if (isPathInside(sourceMediaDir, path)) return true;
      try {
        const project = asRecord(JSON.parse(await readFile(projectFile(projectsDir, projectId), 'utf8')));
        const source = asRecord(project?.source)?.path;
        return typeof source === 'string' && resolve(source) === path;
      } catch {
        return false;
      }
    },
  };
}
