// A baked photo video becomes an ordinary project.
import type { PhotoContent } from '#church/photo-stage/plan/photo-content.ts';
import { projectFromSource } from '#editing/proposals/new-project.ts';
import type { QxVideoFile } from '#projects/sources/video-file.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Design, MAX_BGM_VOLUME, type Project } from '#shared/project/project-types.ts';
import { WORK } from '../ko-photo.ts';

interface Baked {
  video: QxVideoFile;
  fingerprint: string;
  seconds: number;
  musicBaked: boolean;
}

/** One clip over the whole video. The video is finished, so the steps of new clips, which add looks, don't run. */
export function photoProject(
  { video, fingerprint, seconds, musicBaked }: Baked,
  { title, aspect, bgmId }: PhotoContent,
  id: string,
  createdAt: string,
): Project {
  const name = title.trim() || WORK.unnamed;
  // The stored file is still named after a step of the bake.
  const begun = projectFromSource({ ...video, name: `${name}.mp4` }, fingerprint, id, createdAt);
  const design: Design = {
    aspect,
    layout: 'original-fit',
    // A dark paper is no black bar.
    keepSourceBars: true,
    captionStyle: 'none',
    voiceEnhance: 'off',
    endFade: false,
  };
  if (bgmId && !musicBaked) design.bgm = { id: bgmId, volume: MAX_BGM_VOLUME, fade: true, ducking: true };
  const clipId = `${id}-clip`;
  const sourceEnd = Math.min(seconds, begun.source?.durationSeconds || seconds);
  const commands: EditCommand[] = [
    { type: 'add-clip', clipId, title: name, segments: [{ id: `${id}-s1`, sourceStart: 0, sourceEnd }] },
    { type: 'set-design', clipId, design },
  ];
  return commands.reduce(applyCommand, begun);
}
