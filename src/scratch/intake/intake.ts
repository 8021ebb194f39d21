/**
 * Registers the requests that read the material for a video without footage. The readers are loaded at their first use.
 */
import type { RegisterHandle } from '#bridge/contract.ts';
import { failed } from '#shared/answer.ts';
import { createPickedPaths, pickedPhoto } from './picked-paths.ts';
import type { ReadServices } from './read-input.ts';
import type { CutAnswer, CutRequest } from './videos/cut-own-clip.ts';

export type ScratchIntake = ReturnType<typeof createScratchIntake>;

export function createScratchIntake(services: ReadServices) {
  const picked = createPickedPaths();

  return {
    ...picked,

    register(handle: RegisterHandle): void {
      handle('qx:shorts:scratch:read', async (_event, request) => {
        const { readInput } = await import('./read-input.ts');
        return readInput(request ?? {}, picked, services);
      });
    },

    /**
     * Used when a flow is resumed after a restart. Its record holds real paths that were checked when it was written.
     * They aren't resolved again, so a link that has replaced such a file is still refused.
     */
    acceptStoredClips(scenes: readonly { clip?: { path: string } | null }[]): void {
      for (const { clip } of scenes) if (clip) picked.scratchPickedVideos.add(clip.path);
    },

    /** Cuts a clip, but only from a video that the user picked. */
    async scratchCutClip(request: CutRequest): Promise<CutAnswer> {
      const path = await pickedPhoto(picked.scratchPickedVideos, request.clip.path);
      if (services.isChurch || !path) return failed('invalid');
      const { cutOwnClip } = await import('./videos/cut-own-clip.ts');
      return cutOwnClip({ ...request, clip: { ...request.clip, path } }, services.runMedia);
    },
  };
}
