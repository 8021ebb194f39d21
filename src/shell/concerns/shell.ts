import { sweepTemporaryFiles } from '#kit/atomic-file.ts';
import { rendererVersion } from '#render/stills/renderer-version.ts';
import { resolveWhisperBinary } from '#transcribe/whisper/whisper-runner.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { registerShellChannels } from '../shell-channels.ts';
import { createHeldStore } from '../stores/held-results.ts';
import { createOnboardingStore } from '../stores/onboarding-store.ts';

/** Provides the application's general functions: the tour, the list of jobs, held results, text sizes and the like. */
export function buildShell(core: Core): Concern {
  const { shell, brand, config, slots, inUserData } = core;
  const held = createHeldStore(inUserData('held-results'));
  const onboarding = createOnboardingStore(inUserData('onboarding.json'));
  slots.heldStore = held;
  core.busyTests.set(held.hasUnwritten, 'unsaved');
  core.tempFolders.sweepTempRoot().catch(() => {});
  void sweepTemporaryFiles(inUserData());
  void sweepTemporaryFiles(inUserData('held-results'));

  const { channel, buildCommit, generatedAt } = config;
  const runtimeInfo = {
    channel,
    flavor: brand.flavor,
    buildCommit,
    generatedAt,
    appVersion: core.appVersion,
    rendererVersion: rendererVersion({ buildCommit, version: shell.version }),
    shellVersion: shell.shellVersion,
    packaged: shell.isPackaged,
  };
  return {
    register(frame) {
      const speechProgram = resolveWhisperBinary({
        platform: process.platform,
        resourcesPath: shell.resourcesDir,
        isPackaged: shell.isPackaged,
        devBinDir: core.toolsDir,
      });
      registerShellChannels(frame, {
        ...core,
        appDir: shell.appDir,
        speechProgram,
        runtimeInfo,
        onboarding,
        held,
      });
    },
    start() {
      // Leftover work folders are removed when the process exits. In a run without a window, the caller first moves the
      // film out of them.
      process.once('exit', core.tempFolders.dropFoldersInUse);
    },
  };
}
