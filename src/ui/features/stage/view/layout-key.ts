import { geometryFor, squareRoomOn } from '#geometry/render-geometry.ts';
import { videoCardApplies } from '#layers/card/video-card.ts';
import type { Clip } from '#shared/project/project-types.ts';

/** Returns a key that changes only when the layout of the frame changes. */
export function layoutKey({ design, segments }: Clip): string {
  const { aspect = '9:16', layout = null, videoPlace, dualFrame, videoCard } = design;
  const own = segments.some((cut) => cut.layout) ? segments.map((cut) => cut.layout ?? null) : [];
  const hasCard = [layout, ...own].some((each) => videoCardApplies(each ?? undefined, { dualFrame }));
  const { x: width, y: height } = geometryFor(aspect).playRes;
  const title = design.title?.mode === 'fixed' ? { ...design.title, mode: 'fixed' as const } : null;
  const room = squareRoomOn({ layout: design.layout, videoCard, width, height, title });
  return JSON.stringify([
    aspect,
    layout,
    own,
    Boolean(videoPlace),
    Boolean(dualFrame),
    (hasCard && videoCard?.frame) || null,
    room,
  ]);
}
