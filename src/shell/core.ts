import { join } from 'node:path';
import { createSoundMeasures } from '#audio/sound-measures.ts';
import { readBridgeScript } from '#bridge/bridge-script.ts';
import { createPush } from '#bridge/push.ts';
import { createRequestFrame } from '#bridge/request-frame.ts';
import { writeCrashMarker } from '#diagnostics/crash-marker.ts';
import { feedbackAppVersion } from '#diagnostics/feedback/formats.ts';
import type { EventName, EventProps } from '#diagnostics/telemetry/event-table.ts';
import { createHeavyLock } from '#kit/heavy-lock.ts';
import { createManifestResolver } from '#kit/models/dev-models.ts';
import { createBuiltInPathMender } from '#media/built-in-paths.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { createLibraryPaths } from '#media/library-paths.ts';
import { createLibraryWrites } from '#media/library-writes.ts';
import { createMediaBinaryResolver } from '#media/media-binaries.ts';
import { DesktopError } from '#platform/desktop-error.ts';
import type { Desktop, Requests } from '#platform/types.ts';
import type { RemovedProject } from '#projects/project-removal.ts';
import { createUsageLog } from '#server/account/usage-log.ts';
import { createObjectStore } from '#server/object-store.ts';
import type { UsageKind, UsageUnit } from '#server/requests.ts';
import { type Brand, tempDirNameOf } from '#shared/brand.ts';
import type { Variables } from '#shared/variables.ts';
import { createPersonSegmenter } from '#vision/masks/person-segmenter.ts';
import { createCoreServer } from './core-server.ts';
import { createCoreSlots } from './core-slots.ts';
import { createExternalOpener } from './external-opener.ts';
import { createFolders } from './folders.ts';
import { withRehearsalOpen } from './start/isolated-run.ts';
import { failToStart } from './start/no-window.ts';
import type { RuntimeConfig } from './start/runtime-config.ts';
import type { StartArgs } from './start/start-args.ts';
import { createAnalysisQueues } from './stores/analysis-queues.ts';
import { createDownloadStops } from './stores/download-stops.ts';
import { createHeavyMedia } from './stores/heavy-media.ts';
import { createAppJobBoard } from './stores/job-board.ts';
import { createKeepAwake } from './stores/keep-awake.ts';
import type { BusyTests } from './stores/quit-losses.ts';
import { createSpeedLines } from './stores/speed-lines.ts';
import { createTempFolders } from './stores/temp-folders.ts';
import type { UserDataStartup } from './userdata/user-data-plan.ts';
import { createFontSteps } from './window/font-step-controller.ts';
import { createMainWindow, ownPagesOf } from './window/main-window.ts';

interface CoreOptions {
  desktop: Desktop;
  brand: Brand;
  config: RuntimeConfig;
  args: StartArgs;
  startup: UserDataStartup;
  env: Variables;
}

/** What concerns are built from. */
export type Core = ReturnType<typeof createCore>;

/** Made while the application loads, in every run: nothing here opens a file, a window or a connection. */
export function createCore({ desktop, brand, config, args, startup, env }: CoreOptions) {
  const { shell, os, requests } = desktop;
  const slots = createCoreSlots();
  const folders = createFolders({ shell, tempDirName: brand.tempDirName, env });
  const inUserData = (...path: string[]) => join(shell.getPath('userData'), ...path);
  const log = (kind: string, message: string) => slots.diagLog?.write(kind, message);
  const toolsDir = join(shell.appDir, '..', '.qx-bin');
  const devServer = env.QX_UI_DEV_SERVER_URL ?? '';
  const devUiUrl = URL.canParse(devServer) ? new URL(devServer).href : '';

  const resolveMediaBinary = createMediaBinaryResolver({
    isPackaged: shell.isPackaged,
    resourcesDir: shell.resourcesDir,
    toolsDir,
    checkedYtDlp: () => slots.downloads.checkedYtDlp(),
    env,
  });
  const mediaProbe = createMediaProbe(resolveMediaBinary);

  /** What pages wait for. A save that was sent in the last moment is among them. */
  const runningRequests = new Set<Promise<unknown>>();
  const watchedRequests: Pick<Requests, 'handle'> = {
    handle(channel, handler) {
      requests.handle(channel, async (event, ...args) => {
        const answer = Promise.resolve(handler(event, ...args));
        runningRequests.add(answer);
        return answer.finally(() => runningRequests.delete(answer));
      });
    },
  };

  const push = createPush({ windows: shell.windows, mainWindow: () => mainWindow.window() });
  const keepAwake = createKeepAwake(os.power, console.log);
  const heavyLock = createHeavyLock();
  const heavyMedia = createHeavyMedia(heavyLock);
  const openExternal = createExternalOpener({
    openExternal: withRehearsalOpen(os.openExternal, { env, userDataDir: args.userDataDir }),
    log: (where, code) => log('open-external', `blocked ${where} ${code}`),
  });

  const { server, account, askBroker, consentGate } = createCoreServer({
    shell,
    secrets: os.secrets,
    config,
    env,
    onSealError: (line) => mainWindow.noteSealError(line),
    onUpdateRequired: () => slots.appHello.updateRequired(),
  });
  const usageLog = createUsageLog(inUserData('usage-log.jsonl'));

  const fontSteps =
    brand.flavor === 'pomka'
      ? createFontSteps({ shell, mainWindow: () => mainWindow.window(), saveWindow: () => mainWindow.save() })
      : null;
  const mainWindow = createMainWindow({
    shell,
    brand,
    channel: config.channel,
    readBridge: readBridgeScript,
    devUiUrl,
    openExternal,
    fontSteps,
    drafts: () => slots.autoDrafts,
    log,
    onCrash: (kind) => writeCrashMarker(inUserData(), kind),
    onLoadFailed(error) {
      log('window', `the page did not load: ${error}`);
      // Any other reason is the page's own, such as a window that was closed while it loaded.
      if (error instanceof DesktopError) failToStart({ shell, os, brand, args }, error);
    },
    pushHidden: () =>
      push('qx:shorts:auto-draft:window-hidden', { rendering: heavyMedia.shortRendersActive() > 0 }),
  });

  return {
    shell,
    os,
    brand,
    config,
    args,
    startup,
    env,
    slots,

    /** The only way to call the own server. */
    server,
    /** Where the server's results lie, and where large inputs go. */
    objectStore: createObjectStore({
      hostSuffix: config.resultStoreSuffix,
      devUrl: env.QX_RESULT_STORE_URL,
    }),
    account,
    askBroker,
    consentGate,
    usageLog,
    /** Counts a call of an AI feature that has succeeded. */
    noteUsage: (kind: UsageKind, amount: number, unit: UsageUnit) =>
      void usageLog.append({ at: new Date().toISOString(), kind, amount, unit }),
    /** Counts a product event, in a run that may send them. */
    capture: <Name extends EventName>(name: Name, props?: EventProps<Name>): void =>
      slots.productEvents?.capture(name, props),
    /** Where such work as an upload adds its test. No update restarts while one is true, and the end of some is asked about. */
    busyTests: new Map() as BusyTests,

    /** A line of the diagnostic log. Paths, addresses and the user's texts must not be passed in. */
    log,
    /** As feedback and the page show it. */
    appVersion: feedbackAppVersion({ packaged: shell.isPackaged, version: shell.version }),
    /** A path in the user-data folder. */
    inUserData,
    folders,
    /** For every stored record that may name a sticker or a background, before it is parsed. */
    mendBuiltInPaths: createBuiltInPathMender(folders),
    /** Which files a clip may name. */
    libraryPaths: createLibraryPaths(folders, () => slots.editionPictures),
    tempFolders: createTempFolders(folders.shortsTempRoot),
    /** A folder of this edition's own in the system's temporary one; its name begins with "qx-". */
    appTempDir: (base: string) => folders.ownTempDir(tempDirNameOf(brand, base)),
    /** Where a checkout keeps the programs that it built for itself. */
    toolsDir,
    resolveMediaBinary,
    /** Every model's manifest passes here before it is used: a development run may name stand-ins. */
    resolveManifest: createManifestResolver(env.QX_DEV_MODELS),
    /** What is found out about a video once, for everybody who asks. */
    mediaProbe,
    soundMeasures: createSoundMeasures({ resolveMediaBinary, sourceMediaInfo: mediaProbe.sourceMediaInfo }),
    /** Every write that may name a file of the user's library is counted here. */
    libraryWrites: createLibraryWrites(),

    frame: createRequestFrame({
      requests: watchedRequests,
      ownPages: ownPagesOf(shell.appDir, devUiUrl),
      productName: brand.productName,
      consent: consentGate,
      keepAwake,
    }),
    /** For hidden pages, whose requests pass no frame. */
    requests,
    runningRequests,
    push,
    mainWindow,
    fontSteps,
    /** The only way for an address to leave the application. */
    openExternal,

    /** Tells the user who looks elsewhere that long work has ended; answers whether a notice was shown. */
    notifyIfAway(body: string): boolean {
      const isAway = !shell.windows().some((win) => win.isFocused());
      if (!os.notify || args.smokeOutputDir || !isAway) return false;
      os.notify({ title: brand.productName, body }, () => mainWindow.show());
      return true;
    },

    keepAwake,
    heavyLock,
    heavyMedia,
    queues: createAnalysisQueues(() =>
      createPersonSegmenter({
        createWindow: (options) => shell.createWindow(options),
        pageFile: join(shell.appDir, 'ui', 'person-segment.html'),
        assetDir: folders.getPersonSegmentDir(),
        requests,
      }),
    ),
    /** Projects that were removed in this run: late answers are not kept for them. */
    removedProjectIds: new Set<string>(),
    /** Whoever works for a project, or keeps something for it, hears here that it was removed. */
    removalFollowers: new Set<(removed: RemovedProject) => unknown>(),
    downloadStops: createDownloadStops(() => slots.autoDrafts.checkYield()),
    jobBoard: createAppJobBoard({ broadcast: push, drafts: () => slots.autoDrafts }),
    speed: createSpeedLines(() => slots.diagLog),
  };
}
