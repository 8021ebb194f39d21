import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import type { RenderPayload } from '#shared/render/render-payload.ts';

const line = (text: string) => [{ startSeconds: 0.2, endSeconds: 1.6, text }];

/** Makes a small video in the folder, and returns a clip of it: four seconds with two cuts, one of them faster. */
export function makeShort(folder: string): RenderPayload & { videoPath: string } {
  const videoPath = join(folder, "O'Brien, [강의]; 1%d.mp4");
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=7', '-f', 'lavfi', '-i', 'sine=d=7'],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-c:a', 'aac', videoPath],
  ]);
  return {
    videoPath,
    layout: 'blur-background',
    renderQuality: 'hd',
    title: { mode: 'fixed', line1: '두 컷' },
    captionAnimation: 'karaoke',
    candidate: {
      title: '두 컷',
      segments: [
        { sourceStartSeconds: 0.5, sourceEndSeconds: 2.5, captions: line('첫 번째 컷입니다') },
        { sourceStartSeconds: 3, sourceEndSeconds: 6, speed: 1.5, captions: line('빠른 컷입니다') },
      ],
    },
  };
}

/** Returns what ffprobe reports about each stream, with the number of packets. */
export function streamsOf(path: string): Record<string, string | number>[] {
  const args = ['-v', 'error', '-of', 'json', '-count_packets', '-show_streams', path];
  return JSON.parse(execFileSync('ffprobe', args).toString()).streams;
}
