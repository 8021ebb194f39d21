// Measures the intake of an hour of MP3 and of a broadcast file against the plain ffmpeg command.
import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync, utimesSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { env } from 'node:process';
import { promisify } from 'node:util';
import { runApplication } from '../running-app.mjs';
import { compare } from '../take-turns.mjs';

/**
 * Every ffmpeg run has this folder as its working directory, so the bare names in the command
 * lines refer to files in here.
 */
const dir = mkdtempSync(join(tmpdir(), 'bench-sermon-'));
/**
 * Splits the line at single spaces, so a value that may contain a space must be written as `?`.
 * Each `?` takes the next of `inputs`, in order.
 */
const ffmpeg = (line, ...inputs) =>
  promisify(execFile)(
    'ffmpeg',
    ['-v', 'error', '-y', ...line.split(' ').map((word) => (word === '?' ? inputs.shift() : word))],
    { cwd: dir },
  );
/**
 * Must be absolute, because ffmpeg runs in another folder.
 */
const backdrop = resolve('assets/church/canvas-backgrounds/cross-hill.png');

await ffmpeg('-f lavfi -i anoisesrc=d=60:r=44100 -b:a 128k minute.mp3');
// `-stream_loop 59` plays the minute 59 more times, which makes 60. Copying avoids encoding a
// whole hour.
await ffmpeg('-stream_loop 59 -i minute.mp3 -c copy hour.mp3');
await ffmpeg(
  '-f lavfi -i testsrc2=s=1920x1080:r=30:d=4 -f lavfi -i anoisesrc=d=4 -c:v libx264 -preset ultrafast -b:v 12M -c:a ac3 -ac 2 piece.mts',
);
// 75 plays of 4 seconds make the 300 seconds of the first comparison.
await ffmpeg('-stream_loop 74 -i piece.mts -c copy booth.mts');

env.QX_FLAVOR = 'church';
const { page, quit } = await runApplication(join(dir, 'data'));
/** Adds a file. It gets a new date each time, since a known file isn't converted again. */
const bring = (name) => async () => {
  const videoPath = join(dir, name);
  utimesSync(videoPath, new Date(), new Date());
  const { path } = await page.evaluate((asked) => qxDesktop.shorts.inspectVideo(asked), { videoPath });
  rmSync(path);
};
try {
  await compare(
    'remux of five minutes',
    3,
    () => ffmpeg('-i booth.mts -c:v copy -c:a aac -b:a 192k -movflags +faststart plain.mp4'),
    bring('booth.mts'),
  );
  await compare(
    'an hour of MP3',
    1,
    () =>
      ffmpeg(
        '-loop 1 -framerate 2 -i ? -i hour.mp3 -vf scale=720:1280,format=yuv420p -c:v libx264 -preset veryfast -tune stillimage -g 20 -c:a copy -shortest -movflags +faststart plain.mp4',
        backdrop,
      ),
    bring('hour.mp3'),
  );
} finally {
  // The application's data folder lies inside `dir`, so it has to quit before the folder is
  // removed.
  await quit();
  rmSync(dir, { recursive: true, force: true });
}
