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

/**
 * Makes one clip of the whole video. The steps for new clips are skipped, because they would add effects to a finished
 * video.
 */
export function photoProject(
  { video, fingerprint, seconds, musicBaked }: Baked,
  { title, aspect, bgmId }: PhotoContent,
  id: string,
  createdAt: string,
): Project {
  const name = title.trim() || WORK.unnamed;
  // The stored file has a temporary name, so the project's name is used.
  const begun = projectFromSource({ ...video, name: `${name}.mp4` }, fingerprint, id, createdAt);
  const design: Design = {
    aspect,
    layout: 'original-fit',
    // Keeps dark paper backgrounds from being cropped as black bars.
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
