import { geometryFor, squareRoomOn } from '#geometry/render-geometry.ts';
import { titleRoomOf } from '#shared/project/looks/shown-title.ts';
import type { Clip } from '#shared/project/project-types.ts';
import type { TextRoom } from '#shared/render/render-types.ts';

/** The room that the clip's frame keeps for text beside or above the video, as its film does. */
export function textRoomOf(clip: Pick<Clip, 'design' | 'autoTitle'>): TextRoom {
  const { aspect, layout, videoCard, title } = clip.design;
  const { x: width, y: height } = geometryFor(aspect).playRes;
  const fixed = title?.mode === 'fixed' ? { ...title, mode: title.mode, room: titleRoomOf(clip) } : null;
  return squareRoomOn({ layout, videoCard, width, height, title: fixed });
}
