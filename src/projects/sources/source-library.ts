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

/** Everything that works on the folder of source videos. One for the whole application: its parts watch each other. */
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
