import { textRoomOf } from '#editing/place/text-room.ts';
import { videoCardApplies } from '#layers/card/video-card.ts';
import type { Clip } from '#shared/project/project-types.ts';

/** Returns a key that changes only when the layout of the frame changes. */
export function layoutKey(clip: Clip): string {
  const { segments } = clip;
  const { aspect = '9:16', layout = null, videoPlace, dualFrame, videoCard } = clip.design;
  const own = segments.some((cut) => cut.layout) ? segments.map((cut) => cut.layout ?? null) : [];
  const hasCard = [layout, ...own].some((each) => videoCardApplies(each ?? undefined, { dualFrame }));
  return JSON.stringify([
    aspect,
    layout,
    own,
    Boolean(videoPlace),
    Boolean(dualFrame),
    (hasCard && videoCard?.frame) || null,
    textRoomOf(clip),
  ]);
}
