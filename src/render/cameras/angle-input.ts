import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { runProcess } from '#kit/process/run-process.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { toDrawingColours } from '#media/ffmpeg/picture-colours.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { decimalText } from '#shared/numbers.ts';
import type { SegmentAngle } from '#shared/render/render-payload.ts';
import { angleCoversSpan } from './angle-cover.ts';

interface Span {
  startSeconds: SourceSeconds;
  durationSeconds: number;
}

interface AngleInput extends Span {
  videoPath: string;
  angle: SegmentAngle;
  /** Kept by the caller for one render: each camera is measured once, also when pieces ask at the same time. */
  lengths: Map<string, Promise<number>>;
  /** What the camera must have filmed, when that is more than what is taken: a still asks for its whole cut. */
  cover?: Span;
}

interface AngleServices {
  resolveMediaBinary: ResolveMediaBinary;
  probeMediaPath: MediaProbe['probeMediaPath'];
  sourceColours: MediaProbe['sourceColours'];
  plainPicture: MediaProbe['plainPicture'];
}

/**
 * Puts a second camera's picture, in the colours of a graph, and the source's own sound into one file, which is then
 * read like any source.
 * Answers its path, or null when the camera didn't film the span: the cut is then drawn from the source.
 */
export function createPrepareAngleInput({
  resolveMediaBinary,
  probeMediaPath,
  sourceColours,
  plainPicture,
}: AngleServices) {
  return async function prepareAngleInput(
    tempDir: string,
    name: string,
    { videoPath, angle, startSeconds, durationSeconds, lengths, cover }: AngleInput,
  ): Promise<string | null> {
    const { path, offset } = angle;
    const measured =
      lengths.get(path) ??
      probeMediaPath(path).then(
        (media) => media.durationSeconds ?? 0,
        () => 0,
      );
    lengths.set(path, measured);
    const length = await measured;
    const span = cover ?? { startSeconds, durationSeconds };
    if (!angleCoversSpan({ offset, length, ...span })) return null;

    const file = join(tempDir, `${name}.mkv`);
    const colours = await toDrawingColours(sourceColours(path), join(tempDir, `${name}.cube`));
    const filters = [...(await plainPicture(path)), ...(colours ? [colours] : [])];
    await runProcess(resolveMediaBinary('ffmpeg'), [
      ...['-y', '-ss', decimalText(Math.max(0, startSeconds + offset)), '-i', path],
      ...['-ss', decimalText(startSeconds), '-i', videoPath],
      ...(filters.length > 0 ? ['-vf', filters.join(',')] : []),
      ...['-t', decimalText(durationSeconds), '-map', '0:v:0', '-map', '1:a:0?'],
      ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '10', '-pix_fmt', 'yuv420p'],
      ...['-c:a', 'pcm_s16le', file],
    ]);
    return file;
  };
}

const MIN_PIECE_BYTES = 1024;

/** Fails unless an encoded piece holds a picture. ffmpeg may end well and still have written nothing. */
export async function assertRenderedSegment(
  segmentPath: string,
  segmentIndex: number,
  probeMediaPath: MediaProbe['probeMediaPath'],
): Promise<void> {
  const piece = `편집안 ${segmentIndex + 1}번째 컷`;
  const { size } = await stat(segmentPath);
  if (size < MIN_PIECE_BYTES) {
    throw new Error(
      `${piece}이 비어 있습니다. AI가 원본 영상 길이를 벗어난 시간을 제안했을 수 있습니다. 자동 편집안을 다시 만들어 주세요.`,
    );
  }
  const { width, durationSeconds } = await probeMediaPath(segmentPath);
  if (!width || !durationSeconds) {
    throw new Error(`${piece}에서 영상 스트림을 찾지 못했습니다. 자동 편집안을 다시 만들어 주세요.`);
  }
}
