/*
 * Runs the real ffmpeg and ffprobe to show what happens to their command lines before the start:
 * inputs are limited to certain formats, outputs lose their metadata, and overlong lines still
 * work. Each test makes its own media in one shared temporary folder, which is deleted at the end.
 */
import { existsSync, readFileSync } from 'node:fs';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { captureProcessOutput, runProcess } from './run-process.ts';

const dir = await mkdtemp(join(tmpdir(), 'inputs-'));
afterAll(() => rm(dir, { recursive: true }));

test('a text file with a video’s name brings no other file of the user into ffmpeg or ffprobe', async () => {
  const inDir = (name: string) => join(dir, name);
  const [video, segment] = [inDir('video.mp4'), inDir('segment.ts')];
  const picture = ['-f', 'lavfi', '-i', 'testsrc=size=64x64:rate=5:duration=1'];
  await runProcess('ffmpeg', ['-v', 'error', ...picture, video, '-c:v', 'libx264', segment]);

  const concat = "ffconcat version 1.0\nfile 'video.mp4'\n";
  const playlist = '#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\nsegment.ts\n#EXT-X-ENDLIST\n';
  const decode = (...inputs: string[]) => [...['-v', 'error', ...inputs], '-f', 'framecrc', '-'];
  for (const text of [concat, playlist]) {
    const list = inDir('list.mp4');
    await writeFile(list, text);
    // `-f` counts only for the input behind it, so the list as second input must get its own
    // limit.
    const second = decode('-f', 'mov', '-i', video, '-i', list, '-map', '1:v');
    for (const read of [
      () => runProcess('ffprobe', ['-v', 'error', list]),
      () => runProcess('ffmpeg', second),
      () => captureProcessOutput('ffmpeg', decode('-i', list)),
    ])
      await expect(read()).rejects.toThrow(/Invalid|whitelist/);
  }

  // A list that the application itself wrote is read as one.
  await writeFile(inDir('own.txt'), concat);
  const own = await runProcess('ffmpeg', decode('-f', 'concat', '-i', inDir('own.txt'), '-i', video));
  // framecrc starts each packet's line with the stream's number, so a match proves that a picture
  // was read.
  expect(own.stdout).toMatch(/^0,/m);
});

test('no file that ffmpeg makes tells where its source was recorded', async () => {
  const inDir = (name: string) => join(dir, name);
  const source = inDir('phone.mov');
  const tags = ['-metadata', 'location=+37.5665+126.9780/', '-movflags', 'use_metadata_tags'];
  // An explicit `-map_metadata` leaves the command unchanged, so the source really keeps the
  // location that the files made from it must lose.
  await runProcess('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=size=64x64:rate=5:duration=1'],
    ...['-f', 'lavfi', '-i', 'sine=d=1', '-shortest', ...tags, '-map_metadata', '0', source],
  ]);
  const made = ['film.mp4', 'sound.ogg', 'copy.mov'].map(inDir) as [string, string, string];
  // Names of outputs must be told from values: `copy` is the value of `-c`, but the name behind
  // `-vn` is an output, as `-vn` takes no value.
  const outputs = [made[0], '-vn', made[1], '-c', 'copy', '-movflags', 'use_metadata_tags', made[2]];
  await runProcess('ffmpeg', ['-v', 'error', '-i', source, ...outputs]);
  expect([source, ...made].map((path) => readFileSync(path).includes('37.5665'))).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

test('a run with more inputs and filters than a command line of Windows holds', async () => {
  const folder = join(dir, 'a folder with a long name like those of most users '.repeat(3).trim());
  await mkdir(join(folder, 'more'), { recursive: true });
  const sounds = ['sound.wav', 'more/sound.wav'].map((name) => join(folder, name));
  const name = process.platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg';
  const places = process.env.PATH!.split(delimiter).map((place) => join(place, name));
  // The absolute path matters, because a program with a bare name isn't moved to the inputs'
  // folder to shorten their paths.
  const ffmpeg = places.find((place) => existsSync(place))!;
  const source = 'anullsrc=d=0.01:r=8000:cl=mono,aformat=s16';
  for (const sound of sounds) await runProcess('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, sound]);
  // On Windows both counts exceed 32,000 characters. For 300 inputs the folder's 152 characters
  // alone make 45,600, so the paths must be shortened too, not just the graph moved to a file.
  for (const count of [90, 300]) {
    const inputs = Array.from({ length: count }, (_, at) => [
      '-ss',
      '0',
      '-i',
      sounds[at % 3 ? 0 : 1]!,
    ]).flat();
    const graph = `amix=inputs=${count},${'anull,'.repeat(1500)}aformat=s16[a]`;
    const args = ['-v', 'error', ...inputs, '-filter_complex', graph, '-map', '[a]', '-f', 'framecrc', '-'];
    expect((await runProcess(ffmpeg, args)).stdout).toMatch(/^0,/m);
  }
});
