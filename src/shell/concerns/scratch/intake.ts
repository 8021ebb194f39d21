import { join } from 'node:path';
import { captureProcessOutput, HANG_MS } from '#kit/process/run-process.ts';
import { createScratchIntake } from '#scratch/intake/intake.ts';
import type { LinkReader } from '#scratch/intake/links/link-reader.ts';
import { HELD_FOLDER } from '#shared/scratch/ids.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';

/** Reads the user's link, document, photos and videos. */
export function buildScratchIntake(core: Core): Concern {
  const { slots, brand } = core;
  let linkReader: Promise<LinkReader> | undefined;

  const intake = createScratchIntake({
    isChurch: brand.flavor === 'church',
    heldDir: () => join(core.folders.scratchRoot(), HELD_FOLDER),
    links() {
      const { shell, env } = core;
      linkReader ??= import('#scratch/intake/links/link-reader.ts').then(({ createLinkReader }) =>
        createLinkReader({ shell, env, productName: brand.productName }),
      );
      return linkReader;
    },
    runMedia: (program, args, { signal }) =>
      captureProcessOutput(core.resolveMediaBinary(program), args, { signal, timeoutMs: HANG_MS }),
    newTextDetector: () => slots.newTextDetector(),
    newFaceDetector: () => slots.faces.newFaceDetector(),
    log: (line) => core.log('scratch-read', line),
  });
  slots.scratchIntake = intake;

  return { register: ({ registerTrustedShortsHandle }) => intake.register(registerTrustedShortsHandle) };
}
