import type { Writable } from 'node:stream';
import { JPEG_TO_FILM_COLOURS } from '#media/ffmpeg/picture-colours.ts';
import { STAGE_FPS } from '../../photo-stage/plan/stage-plan.ts';
import type { PhotoTools } from '../tools.ts';

const encoderArgs = (out: string) => [
  ...['-y', '-hide_banner', '-loglevel', 'error'],
  ...[
    '-f',
    'image2pipe',
    '-framerate',
    `${STAGE_FPS}`,
    '-c:v',
    'mjpeg',
    '-i',
    '-',
    '-vf',
    JPEG_TO_FILM_COLOURS,
  ],
  ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '18', '-pix_fmt', 'yuv420p'],
  ...['-movflags', '+faststart', '-f', 'mp4', out],
];

/** Starts an ffmpeg that makes a film from JPEG pictures. */
export function startEncoder(tools: Pick<PhotoTools, 'ffmpeg'>, out: string) {
  const killer = new AbortController();
  let input: Writable | undefined;
  const feed = (given: Writable) => {
    input = given;
  };
  /** Resolves with the error if ffmpeg failed. */
  const ended = tools.ffmpeg(encoderArgs(out), { signal: killer.signal, feed }).then(
    () => null,
    (error: unknown) => error,
  );
  return {
    /** Resolves when ffmpeg has accepted the picture. */
    async write(jpeg: Uint8Array): Promise<void> {
      const isTaken = await new Promise((done) =>
        input ? input.write(jpeg, (error) => done(!error)) : done(false),
      );
      if (!isTaken) throw new Error('encoder-closed', { cause: await ended });
    },
    async finish(): Promise<void> {
      input?.end();
      const cause = await ended;
      if (cause) throw new Error('ffmpeg', { cause });
    },
    /** Resolves when nothing writes to the file any more. */
    async kill(): Promise<void> {
      killer.abort();
      await ended;
    },
  };
}
