import type { VideoCardDrawing } from '#render/picture/filter-overlays.ts';
import type { VideoCard } from '#shared/project/project-types.ts';
import type { VideoFilterOptions } from '#shared/render/render-types.ts';

/** The card that this cut's layout takes, or null. */
export function videoCardFor(
  layout: string | undefined,
  options: VideoFilterOptions,
  drawing: VideoCardDrawing | undefined,
): VideoCard | null {
  return drawing?.videoCardApplies(layout, options) ? drawing.normalizeVideoCard(options.videoCard) : null;
}
