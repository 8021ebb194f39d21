import { geometryFor, squareRoomOn } from '#geometry/render-geometry.ts';
import { titleRoomOf } from '#shared/project/looks/shown-title.ts';
import type { Clip } from '#shared/project/project-types.ts';

/** Whether the clip's frame keeps room for text beside or above the video, as its film does. */
export function hasTextRoom(clip: Pick<Clip, 'design' | 'autoTitle' | 'wideTitle'>): boolean {
  const { aspect, layout, videoCard, title } = clip.design;
  const { x: width, y: height } = geometryFor(aspect).playRes;
  const fixed = title?.mode === 'fixed' ? { ...title, mode: title.mode, room: titleRoomOf(clip) } : null;
  return squareRoomOn({ layout, videoCard, width, height, title: fixed });
}
