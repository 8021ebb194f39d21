/**
 * Makes the video on which templates are edited without a project. It shows a single still scene of a sermon and is
 * made once for each user-data folder. It has a steady tone, because a template that shortens pauses would otherwise
 * cut everything.
 */
import { mkdir, readdir } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { toFilmColours } from '#media/ffmpeg/picture-colours.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { ChurchDeps } from './church-deps.ts';
import type { TemplateSample } from './requests.ts';

export const SAMPLE_FOLDER = 'church-template-sample';
/** Must change with the scene or the format, because rendered stills are stored by the video's path. */
const SAMPLE_VERSION = 'sample-v3';
const SAMPLE = { width: 1920, height: 1080, durationSeconds: 30 };
const SCENE_AT_SECONDS = 2;
const MAKE_TIMEOUT_MS = 60_000;
const FIT = `scale=${SAMPLE.width}:${SAMPLE.height}:force_original_aspect_ratio=increase,crop=${SAMPLE.width}:${SAMPLE.height}`;

/** Programs that read a JPEG expect BT.601 colours. */
const sceneArgs = (videoPath: string) => [
  ...['-ss', String(SCENE_AT_SECONDS), '-i', videoPath, '-frames:v', '1'],
  ...['-vf', `${FIT},format=rgb24,scale=out_color_matrix=bt601,format=yuvj420p`, '-q:v', '3'],
];

const sampleArgs = (imagePath: string) => [
  ...['-loop', '1', '-framerate', '10', '-i', imagePath],
  ...['-f', 'lavfi', '-i', 'sine=frequency=220:sample_rate=48000', '-t', String(SAMPLE.durationSeconds)],
  ...[
    '-filter_complex',
    toFilmColours(`[0:v]${FIT},scale=out_range=tv,format=yuv420p[v]`),
    '-map',
    '[v]',
    '-map',
    '1:a',
  ],
  ...['-c:v', 'libx264', '-preset', 'veryfast', '-tune', 'stillimage', '-r', '10'],
  ...['-c:a', 'aac', '-b:a', '64k', '-shortest', '-movflags', '+faststart'],
];

export function createTemplateSampleHandler({
  userDataDir,
  shippedAssetsDir,
  runFfmpeg,
  mediaUrl,
}: Pick<ChurchDeps, 'userDataDir' | 'shippedAssetsDir' | 'runFfmpeg' | 'mediaUrl'>) {
  const dir = join(userDataDir, SAMPLE_FOLDER);
  const scenePath = join(dir, `${SAMPLE_VERSION}.jpg`);
  const path = join(dir, `${SAMPLE_VERSION}.mp4`);

  async function makeFile(target: string, args: string[]): Promise<void> {
    if ((await fileSize(target)) > 0) return;
    await replaceThrough(target, `${target}.part${extname(target)}`, async (part) => {
      await runFfmpeg(['-hide_banner', '-nostdin', '-y', ...args, part], {
        timeoutMs: MAKE_TIMEOUT_MS,
        killSignal: 'SIGKILL',
      });
      if ((await fileSize(part)) === 0) throw new Error('ffmpeg wrote nothing');
    });
  }

  async function make(): Promise<OkAnswer<TemplateSample>> {
    await mkdir(dir, { recursive: true });
    const stale = (await readdir(dir)).filter((name) => !name.startsWith(`${SAMPLE_VERSION}.`));
    await Promise.allSettled(stale.map((name) => rm(join(dir, name))));
    await makeFile(scenePath, sceneArgs(join(shippedAssetsDir, 'template-sample', 'pulpit.mp4')));
    await makeFile(path, sampleArgs(scenePath));
    return { ok: true, path, sceneUrl: mediaUrl(scenePath), ...SAMPLE };
  }

  let making: Promise<OkAnswer<TemplateSample>> | null = null;
  return () =>
    (making ??= make().catch(() => {
      making = null;
      return { ok: false };
    }));
}
