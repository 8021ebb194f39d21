/** The way in for what a video without footage is made of. The readers are loaded at their first use. */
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
     * For a flow that is taken up again after a restart. Its record holds real paths that were checked when it was
     * written; they are not resolved anew, so a link that has taken such a file's place still leads nowhere.
     */
    acceptStoredClips(scenes: readonly { clip?: { path: string } | null }[]): void {
      for (const { clip } of scenes) if (clip) picked.scratchPickedVideos.add(clip.path);
    },

    /** Cuts only from a video that the user picked. */
    async scratchCutClip(request: CutRequest): Promise<CutAnswer> {
      const path = await pickedPhoto(picked.scratchPickedVideos, request.clip.path);
      if (services.isChurch || !path) return failed('invalid');
      const { cutOwnClip } = await import('./videos/cut-own-clip.ts');
      return cutOwnClip({ ...request, clip: { ...request.clip, path } }, services.runMedia);
    },
  };
}
