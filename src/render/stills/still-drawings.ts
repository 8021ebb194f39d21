// Draws the stills of a clip and of the cards before and after it, each as ffmpeg draws it in the film.
import { join } from 'node:path';
import { titleCardBackground } from '#ass/ass-colour.ts';
import { buildCaptionRenderOptions } from '#captions/caption-render-options.ts';
import { fileSize } from '#kit/file-facts.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { frameAssExtras, layersAtMoment } from '#layers/model/layers-at-moment.ts';
import { buildAssFilter } from '#media/ffmpeg/ffmpeg-paths.ts';
import { graphArgs } from '#media/ffmpeg/graph-args.ts';
import { toDrawingColours } from '#media/ffmpeg/picture-colours.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { decimalText } from '#shared/numbers.ts';
import type { CaptionEvent, CaptionRenderOptions } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { FrameScene, RenderPlan } from '#shared/render/render-types.ts';
import { faceFramingAt } from '../cameras/angle-framing.ts';
import { type CutRecording, withSourceSound } from '../cameras/cut-recording.ts';
import { computeFaceFramings } from '../cuts/cut-framing.ts';
import { cutPictureOptions } from '../cuts/cut-picture.ts';
import type { PersonBlurOptions } from '../encode/body-encode.ts';
import { buildCardGraph, endingCardOptions } from '../encode/cards.ts';
import { GLOBAL_ARGS } from '../encode/encode-args.ts';
import { writeTitleCard } from '../encode/title-card.ts';
import { isCallShown } from '../picture/brand-drawing.ts';
import { prepareLayerVideos } from '../picture/layer-videos.ts';
import { createVideoFilters } from '../picture/video-filter.ts';
import { createSourceOptions } from '../source-options.ts';
import { buildFrameCandidate, type FrameKind, type FrameOptions, frameGraphFor } from './frame-scene.ts';
import type { FrameServices } from './render-frame.ts';
import { fontsDirFor } from './still-fonts.ts';

/** Length of the short video whose first picture is the still. */
const FRAME_SECONDS = 2;
/** Needs a third less time than ffmpeg's default, with smaller files. */
const QUICK_PNG = ['-pred', 'up', '-compression_level', '1'];
/** How many seconds of the source are read for a still. */
const READ_SECONDS = 0.2;
/** Seeks slightly earlier, because rounded times could otherwise miss the wanted picture. */
const SEEK_ROOM_SECONDS = 0.002;

/** A still whose content is determined but which may not be drawn yet. */
export interface Still {
  payload: RenderPayload;
  options: FrameOptions;
  plan: RenderPlan;
  /** The captions of the whole clip. */
  captions: readonly CaptionEvent[];
  scene: FrameScene;
  kind: FrameKind;
  recording: CutRecording;
  /** Returns the person effect for a picture that is read from this second of the source on. */
  blurAt(second: number): ReturnType<PersonBlurOptions>;
  fontExtra: CaptionRenderOptions;
  warnings: Set<string>;
  cachePath: string;
}

type Draw = (still: Still, tempDir: string, picture: string) => Promise<void>;

export function createStillDrawings(services: FrameServices): Record<FrameKind, Draw> {
  const { probe, resolveMediaBinary } = services;
  const sourceOptions = createSourceOptions(probe);

  async function drawBody(settled: Still, tempDir: string, picture: string): Promise<void> {
    const { payload, plan, scene, options, recording, blurAt } = settled;
    const { segment, sourceSecond, relativeSecond } = scene;
    const { videoPath, segments, renderSize } = plan;
    const { path, offset } = recording;
    const place = segments.indexOf(segment);
    const before = segments.slice(0, place).reduce((sum, cut) => sum + cut.durationSeconds, 0);
    const onBody: JoinedSeconds = before + relativeSecond;

    const sourceAspect = payload.rotate ? await probe.placeSourceAspect(videoPath) : null;
    const framings = computeFaceFramings(segments, payload, renderSize, sourceAspect);
    const framing = faceFramingAt(framings[place] ?? null, sourceSecond - segment.startSeconds);

    const layers = plan.layers && layersAtMoment(plan.layers, onBody, FRAME_SECONDS);
    const assPath = options.withoutText ? null : await writeCaptions(settled, tempDir, onBody);
    const wholeDir = services.getRenderFontsDir();
    // Layers may have their own subtitle documents, which need all fonts.
    const fontsDir =
      wholeDir && assPath && !layers?.length ? await fontsDirFor(assPath, wholeDir, tempDir) : wholeDir;
    const filters = createVideoFilters({ ...services, getRenderFontsDir: () => fontsDir });
    const span = { from: sourceSecond, to: sourceSecond, since: sourceSecond };
    const drawing = {
      ...(await cutPictureOptions(sourceOptions, payload, plan, segment, recording, framing, span)),
      sourceColours: await toDrawingColours(probe.sourceColours(path), join(tempDir, 'source.cube')),
      durationSeconds: FRAME_SECONDS,
      layout: payload.layout,
      brandOverlay: plan.brandOverlay,
      brandCaptionFamily: plan.brandCaptionFamily,
      layers,
      layerVideos: await prepareLayerVideos(layers, services, tempDir),
    };
    const drawFrom = async (second: number) => {
      // The mask must belong to the picture that this seek finds.
      const filter = filters.buildVideoFilter(segment.layout ?? payload.layout, assPath, {
        ...drawing,
        ...(await blurAt(second)),
      });
      const sound = withSourceSound(filter, recording, { videoPath, second: sourceSecond, early: 0 });
      const graph = frameGraphFor(sound.graph, options.format);
      const scriptPath = join(tempDir, 'render-frame-filter.txt');
      const script = await graphArgs(resolveMediaBinary('ffmpeg'), graph.filter, scriptPath);
      await runFfmpeg(
        [
          ...['-ss', decimalText(second), '-i', path, ...sound.input],
          ...['-t', decimalText(READ_SECONDS), ...script, '-map', graph.map],
        ],
        options,
        picture,
      );
    };

    const shown = Math.max(0, sourceSecond + offset);
    // Seeking finds the next picture, although the previous one is still visible at this moment.
    const shownSince = async () => {
      const since = await probe.pictureBefore(path, shown);
      return since === null ? shown : Math.max(0, since - SEEK_ROOM_SECONDS);
    };
    const frameSeconds = await probe.frameSeconds(path);
    const since = frameSeconds ? shown - frameSeconds + SEEK_ROOM_SECONDS : await shownSince();
    await drawFrom(Math.max(0, segment.startSeconds + offset, since));
    // The picture may end long before the sound, so the last one is used.
    if ((await fileSize(picture)) === 0) await drawFrom(await shownSince());
  }

  /** Writes the subtitle document for the moment, without animations. */
  async function writeCaptions(
    { payload, plan, captions, scene, options, fontExtra }: Still,
    tempDir: string,
    onBody: JoinedSeconds,
  ): Promise<string | null> {
    const candidate = buildFrameCandidate(plan, scene, FRAME_SECONDS, options);
    const { layers, titlePayload: title, brandOverlay, playRes, squareRoom, sourceAspect } = plan;
    return services.writeAssSubtitles(
      tempDir,
      candidate,
      FRAME_SECONDS,
      payload.layout,
      buildCaptionRenderOptions(payload, {
        title,
        brandOverlay,
        playRes,
        preserveCaptionCues: true,
        staticFrame: true,
        filmCaptions: captions,
        showsCall: isCallShown(onBody, plan.durationSeconds),
        // The offset was already applied when the moment was chosen.
        captionOffsetSeconds: 0,
        ...(squareRoom && { squareRoom }),
        ...(sourceAspect && { sourceAspectRatio: sourceAspect }),
        ...fontExtra,
        ...(layers && frameAssExtras(layers, onBody)),
        ...(await sourceOptions.videoPlaceSourceOptions(payload, plan.videoPath)),
      }),
    );
  }

  async function runFfmpeg(args: readonly string[], { format }: FrameOptions, picture: string) {
    const quality = format === 'jpg' ? ['-q:v', '3'] : QUICK_PNG;
    await runProcess(resolveMediaBinary('ffmpeg'), [
      ...GLOBAL_ARGS,
      ...args,
      ...['-frames:v', '1', '-update', '1', ...quality, picture],
    ]);
  }

  return {
    body: drawBody,

    async ending({ plan, payload, options }, tempDir, picture) {
      const { renderSize, playRes } = plan;
      const card = endingCardOptions(plan.endingPayload!, payload, { renderSize, playRes });
      const fontsDir = services.getRenderFontsDir();
      const { inputs, filterComplex } = await buildCardGraph(tempDir, 'render-frame-ending', card, fontsDir);
      await runFfmpeg([...inputs, '-filter_complex', filterComplex, '-map', '[v]'], options, picture);
    },

    async cover({ plan, payload, options }, tempDir, picture) {
      const { playRes, renderSize } = plan;
      const title = plan.titlePayload!;
      const card = { title, payload, playRes, seconds: FRAME_SECONDS };
      const assPath = await writeTitleCard(services.writeAssSubtitles, tempDir, card);
      const color = titleCardBackground(title, payload.canvasBackground);
      const size = `${renderSize.width}x${renderSize.height}`;
      await runFfmpeg(
        [
          ...['-f', 'lavfi', '-i', `color=c=${color}:s=${size}:d=${FRAME_SECONDS}`],
          ...['-vf', buildAssFilter(assPath, services.getRenderFontsDir())],
        ],
        options,
        picture,
      );
    },
  };
}
