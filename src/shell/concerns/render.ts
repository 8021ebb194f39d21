import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { resolveCaptionFontConfig } from '#ass/ass-text.ts';
import { emsMeasurer } from '#ass/word-advance.ts';
import { registerAudioChannels } from '#audio/audio-channels.ts';
import { measuredFontsIn } from '#captions/caption-font-metrics.ts';
import { type CaptionFontOverride, resolveCaptionFontOverride } from '#captions/caption-font-override.ts';
import { createSaveDialog } from '#exports/save-dialog.ts';
import { hasRefused } from '#kit/process/run-process.ts';
import { createPersonBlurOptions } from '#layers/person-blur/person-blur-options.ts';
import { createFontFolders } from '#media/font-folders.ts';
import { readImageOrientation } from '#media/image-orientation.ts';
import { createLayerFileCheck } from '#media/layer-files.ts';
import { getSfxFilePath, ownSfxFile } from '#media/sfx-catalog.ts';
import { videoFaultOf } from '#projects/sources/video-check.ts';
import { createAngleFile } from '#render/cameras/segment-angle.ts';
import { createAttachedVideoPick } from '#render/cuts/attached-video.ts';
import { createFileRender, type RenderShortPayloadToFile } from '#render/encode/render-file.ts';
import { createBrandDrawing } from '#render/picture/brand-drawing.ts';
import type { BrandMarkDrawing } from '#render/picture/filter-overlays.ts';
import { registerRenderChannels } from '#render/render-channels.ts';
import { createRenderPlanner } from '#render/render-plan.ts';
import { createFrameRenderer, type FrameRenderer, type FrameServices } from '#render/stills/render-frame.ts';
import { rendererVersion } from '#render/stills/renderer-version.ts';
import { createThumbnails, type Thumbnails } from '#render/stills/thumbnail.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { type BuildAssDocument, createAssBuilder, createAssWriter } from '#subtitles/document/write-ass.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { maskStoreOf } from './person-masks.ts';

const OWN_SFX_GONE_TEXT = '넣은 AI 효과음 파일을 찾지 못했어요. 효과음을 빼고 다시 해 주세요';

export interface Renderer extends FrameServices {
  getRenderFontsDir(): string | null;
  buildAssDocument: BuildAssDocument;
  frames: FrameRenderer;
  thumbnails: Thumbnails;
  renderShortPayloadToFile: RenderShortPayloadToFile;
  pickAttachedVideo(video: RenderPayload['introVideo']): string | null;
  isBrandMarkPathAllowed(path: string): boolean;
  brandMark: BrandMarkDrawing;
  resolveCaptionFontOverride(payload: RenderPayload): CaptionFontOverride;
}

/**
 * Builds one renderer for films, stills, the stage and the exports, so that all use the same plan, filter graph and
 * subtitle document.
 */
function createRenderer(core: Core): Renderer {
  const { shell, folders, heavyMedia, mediaProbe: probe, soundMeasures, resolveMediaBinary } = core;
  const { getRenderFontsDir, getRenderFontFamilies } = createFontFolders({
    builtInDir: folders.getBuiltInFontsDir,
    userDir: folders.getUserFontsDir,
    tempRoot: folders.shortsTempRoot,
  });

  const fontOverride = (payload: RenderPayload) => {
    const override = resolveCaptionFontOverride(payload, getRenderFontFamilies());
    const { family } = resolveCaptionFontConfig({ ...payload, ...override.extra });
    const captionEms = emsMeasurer(measuredFontsIn(getRenderFontsDir()), family);
    return captionEms ? { ...override, extra: { ...override.extra, captionEms } } : override;
  };
  const brandMark = createBrandDrawing(getRenderFontsDir);
  const { isLibraryFile, isAllowedBackgroundPath, isAllowedLayerPath, isBrandMarkPathAllowed } =
    core.libraryPaths;

  const createShortsRenderPlan = createRenderPlanner({
    ...probe,
    ...soundMeasures,
    isBrandMarkPathAllowed,
    isAllowedLayerPath,
    plates: core.slots.plates,
    canDrawLayerFile: createLayerFileCheck(resolveMediaBinary),
    angleFile: createAngleFile(folders.getSourceMediaDir),
    narration: core.slots.narrationFiles,
    backgrounds: { isAllowed: isAllowedBackgroundPath, readOrientation: readImageOrientation },
    resolveCaptionFontOverride: fontOverride,
  });

  /** The fonts are read on every call, because the user may add one at any time. */
  const buildAssDocument: BuildAssDocument = (...clip) => {
    const fonts = measuredFontsIn(getRenderFontsDir());
    return createAssBuilder({ fonts, fontFamilies: getRenderFontFamilies, brandRow: brandMark })(...clip);
  };

  const services = {
    ...core.tempFolders,
    ...heavyMedia,
    resolveMediaBinary,
    probe,
    getRenderFontsDir,
    createShortsRenderPlan,
    buildAssDocument,
    writeAssSubtitles: createAssWriter(buildAssDocument),
    readImageOrientation,
    isBrandMarkPathAllowed,
    isAllowedLayerPath,
    isLibraryFile,
    brandMark,
    personBlurOptions: createPersonBlurOptions({
      ...maskStoreOf(core),
      probeSource: probe.decodedPicture,
      log: core.log,
    }),
    pickAttachedVideo: createAttachedVideoPick(isLibraryFile),
    resolveCaptionFontOverride: fontOverride,
    rendererVersion: rendererVersion({ buildCommit: core.config.buildCommit, version: shell.version }),
    log: core.log,
  };
  const frames = createFrameRenderer(services);
  const thumbnails = createThumbnails({
    ...services,
    ...frames,
    askPicturePath: (name) => {
      const video = core.slots.madeFiles.lastVideo();
      return askForPicture(core, { title: '썸네일 저장', name, dir: video && dirname(video) });
    },
    rememberMade: (path) => core.slots.madeFiles.remember(path),
  });
  const renderFile = createFileRender({
    ...services,
    ensureAudioLevels: soundMeasures.ensureAudioLevels,
    getSfxFilePath(sound) {
      const own = ownSfxFile(sound);
      if (!own) return getSfxFilePath(folders.getShortsSfxDir(), sound);
      const path = join(folders.getUserBgmDir(), own);
      if (!existsSync(path)) throw new Error(OWN_SFX_GONE_TEXT);
      return path;
    },
    resolveBgmTrackReady: core.slots.music.resolveBgmTrackReady,
    thumbnail: thumbnails,
  });
  /** When ffmpeg has failed, a damaged source is named as the reason. The renderer would blame the cuts. */
  const renderShortPayloadToFile: RenderShortPayloadToFile = (payload, outputPath, options) =>
    renderFile(payload, outputPath, options).catch(async (error) => {
      const { videoPath } = payload;
      const fault = videoPath && hasRefused(error) && (await videoFaultOf(videoPath, probe));
      throw fault ? new Error(fault.message, { cause: error }) : error;
    });
  return { ...services, frames, thumbnails, renderShortPayloadToFile };
}

function askForPicture(
  { os, args, shell }: Core,
  { title, name, dir }: { title: string; name: string; dir?: string | null },
): Promise<string | null> {
  const askSavePath = createSaveDialog({ saveDialog: os.saveDialog, smokeOutputDir: args.smokeOutputDir });
  return askSavePath({
    title,
    dir: dir ?? shell.getPath('pictures'),
    nameIn: () => name,
    kind: 'PNG 그림',
    extension: 'png',
  });
}

/** Renders films and stills. */
export function buildRender(core: Core): Concern {
  const renderer = createRenderer(core);
  core.slots.renderer = renderer;
  return {
    register(frame) {
      registerAudioChannels(frame, {
        ...core.soundMeasures,
        ...core.mediaProbe,
        createShortsRenderPlan: renderer.createShortsRenderPlan,
        env: core.env,
      });
      registerRenderChannels(frame, {
        ...renderer,
        inWorkFolder: core.tempFolders.inWorkFolder,
        productName: core.brand.productName,
        smokeOutputDir: core.args.smokeOutputDir,
        askCoverPath: (name) => askForPicture(core, { title: '쇼츠 표지 그림 저장', name }),
        rememberMade: (path) => core.slots.madeFiles.remember(path),
      });
    },
  };
}
