import { dirname, join } from 'node:path';
import { buildPcmArgs, estimateOffset } from '#audio/multicam-offset.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { ChurchDeps, TailCard } from '#church/hub/church-deps.ts';
import { geometryFor } from '#geometry/aspects.ts';
import { fileExists } from '#kit/file-facts.ts';
import { captureProcessOutput, runProcess } from '#kit/process/run-process.ts';
import { getUniqueOutputPath } from '#media/export-name.ts';
import { normalizeYouTubeVideoUrl } from '#projects/youtube-link.ts';
import { buildCardGraph, endingCardOptions } from '#render/encode/cards.ts';
import { drawnEnding } from '#render/title-payload.ts';
import { VIDEO_EXTENSIONS } from '#shared/limits.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { Core } from '../../core.ts';

/** Milliseconds that the segmenter's window stays open for the next photo. */
const NEXT_PHOTO_MS = 20_000;

const MOST_FACES = 20;

/** Colours of the card with the church's name at the end of a film from the video library. */
const TAIL_COLOURS = { name: '#FBF1DC', background: '0x1C2436' } as const;

/**
 * Needs the source library, the downloads, the renderer and the exports. Everything else is looked up when it is used.
 */
export function createChurchDeps(core: Core): ChurchDeps {
  const { shell, os, slots, folders, tempFolders, mediaProbe, resolveMediaBinary, queues } = core;
  const { sourceLibrary: sources, downloads, renderer, madeFiles, filmPlaces, recordExport } = slots;
  const ffmpegPath = () => resolveMediaBinary('ffmpeg');

  const cardGraph = async ({ tempDir, width, height, frameRate, seconds, ...sent }: TailCard) => {
    const { ending, aspect } = readPayload(sent);
    const shown = drawnEnding(ending, renderer.isBrandMarkPathAllowed);
    if (!shown) return null;
    const { playRes } = geometryFor(aspect);
    const card = endingCardOptions(
      { ...shown, accentColor: TAIL_COLOURS.name },
      {},
      {
        background: TAIL_COLOURS.background,
        // The card is laid out again for a screen in a church, beginning with the usual sizes.
        isLarge: false,
        renderSize: { width, height },
        playRes,
        frameRate,
        durationSeconds: seconds,
      },
    );
    return buildCardGraph(tempDir, 'stock-tail', card, renderer.getRenderFontsDir());
  };

  const findFaces: ChurchDeps['findFaces'] = (jpegs, { signal } = {}) =>
    queues.heavyFinderTurn.run(async () => {
      const detector = signal?.aborted ? null : slots.faces.newFaceDetector('crowd');
      try {
        const isThere = await detector?.available().catch(() => false);
        return isThere
          ? await detector!.detect(jpegs, { fastMode: false, maxDetectedFaces: MOST_FACES })
          : null;
      } finally {
        detector?.dispose();
      }
    }, signal);

  return {
    registerHandle: core.frame.registerTrustedShortsHandle,
    log: core.log,
    jobBoard: core.jobBoard,
    busyTests: core.busyTests,

    userDataDir: core.inUserData(),
    isPackaged: shell.isPackaged,
    shippedAssetsDir: folders.getChurchAssetsDir(),
    fontsDir: folders.getBuiltInFontsDir(),
    photoStageDir: join(shell.appDir, 'church', 'photo-stage'),
    intakeTempDir: folders.shortsTempRoot(),
    makeTempDir: tempFolders.createShortsTempDir,
    removeTempFor: async (path) => void (await tempFolders.dropRenderTempDir(dirname(path))),
    mediaUrl: createMediaProtocolUrl,
    fontPath: () => join(folders.getBuiltInFontsDir(), 'Pretendard-Bold.otf'),

    ffmpegPath,
    ffprobePath: () => resolveMediaBinary('ffprobe'),
    runFfmpeg: (args, options) => runProcess(ffmpegPath(), args, options),
    workerPath: (name) => join(shell.appDir, 'core', `${name}.mjs`),
    resolveManifest: core.resolveManifest,
    keepAwake: core.keepAwake,
    heavyLock: core.heavyMedia.withHeavyMediaLock,

    normalizeUrl: normalizeYouTubeVideoUrl,
    peekMetadata: downloads.peekMetadata,
    readMetadata: downloads.readYouTubeMetadata,
    runYtDlp: downloads.runYtDlp,

    account: core.account.sessionUserId,
    server: core.server,
    supabaseUrl: core.config.supabaseUrl,
    aiParts() {
      const { aiCreateClient: client, aiMade: made, library } = slots;
      return { client, ledger: core.ledger, made, addLibraryFiles: library.addLibraryFiles };
    },

    videoExtensions: VIDEO_EXTENSIONS,
    persistVideo: sources.persistShortsSourceVideo,
    persistMoved: (path, options) => sources.persistShortsSourceVideo(path, { ...options, move: true }),
    probeVideo: mediaProbe.probeMediaPath,
    fileMarks: mediaProbe.fileMarks,
    videoPayload: ({ filePath, originalName }) =>
      sources.createVideoFilePayload(filePath, { name: originalName, sourceType: 'local-file' }),
    pcm: (path) => captureProcessOutput(ffmpegPath(), buildPcmArgs(path)),
    estimateOffset,
    sourceColours: mediaProbe.sourceColours,
    sourceUsers: sources.sources.users,
    onProjectRemoved: (follow) => void core.removalFollowers.add(follow),
    sourceAllowed: sources.isTimelineSourceAllowed,
    onFileIntake(intake) {
      slots.fileIntake = intake;
    },
    projectIds: () => slots.projectStore.listIds(),

    isAllowedImagePath: core.libraryPaths.isAllowedBackgroundPath,
    isAllowedMarkPath: core.libraryPaths.isBrandMarkPathAllowed,
    findFaces,
    async findPerson(rgba, width, height) {
      const masks = await slots.withPersonSegmenter((segmenter) =>
        segmenter
          .segment([rgba], width, height)
          .finally(() => core.queues.keepPersonSegmenter(NEXT_PHOTO_MS)),
      );
      return masks?.[0] ?? null;
    },
    bgmReady: slots.music.resolveBgmTrackReady,
    cardGraph,

    exportDir: async () =>
      (await slots.exportFolderStore.get()) ||
      filmPlaces.defaultExportDir() ||
      core.args.smokeOutputDir ||
      shell.getPath('videos'),
    uniquePath: (dir, name) => getUniqueOutputPath(dir, name, { exists: fileExists }),
    async recordMade(path, durationSeconds) {
      await madeFiles.remember(path);
      await recordExport(path, { durationSeconds }, null);
    },
    resolveOutput: madeFiles.resolve,
    reveal(path) {
      if (!core.args.smokeOutputDir) os.showItem(path);
    },

    pickVideos: os.openDialog,
    createWindow: shell.createWindow,
    saveWindow: core.mainWindow.save,
    windowSeen: () => shell.windows().some((win) => win.isVisible() && win.isFocused()),
    notifyIfAway: core.notifyIfAway,
  };
}
