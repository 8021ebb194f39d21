import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import type { EditCommand } from '#shared/project/edit-commands.ts';

export const TITLES = ['파도가 오는 순간', '모래성', '해 질 무렵'];

/** Adds a clip of one second for each title, with the ids c0, c1 and c2. */
export const THREE_CLIPS = TITLES.flatMap((title, place): EditCommand[] => {
  const clipId = `c${place}`;
  const segments = [{ id: `s${place}`, sourceStart: place * 3, sourceEnd: place * 3 + 1 }];
  return [
    { type: 'add-clip', clipId, title, segments },
    { type: 'set-design', clipId, design: { renderQuality: 'hd' } },
  ];
});

/** Makes a small video of ten seconds, which is encoded quickly. */
export function makeSmallVideo(folder: string): string {
  const source = join(folder, 'sea.mp4');
  const inputs = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=10', '-f', 'lavfi', '-i', 'sine=d=10'];
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, '-pix_fmt', 'yuv420p', '-preset', 'ultrafast', source]);
  return source;
}
