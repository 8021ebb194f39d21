import { join } from 'node:path';
import { createSoundMeasures } from '#audio/sound-measures.ts';
import { readBridgeScript } from '#bridge/bridge-script.ts';
import { REQUEST_LOSSES } from '#bridge/bridge-table.ts';
import { createPush } from '#bridge/push.ts';
import { createRequestFrame } from '#bridge/request-frame.ts';
import { writeCrashMarker } from '#diagnostics/crash-marker.ts';
import { feedbackAppVersion } from '#diagnostics/feedback/formats.ts';
import type { EventName, EventProps } from '#diagnostics/telemetry/event-table.ts';
import { createHeavyLock } from '#kit/heavy-lock.ts';
import { createManifestResolver } from '#kit/models/dev-models.ts';
import { createBuiltInPathMender } from '#media/built-in-paths.ts';
import { findFfmpeg } from '#media/ffmpeg/find-ffmpeg.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { createLibraryPaths } from '#media/library-paths.ts';
import { createLibraryWrites } from '#media/library-writes.ts';
import { createMediaBinaryResolver } from '#media/media-binaries.ts';
import { DesktopError } from '#platform/desktop-error.ts';
import type { Desktop, Requests } from '#platform/types.ts';
import type { RemovedProject } from '#projects/project-removal.ts';
import { createObjectStore } from '#server/object-store.ts';
import { type Brand, tempDirNameOf } from '#shared/brand.ts';
import { asRecord } from '#shared/record.ts';
import type { Variables } from '#shared/variables.ts';
import { createPersonSegmenter } from '#vision/masks/person-segmenter.ts';
import { createCoreServer } from './core-server.ts';
import { createCoreSlots } from './core-slots.ts';
import { createExternalOpener, withRealHosts } from './external-opener.ts';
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
import { type BusyTests, QUIT_LOSSES, type QuitLoss } from './stores/quit-losses.ts';
import { createRunningRequests } from './stores/running-requests.ts';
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

/** Everything from which concerns are built. */
export type Core = ReturnType<typeof createCore>;

/** Created in every run while the application loads, so nothing here opens a file, a window or a connection. */
export function createCore({ desktop, brand, config: allConfig, args, startup, env }: CoreOptions) {
  // No concern gets the server's address, so that none can order something past the ledger.
  const { serverBaseUrl: _, ...config } = allConfig;
  const { shell, os, requests } = desktop;
  const slots = createCoreSlots();
  const folders = createFolders({ shell, tempDirName: brand.tempDirName, env });
  const inUserData = (...path: string[]) => join(shell.getPath('userData'), ...path);
  const log = (kind: string, message: string) => slots.diagLog?.write(kind, message);
  const toolsDir = join(shell.appDir, '..', '.qx-bin');
  const devServer = env.QX_UI_DEV_SERVER_URL ?? '';
  const devUiUrl = URL.canParse(devServer) ? new URL(devServer).href : '';

  let ffmpegDir: string | null = null;
  const resolveMediaBinary = createMediaBinaryResolver({
    isPackaged: shell.isPackaged,
    resourcesDir: shell.resourcesDir,
    toolsDir,
    ffmpegDir: () => ffmpegDir,
    checkedYtDlp: () => slots.downloads.checkedYtDlp(),
    env,
  });
  const mediaProbe = createMediaProbe(resolveMediaBinary);

  const push = createPush({ windows: shell.windows, mainWindow: () => mainWindow.window() });
  const keepAwake = createKeepAwake(os.stayAwake, console.log);
  const heavyLock = createHeavyLock();
  const heavyMedia = createHeavyMedia(heavyLock);
  const openExternal = createExternalOpener({
    openExternal: withRehearsalOpen(withRealHosts(os.openExternal), { env, userDataDir: args.userDataDir }),
    log: (where, code) => log('open-external', `blocked ${where} ${code}`),
  });

  const { server, ledger, orderedTexts, usageLog, devFilesUrl, account, askBroker, consentGate } =
    createCoreServer({
      shell,
      secrets: os.secrets,
      config: allConfig,
      env,
      onSealError: (line) => mainWindow.noteSealError(line),
      onUpdateRequired: () => slots.appHello.updateRequired(),
    });

  const runningRequests = createRunningRequests();
  const watchedRequests: Pick<Requests, 'handle'> = {
    handle(channel, handler) {
      requests.handle(channel, (event, ...args) => {
        const { isWaiting } = event;
        const { projectId, madeFor = projectId } = asRecord(args[0]) ?? {};
        const answer = () =>
          ledger.duringPageRequest(
            () => handler(event, ...args),
            isWaiting,
            typeof madeFor === 'string' ? madeFor : undefined,
          );
        return runningRequests.follow(answer, { loss: REQUEST_LOSSES.get(channel) ?? null, isWaiting });
      });
    },
  };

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
    onCrash: () => writeCrashMarker(inUserData(), 'render-gone'),
    onLoadFailed(error) {
      log('window', `the page did not load: ${error}`);
      // Other errors come from the page itself, for example when its window was closed while loading.
      if (error instanceof DesktopError) failToStart({ shell, os, brand, args }, error);
    },
    pushHidden: () =>
      push('qx:shorts:auto-draft:window-hidden', { rendering: heavyMedia.shortRendersActive() > 0 }),
  });

  return {
    shell,
    os: {
      ...os,
      openDialog: runningRequests.losingNothing(os.openDialog),
      saveDialog: runningRequests.losingNothing(os.saveDialog),
    },
    brand,
    config,
    args,
    startup,
    env,
    slots,

    /** The only way to call the own server. */
    server,
    /** Remembers what was ordered from it and hasn't arrived yet. */
    ledger,
    orderedTexts,
    devFilesUrl,
    /** Stores the server's results and large inputs. */
    objectStore: createObjectStore({
      hostSuffix: config.resultStoreSuffix,
      devUrl: env.QX_RESULT_STORE_URL,
    }),
    account,
    askBroker,
    consentGate,
    usageLog,
    /** Lists speech that was made for the user. The ledger lists all other uses of an AI. */
    noteSpeech: (seconds: number) =>
      void usageLog.append(
        { at: new Date().toISOString(), kind: 'tts', amount: seconds, unit: 'seconds' },
        ledger.answeredOrders(),
      ),
    /** Counts a product event if this run may send them. */
    capture: <Name extends EventName>(name: Name, props?: EventProps<Name>): void =>
      slots.productEvents?.capture(name, props),
    /**
     * Tests for work in progress, such as uploads. No update restarts the application while one returns true, and the
     * user is asked before quitting ends some kinds.
     */
    busyTests: new Map([
      [ledger.hasUnwrittenAnswer, 'unsaved'],
      ...QUIT_LOSSES.map((loss) => [() => runningRequests.quitLosses().includes(loss), loss]),
    ] as Iterable<[() => boolean, QuitLoss]>) as BusyTests,

    /** Writes a line to the diagnostic log. Never pass paths, addresses or texts of the user. */
    log,
    /** The version as shown on the page and in feedback. */
    appVersion: feedbackAppVersion({ packaged: shell.isPackaged, version: shell.version }),
    /** Returns a path in the user-data folder. */
    inUserData,
    folders,
    /** Corrects the paths of stickers and backgrounds in a stored record. Must be used before the record is parsed. */
    mendBuiltInPaths: createBuiltInPathMender(folders),
    /** Decides which files a clip may name. */
    libraryPaths: createLibraryPaths(folders, () => slots.editionPictures),
    tempFolders: createTempFolders(folders.shortsTempRoot),
    /** Returns this edition's own folder inside the system's temporary folder. Its name begins with "qx-". */
    appTempDir: (base: string) => folders.ownTempDir(tempDirNameOf(brand, base)),
    /** Folder of the programs that a source checkout has built. */
    toolsDir,
    resolveMediaBinary,
    /** Must have ended before a concern asks for a program. */
    async findPrograms() {
      ffmpegDir = await findFfmpeg();
    },
    /** Every model's manifest must pass through this function, because development runs may use replacement models. */
    resolveManifest: createManifestResolver(env.QX_DEV_MODELS),
    /** Reads facts about a video once for all callers. */
    mediaProbe,
    soundMeasures: createSoundMeasures({ resolveMediaBinary, sourceMediaInfo: mediaProbe.sourceMediaInfo }),
    /** Every write that may name a file of the user's library must go through this object. */
    libraryWrites: createLibraryWrites(),

    frame: createRequestFrame({
      requests: watchedRequests,
      ownPages: ownPagesOf(shell.appDir, devUiUrl),
      productName: brand.productName,
      consent: consentGate,
      keepAwake,
    }),
    /** Used by hidden pages, whose requests don't come through a window's frame. */
    requests,
    runningRequests,
    push,
    mainWindow,
    fontSteps,
    /** Addresses may only be opened outside the application with this function. */
    openExternal,

    /**
     * Tells the user that long work has ended if another application is in front. Returns whether a notice was shown.
     */
    notifyIfAway(body: string): boolean {
      const isAway = !shell.windows().some((win) => win.isFocused());
      if (args.smokeOutputDir || !isAway) return false;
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
    /** Projects deleted in this run. Late results for them are dropped. */
    removedProjectIds: new Set<string>(),
    /**
     * Functions that are called when a project is deleted, for everything that works on a project or stores something
     * for it.
     */
    removalFollowers: new Set<(removed: RemovedProject) => unknown>(),
    downloadStops: createDownloadStops(() => slots.autoDrafts.checkYield()),
    jobBoard: createAppJobBoard({ broadcast: push, drafts: () => slots.autoDrafts }),
    speed: createSpeedLines(() => slots.diagLog),
  };
}
