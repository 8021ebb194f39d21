import { createDesignReference } from '#templates/reference/design-reference.ts';
import { createVideoStills } from '#templates/reference/video-stills.ts';
import { registerTemplateChannels } from '#templates/store/template-channels.ts';
import { createTemplatesStore } from '#templates/store/templates-store.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { isolatedSubdir } from '../start/isolated-run.ts';

/** Manages the user's own templates, and those that the server reads from a link or from pictures. */
export function buildTemplates(core: Core): Concern {
  const { shell, env, args, slots } = core;
  const { usageWrite } = core.libraryWrites;
  const store = createTemplatesStore(core.inUserData('templates.json'), core.mendBuiltInPaths);
  const reference = createDesignReference({
    server: core.server,
    stills: createVideoStills({ devOrigin: env.QX_DEV_ASSET_HOST }),
    save: (template) => usageWrite(() => store.save(template, { fetched: true })),
    noteUnstored: core.ledger.noteUnstored,
    notifyIfAway: core.notifyIfAway,
  });
  return {
    register(frame) {
      registerTemplateChannels(frame, {
        store,
        usageWrite,
        forgetDefault: (id) => slots.keepStore.forgetDefault(id),
        defaultDownloadsDir: () =>
          isolatedSubdir(args.userDataDir, 'Downloads') ?? shell.getPath('downloads'),
        getShortsFrameCacheDir: core.tempFolders.getShortsFrameCacheDir,
        openPath: core.os.openPath,
      });
      const handle = frame.registerTrustedShortsHandle;
      handle('qx:shorts:design:supported', reference.supported);
      handle('qx:shorts:design:reference', (_, payload) => reference.fromReference(payload));
    },
  };
}
