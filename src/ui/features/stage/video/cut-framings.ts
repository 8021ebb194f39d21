import { normalizeSegmentLayout } from '#geometry/render-geometry.ts';
import { computeFaceFramings, faceTrackFields } from '#render/cuts/cut-framing.ts';
import { segmentMirrored } from '#shared/orientation.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { FaceFraming, PlanSegment, Size } from '#shared/render/render-types.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { parentSegmentId } from '#timing/segment-transitions.ts';

/** Cached, because a moving crop is needed for every frame and its path takes long to compute. */
const known = new WeakMap<
  RenderPayload,
  { spans: unknown; sourceAspect: unknown; framings: (FaceFraming | null)[] }
>();

/**
 * Returns the moving crop of each span, or null for a span without one. Returns an empty list when no crop moves.
 */
export function cutFramings(
  payload: RenderPayload,
  { ids, spans }: StageTimeMap,
  film: Size,
  natural: Size,
): (FaceFraming | null)[] {
  const { segments = [] } = payload.candidate ?? {};
  if (!payload.faceFollow && !segments.some(({ frame }) => frame?.shots)) return [];
  const sourceAspect = payload.rotate ? natural.width / natural.height : null;
  const before = known.get(payload);
  if (before?.spans === spans && before.sourceAspect === sourceAspect) return before.framings;
  const cuts = new Map(segments.map((cut) => [cut.id, cut]));
  const pieces = ids.map((id, index) => {
    const cut = cuts.get(parentSegmentId(id ?? undefined));
    const { face, faceInAngle, frame, layout, mirror } = cut ?? {};
    return {
      ...(cut && faceTrackFields(cut)),
      face,
      faceInAngle,
      frame,
      layout: normalizeSegmentLayout(payload.layout, layout).layout ?? undefined,
      mirror: segmentMirrored(mirror, payload.mirror),
      startSeconds: spans[index]?.sourceStart ?? cut?.sourceStartSeconds ?? 0,
      endSeconds: spans[index]?.sourceEnd ?? cut?.sourceEndSeconds ?? 0,
    } as PlanSegment;
  });
  const framings = computeFaceFramings(pieces, payload, film, sourceAspect);
  known.set(payload, { spans, sourceAspect, framings });
  return framings;
}
