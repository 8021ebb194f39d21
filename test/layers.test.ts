/** Checks in the real core that layers reach the film, the thumbnail and the stage. */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Layer } from '#shared/project/project-types.ts';
import { newFolder, runHeadless } from './harness.ts';
import { makeShort, streamsOf } from './short.ts';

const folder = newFolder('layers');
const at = (...names: string[]) => join(folder, ...names);
/**
 * Returns stdout as a buffer, from which `colourAt` takes its raw pixel.
 */
const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args]);

/**
 * Creates a file in the `assets` folder of the data folder that the jobs below use. `foreign.png`
 * is deliberately written outside it.
 */
function libraryFile(name: string, source: string, ...args: string[]): string {
  mkdirSync(at('data', 'assets'), { recursive: true });
  ffmpeg('-f', 'lavfi', '-i', source, ...args, at('data', 'assets', name));
  return at('data', 'assets', name);
}

/** Returns the colour of one pixel, with each channel as dark, medium or bright. */
function colourAt(path: string, second: number, x: number, y: number): string {
  // Converts to RGB before cropping, because formats that share colour between neighbouring pixels
  // can't be cut to a single one. `x` and `y` are fractions of the frame.
  const filter = `format=rgb24,crop=1:1:iw*${x}:ih*${y}`;
  const pixel = ffmpeg(
    '-ss',
    String(second),
    '-i',
    path,
    '-frames:v',
    '1',
    '-vf',
    filter,
    '-f',
    'rawvideo',
    '-',
  );
  // Up to 63 gives 0, 64 to 191 gives 1, and 192 or more gives 2. Slightly altered colours from
  // compression still match, so a blue of 0, 10, 250 reads `002`.
  return [...pixel].map((channel) => Math.round(channel / 127.5)).join('');
}

test('film, thumbnail and stage have the layers, and one whose file is broken or foreign is told of', async () => {
  // Without the fade-out, nothing darkens the sampled colours.
  const short = { ...makeShort(folder), speed: 1.25, effects: { fadeOut: false } };
  const picture = libraryFile('red.png', 'color=red:s=64x64', '-frames:v', '1');
  const broken = at('data', 'assets', 'broken.png');
  // 60 bytes still hold the PNG signature and header, but not the complete picture data.
  writeFileSync(broken, readFileSync(picture).subarray(0, 60));
  // A sound copy of the picture, so only its location can keep it out of the film.
  writeFileSync(at('foreign.png'), readFileSync(picture));
  const whole = { from: 0, to: 9, x: 0, y: 0 };
  // Later layers lie over earlier ones. `foreign` is red and as wide as the frame, so if it were
  // drawn, the first sampled place would no longer be blue.
  const layers: Layer[] = [
    {
      ...whole,
      id: 'video',
      kind: 'video',
      path: libraryFile('blue.mp4', 'color=blue:s=64x64:d=6'),
      w: 1,
      fill: true,
    },
    { ...whole, id: 'picture', kind: 'image', path: picture, w: 0.2, anim: 'pop' },
    { ...whole, id: 'broken', kind: 'image', path: broken, w: 1 },
    { ...whole, id: 'foreign', kind: 'image', path: at('foreign.png'), w: 1 },
    { ...whole, id: 'mosaic', kind: 'blur', x: 0.5, y: 0.9, w: 0.4, h: 0.1 },
    {
      ...whole,
      id: 'glow',
      kind: 'effect',
      effect: 'burst',
      // Placed so that a spike of the burst reaches the middle of the frame.
      x: 0.148,
      y: 0.5,
      color: '#00ff00',
      blend: 'screen',
    },
    { ...whole, id: 'words', kind: 'text', text: '가', y: 0.3, size: 120, color: '#ffff00', box: '#ffff00' },
  ];
  // Every run overwrites the same payload file, so runs must be awaited one by one.
  const run = (mode: string, out: string, payload: object) => {
    writeFileSync(at('payload.json'), JSON.stringify(payload));
    return runHeadless(mode, at('payload.json'), at(out), at('data'));
  };

  const film = await run('render-payload', 'film.mp4', { ...short, layers });
  expect(film.code, film.output).toBe(0);
  await run('render-payload', 'bare.mp4', short);
  // Layers that last until 9 must not make the film longer than it is without them.
  expect(streamsOf(at('film.mp4'))[0]?.nb_read_packets).toBe(streamsOf(at('bare.mp4'))[0]?.nb_read_packets);
  await run('export-thumbnail', 'cover.png', { ...short, layers, thumbnailAt: 1.5 });
  // In order: the blue video alone, the red picture near its lower right corner, the green burst
  // screened over blue, which gives cyan, and the yellow box of the text.
  const places = [
    [0.9, 0.3],
    [0.18, 0.1],
    [0.5, 0.5],
    [0.03, 0.32],
  ] as const;
  // The thumbnail is a single picture, so it is read at second 0. Its moment was chosen by
  // `thumbnailAt`.
  for (const [name, second] of [
    ['film.mp4', 2],
    ['cover.png', 0],
  ] as const) {
    expect(
      places.map(([x, y]) => colourAt(at(name), second, x, y)),
      name,
    ).toEqual(['002', '200', '022', '220']);
  }

  const stage = await run('stage-captions', 'stage.ass', { ...short, layers });
  // Two layers can't be used, `broken` and `foreign`, but the warning is given once.
  expect(stage.answer.warnings).toEqual(['layer-unavailable']);
  expect(readFileSync(at('stage.ass'), 'utf8')).toBe(readFileSync(film.answer.assPath, 'utf8'));
});
