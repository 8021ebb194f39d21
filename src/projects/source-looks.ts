// Quick requests of the page about a source: its waveform, a picture, or whether it has sound. Each takes only a
// moment, so they don't wait for the lock that a render can hold for minutes.
import { join } from 'node:path';
import type { RegisterHandle } from '#bridge/contract.ts';
import { pathOfMediaUrl } from '#bridge/media-url.ts';
import { captureProcessOutput } from '#kit/process/run-process.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { toDrawingColours, toSeeThroughColours } from '#media/ffmpeg/picture-colours.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { measureWaveform } from '#media/timeline/media-timeline.ts';
import { validTimelineRanges } from '#media/timeline/timeline-ranges.ts';
import { failed } from '#shared/answer.ts';
import { clamp, decimalText, finiteNumber } from '#shared/numbers.ts';
import type { KeptStills } from './kept-stills.ts';

const STILL_PIXELS = { least: 16, most: 1920 };
const STILL_MS = 30_000;
/**
 * How many seconds before the end a picture is taken at the latest, because the last moment of a video often has no
 * frame.
 */
const END_SECONDS = 0.1;

interface SourceLookServices {
  /** The real path of a file in the source or media library, or of a file that the page may read; null for others. */
  resolveSource(path: string): Promise<string | null>;
  probe: Pick<
    MediaProbe,
    'sourceMediaInfo' | 'placeSourceAspect' | 'sourceColours' | 'plainPicture' | 'pictureEnd' | 'seeThrough'
  >;
  resolveMediaBinary: ResolveMediaBinary;
  createShortsTempDir(): Promise<string>;
  dropRenderTempDir(dir: string): Promise<unknown>;
  keptStills: Pick<KeptStills, 'stillOf'>;
}

export function registerSourceLooks(handle: RegisterHandle, services: SourceLookServices): void {
  const { probe, keptStills } = services;
  const ffmpeg = () => services.resolveMediaBinary('ffmpeg');

  const sourceAt = async (url: unknown) => {
    const path = pathOfMediaUrl(url);
    return path && (await services.resolveSource(path));
  };

  async function takeStill(path: string, at: number, mostPixels: number): Promise<Buffer> {
    const info = await probe.sourceMediaInfo(path);
    const aspect = (await probe.placeSourceAspect(path)) ?? 16 / 9;
    const size = [Math.min(1, aspect), Math.min(1, 1 / aspect)].map(
      (share) => 2 * Math.ceil((share * mostPixels) / 2),
    );
    const end = (await probe.pictureEnd(path)) ?? info?.durationSeconds ?? Infinity;
    const second = Math.max(0, Math.min(at, end - END_SECONDS));
    const tempDir = await services.createShortsTempDir();
    try {
      // JPEG has no transparency, so hidden colours would become visible.
      const seeThrough = (await probe.seeThrough(path)) !== null;
      // The colours are converted to BT.601, which programs assume for a JPEG. The film's filter graphs use it, too.
      const colours = await (seeThrough
        ? toSeeThroughColours(probe.sourceColours(path))
        : toDrawingColours(probe.sourceColours(path), join(tempDir, 'hdr.cube')));
      const filters = [...(await probe.plainPicture(path)), `scale=${size.join(':')}`, colours].filter(
        Boolean,
      );
      const args = [
        // Several of these run at the same time, so more threads would make them slower.
        ...[
          '-v',
          'error',
          '-threads',
          '2',
          '-ss',
          decimalText(second),
          '-i',
          path,
          '-map',
          '0:v:0',
          '-frames:v',
          '1',
        ],
        ...['-vf', filters.join(','), '-q:v', '4', '-c:v', seeThrough ? 'png' : 'mjpeg'],
        ...['-f', 'image2pipe', '-'],
      ];
      return await captureProcessOutput(ffmpeg(), args, { timeoutMs: STILL_MS });
    } finally {
      await services.dropRenderTempDir(tempDir);
    }
  }

  handle('qx:shorts:media:still', async (_event, payload) => {
    const path = await sourceAt(payload?.url);
    if (!path) return failed('invalid-path');
    const pixels = clamp(finiteNumber(payload?.mostPixels) ?? 0, STILL_PIXELS.least, STILL_PIXELS.most);
    const at = finiteNumber(payload?.at) ?? 0;
    const take = async (mostPixels: number) =>
      payload?.onlyKept === true ? null : takeStill(path, at, mostPixels);
    const taken = payload?.keep === true ? keptStills.stillOf(path, at, pixels, take) : take(pixels);
    const jpeg = await taken.catch(() => null);
    return jpeg?.length ? { ok: true, jpeg } : failed('failed');
  });

  handle('qx:shorts:media:waveform', async (_event, payload) => {
    const videoPath = await sourceAt(payload?.url);
    if (!videoPath) return failed('invalid-path');
    if (!validTimelineRanges(payload?.ranges)) return failed('invalid-range');
    const parts = await measureWaveform(
      { videoPath, spawnFfmpeg: (args, listeners) => captureProcessOutput(ffmpeg(), args, listeners) },
      payload.ranges,
    ).catch(() => null);
    return parts ? { ok: true, parts } : failed('failed');
  });

  handle('qx:shorts:media:has-sound', async (_event, payload) => {
    const info = await probe.sourceMediaInfo(await sourceAt(payload?.url));
    return info?.hasAudio ?? false;
  });
}
