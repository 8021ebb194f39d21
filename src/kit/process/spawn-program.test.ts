import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { captureProcessOutput, runProcess } from './run-process.ts';

const dir = await mkdtemp(join(tmpdir(), 'inputs-'));
afterAll(() => rm(dir, { recursive: true }));

test('a text file with a video’s name brings no other file of the user into ffmpeg or ffprobe', async () => {
  const inDir = (name: string) => join(dir, name);
  const [video, segment] = [inDir('video.mp4'), inDir('segment.ts')];
  const picture = ['-f', 'lavfi', '-i', 'testsrc=size=64x64:rate=5:duration=1'];
  await runProcess('ffmpeg', ['-v', 'error', ...picture, video, segment]);

  const concat = "ffconcat version 1.0\nfile 'video.mp4'\n";
  const playlist = '#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\nsegment.ts\n#EXT-X-ENDLIST\n';
  const decode = (...inputs: string[]) => [...['-v', 'error', ...inputs], '-f', 'framecrc', '-'];
  for (const text of [concat, playlist]) {
    const list = inDir('list.mp4');
    await writeFile(list, text);
    const second = decode('-f', 'mov', '-i', video, '-i', list, '-map', '1:v');
    for (const read of [
      () => runProcess('ffprobe', ['-v', 'error', list]),
      () => runProcess('ffmpeg', second),
      () => captureProcessOutput('ffmpeg', decode('-i', list)),
    ])
      await expect(read()).rejects.toThrow(/Invalid argument|whitelist/);
  }

  // A list that the application itself wrote is read as one.
  await writeFile(inDir('own.txt'), concat);
  const own = await runProcess('ffmpeg', decode('-f', 'concat', '-i', inDir('own.txt'), '-i', video));
  expect(own.stdout).toMatch(/^0,/m);
});
