/** Which recording shows a cut, and how it is read together with the source's sound. Film and stills ask here. */
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { decimalText } from '#shared/numbers.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { sourceDurationOf } from '#timing/segment-speed.ts';
import { angleCoversSpan } from './angle-cover.ts';

export interface CutRecording {
  path: string;
  /** Its time minus the source's. */
  offset: number;
  isAngle: boolean;
}

/** A second camera shows a cut only when it filmed all of it. Else the source does. */
export async function recordingOf(
  cut: PlanSegment,
  videoPath: string,
  { sourceMediaInfo }: Pick<MediaProbe, 'sourceMediaInfo'>,
): Promise<CutRecording> {
  const { angle, startSeconds } = cut;
  if (angle) {
    const length = (await sourceMediaInfo(angle.path))?.durationSeconds ?? 0;
    const span = { startSeconds, durationSeconds: sourceDurationOf(cut) };
    if (angleCoversSpan({ ...angle, length, ...span })) return { ...angle, isAngle: true };
  }
  return { path: videoPath, offset: 0, isAngle: false };
}

/**
 * Lets a picture's graph, which takes sound from input 0, have that of the source from this second on. `early` tells how
 * much before it input 0 is read.
 */
export function withSourceSound(
  graph: string,
  { isAngle }: CutRecording,
  { videoPath, second, early }: { videoPath: string; second: SourceSeconds; early: number },
): { graph: string; input: string[] } {
  if (isAngle) {
    const input = ['-ss', decimalText(second), '-i', videoPath];
    return { graph: graph.replaceAll('[0:a]', '[1:a]'), input: graph.includes('[0:a]') ? input : [] };
  }
  const start = decimalText(early);
  const trimmed = `[0:a]atrim=start=${start},asetpts=PTS-${start}/TB,`;
  return { graph: early > 0 ? graph.replaceAll('[0:a]', trimmed) : graph, input: [] };
}
