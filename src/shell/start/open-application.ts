import { getMediaProtocolRoots } from '#bridge/media-protocol-paths.ts';
import { createMediaProtocolHandler } from '#bridge/media-scheme.ts';
import { playedColoursOf } from '#media/h264-colours.ts';
import type { Desktop } from '#platform/types.ts';
import { attempt, buildConcerns, type ConcernRows } from '../concerns.ts';
import type { Core } from '../core.ts';
import { appMenuTemplate } from '../window/menus.ts';
import { gpuLine } from '../window/win-preview.ts';
import { runHeadless } from './headless.ts';
import { installQuitHandlers } from './quit.ts';
import { headlessModeOf } from './start-args.ts';

/** Builds all concerns and registers their channels. Returns the function that starts them once there is a window. */
export function openApplication(
  core: Core,
  serveMedia: Desktop['serveMedia'],
  switches: readonly string[],
  ofEdition?: ConcernRows,
): () => void {
  const { shell, brand, slots, log, inUserData, fontSteps, frame } = core;

  const concerns = buildConcerns(core, ofEdition);
  installQuitHandlers(core, concerns);

  const mode = headlessModeOf(core.args);
  if (mode) {
    void runHeadless(core, mode);
    return () => {};
  }

  serveMedia(
    createMediaProtocolHandler({
      getRoots: () =>
        getMediaProtocolRoots({
          userData: inUserData(),
          renderTemp: core.folders.shortsTempRoot(),
          others: [
            core.folders.getBackgroundsDir(),
            core.folders.getStickersDir(),
            ...(slots.editionPictures?.mediaRoots() ?? []),
          ],
        }),
      resolveGenerated: async (path) => slots.toolVideoPath?.(path) ?? slots.madeFiles.resolvePlayable(path),
      playedColoursOf,
      emoji: slots.emojiPictures,
      decorPath: (file) => slots.editionPictures?.decorPath(file) ?? null,
    }),
  );
  for (const [name, concern] of concerns) attempt(core, name, () => concern.register?.(frame));
  if (!shell.isPackaged) {
    // The church edition has a text size of its own.
    const ofOther = ofEdition ? 'qx:shorts:font-step:' : 'church:';
    const unanswered = frame.unanswered().filter((channel) => !channel.startsWith(ofOther));
    if (unanswered.length > 0) console.error(`requests without a handler: ${unanswered.join(', ')}`);
  }

  const menu = appMenuTemplate(brand.displayName);
  shell.setMenu(fontSteps?.appMenu(menu) ?? menu);
  if (brand.poweredBy) {
    shell.setAbout?.({ name: brand.displayName, version: shell.version, credits: brand.poweredBy });
  }
  return () => {
    if (process.platform === 'win32') {
      void shell.gpu().then((gpu) => log('preview', gpuLine(gpu, switches)));
    }
    for (const [name, concern] of concerns) attempt(core, name, () => concern.start?.());
  };
}
