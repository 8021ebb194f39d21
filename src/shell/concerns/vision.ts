import { join } from 'node:path';
import { fingerprintFile } from '#projects/fingerprint.ts';
import { projectDir } from '#projects/project-id.ts';
import { readPersonMaskMetas } from '#vision/masks/mask-files.ts';
import { MASK_DIR } from '#vision/masks/person-mask.ts';
import { createMaskReader } from '#vision/masks/read-mask.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** How film and stage find a project's person masks. */
export const maskStoreOf = ({ folders }: Core) => ({
  fingerprintFile,
  readMasks: (projectId: string) =>
    readPersonMaskMetas(join(projectDir(folders.getProjectsRootDir(), projectId), MASK_DIR)),
});

/** What was found in a source's pictures. Needs the source library. */
export function buildVision(core: Core): Concern {
  const { sourceLibrary } = core.slots;
  if (!sourceLibrary) throw new Error('there is no source library');
  const { isTimelineSourceAllowed } = sourceLibrary;
  return {
    register({ registerTrustedShortsHandle: handle }) {
      handle(
        'qx:shorts:person-mask:read',
        createMaskReader({ ...maskStoreOf(core), isTimelineSourceAllowed }),
      );
    },
  };
}
