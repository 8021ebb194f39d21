// Provides a real face model and a real portrait. They are stored beside the repository and aren't part of it.
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';

const FOLDER = process.env.QX_FACE_FIXTURES ?? '../shared/data/faces';
export const REAL_MODEL = resolve(FOLDER, 'yunet_s_dynamic.onnx');
const PORTRAIT = resolve(FOLDER, 'astronaut.png');

export const lacksRealFaces = !existsSync(REAL_MODEL) || !existsSync(PORTRAIT);
if (lacksRealFaces) console.warn(`tests with real faces are skipped: no model and portrait in ${FOLDER}`);

/**
 * Makes a wide film in which the portrait rests for two seconds, moves to the right for five and rests again, always
 * swaying slightly. `finish` is a filter for the whole picture.
 */
export function makeWalk(path: string, { seconds = 10, finish = 'null' } = {}): string {
  const walk = "overlay=x='30+65*clip(t-2,0,5)+2*sin(2*t)':y='75+2*sin(3*t)'";
  execFileSync('ffmpeg', [
    ...[
      '-v',
      'error',
      '-f',
      'lavfi',
      '-i',
      `smptehdbars=s=640x360:r=30:d=0.03,gblur=sigma=4,loop=${30 * seconds - 1}:1,setpts=N/30/TB`,
      '-i',
      PORTRAIT,
    ],
    ...[
      '-f',
      'lavfi',
      '-i',
      `sine=d=${seconds}`,
      '-filter_complex',
      `[1]scale=256:256[portrait];[0][portrait]${walk},${finish}`,
    ],
    ...['-pix_fmt', 'yuv420p', '-colorspace', 'bt709', '-preset', 'ultrafast', path],
  ]);
  return path;
}

/**
 * Makes a film with the portrait twice, side by side. Their mouths move alternately, starting on the left. `sound` is
 * an ffmpeg source.
 */
export function makeTalk(path: string, sound: string, turnSeconds: number): string {
  const mouth = (person: number) =>
    `drawbox=${143 + 320 * person}:143:32:12:0x501010:fill:enable='eq(mod(floor(t/${turnSeconds}),2),${person})*gt(sin(t*23),0)'`;
  const pair = '[0]crop=320:360:64:0,split[left][other];[other]hflip,hue=h=25[right];[left][right]hstack';
  const film = `loop=-1:1,setpts=N/30/TB,fps=30,${mouth(0)},${mouth(1)},noise=c0s=4:c0f=t`;
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-i', PORTRAIT, '-f', 'lavfi', '-i', sound, '-filter_complex', `${pair},${film}`],
    ...['-shortest', '-pix_fmt', 'yuv420p', '-preset', 'ultrafast', path],
  ]);
  return path;
}
