/**
 * Chooses the recording that shows a cut, and how it is read together with the source's sound. Exports and stills share
 * this.
 */
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { decimalText } from '#shared/numbers.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { sourceDurationOf } from '#timing/segment-speed.ts';
import { angleCoversSpan } from './angle-cover.ts';

export interface CutRecording {
  path: string;
  /** The recording's time minus the source's time, in seconds. */
  offset: number;
  isAngle: boolean;
}

/** Returns the second camera if it has filmed the whole cut, otherwise the source. */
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

/** Changes a graph to use the sound of input 0 from this second on. */
export function soundFrom(graph: string, second: number): string {
  const start = decimalText(second);
  return graph.replaceAll('[0:a]', `[0:a]atrim=start=${start},asetpts=PTS-${start}/TB,`);
}

/**
 * Changes a picture's graph, which expects sound in input 0, to use the source's sound from this second on. `early` is
 * how many seconds before that input 0 begins.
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
  return { graph: early > 0 ? soundFrom(graph, early) : graph, input: [] };
}
