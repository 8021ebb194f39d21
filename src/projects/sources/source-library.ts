import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { createSourceActivity } from './source-activity.ts';
import { createSourceStore } from './source-store.ts';
import { createSourceTake, type SourceTakeServices } from './source-take.ts';
import { createSourceUrlCache } from './source-url-cache.ts';
import { createVideoFiles } from './video-file.ts';

interface SourceLibraryOptions extends Pick<SourceTakeServices, 'onTaken' | 'shortsTempRoot'> {
  sourceMediaDir: string;
  userDataDir: string;
  projectsDir: string;
  refFiles: readonly string[];
  resolveMediaBinary: ResolveMediaBinary;
  sourceMediaInfo: MediaProbe['sourceMediaInfo'];
}

export type SourceLibrary = ReturnType<typeof createSourceLibrary>;

/**
 * Combines all parts that work on the folder of source videos. The whole application shares one instance, because the
 * parts have to know about each other's changes.
 */
export function createSourceLibrary(options: SourceLibraryOptions) {
  const { sourceMediaDir } = options;
  const activity = createSourceActivity(sourceMediaDir);
  const urlCache = createSourceUrlCache(sourceMediaDir, activity);
  return {
    sourceMediaDir,
    activity,
    ...urlCache,
    ...createSourceTake({ ...options, activity, urlCache }),
    ...createVideoFiles(options),
    sources: createSourceStore({ ...options, isRecent: activity.isRecent }),
  };
}
