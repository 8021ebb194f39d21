/**
 * Creates the clips before and after the main one, and joins all without encoding them again. The sound stays
 * uncompressed until then, because compressed clips begin with silence that would delay it.
 */
import { join } from 'node:path';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { toDrawingColours, toFilmColours } from '#media/ffmpeg/picture-colours.ts';
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import { decimalText } from '#shared/numbers.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import type { Size } from '#shared/render/render-types.ts';
import { attachedVideoSeconds } from '../cover-rules.ts';
import { buildCardGraph, type CardOptions } from './cards.ts';
import {
  aacArgs,
  concatInput,
  FAST_START,
  h264Args,
  type JoinedClip,
  PCM_ARGS,
  type RunFfmpeg,
} from './encode-args.ts';
import type { EncodeSettings } from './encode-settings.ts';

interface ClipServices {
  runFfmpeg: RunFfmpeg;
  probeMediaPath: MediaProbe['probeMediaPath'];
  sourceColours: MediaProbe['sourceColours'];
  plainPicture: MediaProbe['plainPicture'];
  getRenderFontsDir(): string | null;
}

export type ClipMaker = ReturnType<typeof createClipMaker>;

/**
 * Video streams with reordered frames need a start offset of two frames. A clip of one frame has none, so it is added
 * here; otherwise the file would report too short a length.
 */
const SINGLE_FIRST = ['-bsf:v', 'setts=pts=PTS:dts=DTS-2*DURATION*not(N)'];

const SILENCE = ['-f', 'lavfi', '-i', 'anullsrc=r=48000:cl=stereo'];

export function createClipMaker({
  runFfmpeg,
  probeMediaPath,
  sourceColours,
  plainPicture,
  getRenderFontsDir,
}: ClipServices) {
  async function encodeClip(
    path: string,
    seconds: number,
    settings: EncodeSettings,
    renderSize: Size,
    { inputs, graph, sound }: { inputs: readonly string[]; graph: string; sound: string },
  ): Promise<JoinedClip> {
    const frames = Math.max(1, Math.round(seconds * settings.frameRate));
    const exact = frames / settings.frameRate;
    await runFfmpeg([
      ...inputs,
      ...['-filter_complex', toFilmColours(graph), '-map', '[v]', '-map', sound],
      ...h264Args(settings, renderSize),
      ...PCM_ARGS,
      ...['-t', decimalText(exact), path],
    ]);
    return { path, seconds: exact };
  }

  return {
    async createCardClip(
      tempDir: string,
      fileName: string,
      card: CardOptions & { renderSize: Size },
      settings: EncodeSettings,
    ): Promise<JoinedClip> {
      const options = { ...card, frameRate: settings.frameRate };
      const { duration, inputs, filterComplex } = await buildCardGraph(
        tempDir,
        fileName,
        options,
        getRenderFontsDir(),
      );
      const parts = { inputs, graph: filterComplex, sound: '1:a' };
      return encodeClip(join(tempDir, fileName), duration, settings, card.renderSize, parts);
    },

    /** Creates a clip of one frame, which video platforms offer as the cover. */
    async createStillClip(
      tempDir: string,
      fileName: string,
      { imagePath, renderSize }: { imagePath: string; renderSize: Size },
      settings: EncodeSettings,
    ): Promise<JoinedClip> {
      const { frameRate } = settings;
      const { width, height } = renderSize;
      const cover = `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}`;
      const clip = await encodeClip(join(tempDir, fileName), 1 / frameRate, settings, renderSize, {
        inputs: [
          '-loop',
          '1',
          '-framerate',
          decimalText(frameRate || FINAL_FRAME_RATE),
          '-i',
          imagePath,
          ...SILENCE,
        ],
        graph: `[0:v]${cover},setsar=1,format=yuv420p[v]`,
        sound: '1:a',
      });
      return { ...clip, single: true };
    },

    /** Encodes the user's own opening or closing video, fitted into the frame. Returns null when it can't be used. */
    async createOutroVideoClip(
      tempDir: string,
      fileName: string,
      { videoPath, renderSize }: { videoPath: string; renderSize: Size },
      settings: EncodeSettings,
    ): Promise<JoinedClip | null> {
      const media = await probeMediaPath(videoPath).catch(() => null);
      const seconds = attachedVideoSeconds(media);
      if (!media || seconds === 0) return null;
      const { width, height } = renderSize;
      const colours = await toDrawingColours(sourceColours(videoPath), join(tempDir, `${fileName}.cube`));
      const picture = [
        ...(await plainPicture(videoPath)),
        `scale=${width}:${height}:force_original_aspect_ratio=decrease`,
        ...(colours ? [colours] : []),
        `pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2:black`,
        'setsar=1',
        `fps=${decimalText(settings.frameRate)}:start_time=0`,
        'format=yuv420p',
      ].join(',');
      const sound = `[0:a]aresample=48000:async=1:first_pts=0,${IN_STEREO},apad[a]`;
      return encodeClip(join(tempDir, fileName), seconds, settings, renderSize, {
        inputs: ['-i', videoPath, ...(media.hasAudio ? [] : SILENCE)],
        graph: media.hasAudio ? `${sound};[0:v]${picture}[v]` : `[0:v]${picture}[v]`,
        sound: media.hasAudio ? '[a]' : '1:a',
      });
    },

    async concatRenderedClips(
      tempDir: string,
      clips: readonly JoinedClip[],
      outputPath: string,
      settings: Pick<EncodeSettings, 'audioBitrate'>,
    ): Promise<void> {
      const joined = await concatInput(join(tempDir, 'final-clips.txt'), clips);
      const lead = clips[0]?.single ? SINGLE_FIRST : [];
      await runFfmpeg([...joined, '-c:v', 'copy', ...lead, ...aacArgs(settings), ...FAST_START, outputPath]);
    },
  };
}
