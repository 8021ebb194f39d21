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

/** What taking a video into the source library gave. */
export interface StoredVideo {
  /** The copy in the library. */
  filePath: string;
  /** The name by which the user knows the video. */
  originalName: string;
  /** The library held it already. */
  reused: boolean;
  /** Absent when a download was spared. */
  persistMs?: number;
  /** Only when a download was spared: what was noted at the time of the download. */
  origin?: YouTubeOrigin;
}

interface PreparationTimings {
  cacheHit: boolean;
  metadataMs: number;
  downloadMs: number;
  persistMs: number;
  totalMs: number;
}

/** A stored video as the page gets it: what a project's source is made from. */
export interface QxVideoFile {
  path: string;
  name: string;
  sizeBytes: number;
  /** Null when the file could not be probed. */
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
    /** `extra` wins over what the file itself tells. Fails when there is no such file. */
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

    /** The real path of a file in the source library; null for any other. Links count as what they lead to. */
    async resolveLibrarySource(path: string): Promise<string | null> {
      const [root, real] = await Promise.all(
        [sourceMediaDir, path].map((each) => realpath(each).catch(() => null)),
      );
      return root && real && isPathInside(root, real) ? real : null;
    },

    /**
     * Whether a program may be run on a video that the page names: one in the source library, or the project's own
     * source. The project's id has been checked.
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
