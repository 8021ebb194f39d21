/*
 * Encodes tiny clips with ffmpeg whose streams carry chosen colour codes, asks for a patch, writes
 * it into the clip and lets ffprobe tell what a reader then sees. A second test expects no patch
 * for files without video. Both share one temporary folder, deleted at the end.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { playedColoursOf } from './h264-colours.ts';

let dir: string;
beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), 'h264-'));
});
afterAll(() => rm(dir, { recursive: true }));

const told = (path: string) =>
  execFileSync(
    'ffprobe',
    [
      '-v',
      'error',
      '-of',
      'csv=p=0',
      '-show_entries',
      'stream=color_range,color_space,color_transfer,color_primaries',
      path,
    ],
    { encoding: 'utf8' },
  ).trim();

test('a browser is told all colours of a recording or none, since it ignores a part of them', async () => {
  // ffprobe prints range, matrix, transfer and primaries, so `played` names the codes in reverse
  // order. In the first row only matrix 5 is given: it stays as bt470bg, and both missing codes
  // become bt709. An empty `played` means that no patch is expected.
  const cases: [primaries: number, transfer: number, matrix: number, more: string[], played: string][] = [
    [2, 2, 5, [], 'pc,bt470bg,bt709,bt709'],
    [2, 6, 6, ['-profile:v', 'baseline'], 'pc,smpte170m,smpte170m,bt709'],
    [5, 2, 1, ['-aspect', '37:21', '-x264-params', 'interlaced=1'], 'pc,bt709,bt709,bt470bg'],
    [1, 1, 2, [], 'pc,unknown,unknown,unknown'],
    [5, 6, 5, [], ''],
    [2, 2, 2, [], ''],
  ];
  for (const [primaries, transfer, matrix, more, played] of cases) {
    const path = join(dir, 'phone.mp4');
    const colours = `colour_primaries=${primaries}:transfer_characteristics=${transfer}:matrix_coefficients=${matrix}`;
    execFileSync('ffmpeg', [
      ...[
        '-v',
        'error',
        '-y',
        '-f',
        'lavfi',
        '-i',
        'color=s=90x52:d=0.2',
        '-pix_fmt',
        'yuvj420p',
        '-c:v',
        'libx264',
      ],
      ...[...more, '-bsf:v', `h264_metadata=video_full_range_flag=1:${colours}`, path],
    ]);
    const patch = await playedColoursOf(path);
    expect(patch !== null, colours).toBe(played !== '');
    if (!patch) continue;
    const bytes = await readFile(path);
    // The patch replaces exactly as many bytes as it holds, so nothing else in the file moves.
    patch.bytes.copy(bytes, patch.offset);
    await writeFile(path, bytes);
    expect(told(path), colours).toBe(played);
  }
});

test('other files are left alone', async () => {
  const path = join(dir, 'other.mp4');
  // Even an empty file must give null instead of an error.
  for (const bytes of [Buffer.alloc(0), Buffer.from('no video at all'), Buffer.alloc(64)]) {
    await writeFile(path, bytes);
    expect(await playedColoursOf(path)).toBeNull();
  }
});
