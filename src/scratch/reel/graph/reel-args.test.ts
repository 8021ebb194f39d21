/*
 * Runs the real ffmpeg on small generated pictures and checks which colour each frame of a reel
 * shows. `draw` turns scenes into a plan, builds the filter graph with `reelGraph`, shrinks the
 * output to 9 by 16 pixels and writes one letter per frame, so a timing error of a single frame
 * changes a string. The source files must exist before the first drawing, and all tests share
 * their folder. The last tests read the text and size of words from the filters without running
 * ffmpeg.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pictureColours, toDrawingColours } from '#media/ffmpeg/picture-colours.ts';
import type { PictureShot, ReelShot } from '#shared/scratch/shots.ts';
import { round3 } from '../reel-plan.ts';
import type { ReelScene } from '../reel-scene.ts';
import { cutParts } from './kind-motions.ts';
import { reelGraph } from './reel-args.ts';
import type { VideoLook } from './reel-graph.ts';
import { drawWord } from './word-card.ts';

const COLOURS = { r: [200, 40, 40], g: [34, 84, 61], b: [30, 60, 200], w: [255, 255, 255] };
const dir = mkdtempSync(join(tmpdir(), 'reel-graph-test-'));
/**
 * The line is split at each space, so an argument that contains spaces must be passed in `more`.
 */
const ffmpeg = (line: string, ...more: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', ...line.split(' '), ...more], { cwd: dir });

beforeAll(() => {
  const source = (colour: string, size: string) => `color=0x${colour}:s=${size}:d=0.5,format=rgb24`;
  ffmpeg(`-f lavfi -i ${source('c82828', '91x61')} -frames:v 1 red.jpg`);
  ffmpeg(`-f lavfi -i ${source('1e3cc8', '90x90')} -frames:v 1 blue.png`);
  // The strip is red in its upper half and blue in its lower half, so a scroll from top to bottom
  // shows as a change from r to b.
  ffmpeg(`-f lavfi -i ${source('c82828', '90x200')},pad=90:400:color=0x1e3cc8 -frames:v 1 strip.png`);
  ffmpeg(`-f lavfi -i ${source('22543d', '160x90')} -pix_fmt yuvj420p full-range.mp4`);
});
afterAll(() => rmSync(dir, { recursive: true, force: true }));

/** Returns a letter for the colour of each frame at three heights: top, upper middle and bottom. */
function draw(scenes: (Partial<ReelScene> & { frames: number })[], looks = new Map<string, VideoLook>()) {
  // Times are derived from the running count of frames, so rounding errors don't add up from scene
  // to scene.
  let frame = 0;
  const times = scenes.map(({ frames }) => {
    const start = round3(frame / 30);
    frame += frames;
    return { start, end: round3(frame / 30), voiceAt: start };
  });
  const { inputs, graph } = reelGraph({
    plan: { scenes: times, duration: round3(frame / 30) },
    scenes: scenes.map((scene) => ({ kind: 'card', voice: null, ...scene })),
    fontPath: '',
    looks,
  });
  // The sound ends in a sink because only pixels are read here, and ffmpeg doesn't accept a
  // labelled output that nothing uses.
  const small = '[a]anullsink;[v]format=yuv444p,scale=9:16:flags=area:in_color_matrix=bt709,format=rgb24';
  const pixels = ffmpeg('-y', ...inputs, '-filter_complex', `${graph};${small}`, '-f', 'rawvideo', '-');
  // A difference of up to five per channel is accepted, since scaling and colour conversion shift
  // values slightly. Mixed or shaded colours match no letter and become a dot.
  const letterAt = (at: number) =>
    Object.entries(COLOURS).find(([, rgb]) =>
      rgb.every((value, k) => Math.abs(value - pixels[at + k]!) <= 5),
    )?.[0];
  // A frame has 9 × 16 × 3 = 432 bytes and a row 27. Byte 12 of a row starts its fifth pixel,
  // which is the middle column.
  const [top, middle, bottom] = [0, 6, 15].map((row) =>
    Array.from({ length: pixels.length / 432 }, (_, k) => letterAt(k * 432 + row * 27 + 12) ?? '.').join(''),
  );
  return { top, middle, bottom };
}

const picture = (path: string, frames: number, own: Partial<PictureShot & ReelShot> = {}): ReelShot => ({
  ...{ kind: 'picture', fit: 'cover', path, frames },
  ...own,
});
const green = (frames: number, whip?: true): ReelShot => ({ kind: 'card', color: '#22543d', frames, whip });

test('every cut keeps its frames, through whips and a scene border that a beat has moved', () => {
  // The cuts last 10, 7 and 13 frames in scenes of 8, 9 and 13. Both sums are 30, so the cuts are
  // used as planned and the border at frame 8 is ignored. The whips start at frames 10 and 17, and
  // the dots at 13 and 20 are where their edges cross the middle column.
  const { top, middle, bottom } = draw([
    { frames: 8, cuts: [picture('strip.png', 5, { motion: { id: 'scroll' }, whip: true }), green(5)] },
    { frames: 9, cuts: [picture('red.jpg', 7, { whip: true })] },
    {
      frames: 13,
      cuts: [
        picture('blue.png', 7, { whip: true }),
        picture('red.jpg', 3, { motion: { id: 'split' }, pair: { path: 'blue.png' } }),
        picture('red.jpg', 3, { motion: { id: 'parallax' }, fill: '#ffffff' }),
      ],
    },
  ]);
  // A whip transition lasts six frames and reaches the middle of the frame after half of them.
  expect(top).toMatch(/^rr.{2}bg{8}.r{6}.b{3}rrr.{3}$/);
  // The split fills frames 24 to 26. Row 6 lies in its upper half and is red, while row 15 lies in
  // the lower half and is blue.
  expect(middle).toMatch(/^r.{3}b.{19}r{6}$/);
  expect(bottom).toMatch(/^r.{3}b.{19}bbb.{3}$/);
});

test('cuts that do not add up are fitted to their scenes, and a video holds its last frame', async () => {
  const colours = await toDrawingColours(Promise.resolve(pictureColours({ pix_fmt: 'yuvj420p' })), '');
  const { middle } = draw(
    [
      { frames: 4, cuts: [picture('red.jpg', 9), picture('blue.png', 9)] },
      { frames: 20, kind: 'video', path: 'full-range.mp4' },
      { frames: 3, kind: 'image', path: 'red.jpg' },
    ],
    new Map([['full-range.mp4', { plain: [], colours }]]),
  );
  // The first scene has four frames for cuts of nine each. One frame is reserved for the second
  // cut, which leaves three for the first. The video lasts half a second, about 15 frames, so the
  // rest of its 20 repeat the last one.
  expect(middle).toBe(`rrrb${'g'.repeat(20)}rrr`);
});

test('without cuts each kind of photo is fitted in its own way', () => {
  const kinds = ['product', 'screen', 'detail', 'lifestyle'] as const;
  const { top, middle } = draw(
    kinds.map((photoKind) => ({
      ...{ kind: 'photo', path: 'red.jpg', fill: '#ffffff', photoKind },
      frames: photoKind === 'product' ? 91 : 2,
    })),
  );
  // The first 95 frames are product, screen and detail, which show their fill above the photo.
  // Only the last kind covers the top. With 91 frames the product is just over three seconds long,
  // so its punch movement is drawn too.
  expect(top).toBe(`${'w'.repeat(95)}rr`);
  expect(middle).toBe('r'.repeat(97));
  expect([150, 151, 300].map(cutParts)).toEqual([[150], [50, 51, 50], [75, 75, 75, 75]]);
});

// The expected text lists each row with its letter size, and the rows are divided by slashes. The
// widest row sets the size for all rows, within 72 to 140 pixels.
test.each([
  ["a':b,[c]%\\", 'a b c 140'],
  ['떡볶이,순대', '떡볶이,순대 140'],
  ['12/31(목), 무료예요?', '12/31 목, 140 / 무료예요? 140'],
  ['문의 a_b@c.kr', '문의 140 / a_b@c.kr 140'],
  [' 1.5만  원. ', '1.5만 원 140'],
  ['가나다라마바사아자차카타파', '가나다라마바사 114 / 아자차카타파 114'],
  ['박요한 형제와 이은혜 자매', '박요한 형제와 125 / 이은혜 자매 125'],
  ['설탕 1/2컵', '설탕 1/2컵 138'],
  ['3~5분: 180℃', '3~5분 180℃ 132'],
  ['오전 10:30', String.raw`오전 10\:30 140`],
  ['설탕(2컵)', '설탕 2컵 140'],
  ['010-1234-5678', '010-1234-5678 98'],
  ['010 1234 5678', '010 1234 5678 95'],
  ['예배: 주일 오전 9시, 11시', '예배 114 / 주일 114 / 오전 9시, 11시 114'],
  ['전등 값: 4만 2천 원', '전등 값 140 / 4만 2천 원 140'],
  ['2위는 어묵탕이에요. 국물이 끝내줘요', '2위는 어묵탕이에요 88 / 국물이 끝내줘요 88'],
  // Two rows would read better, but reach under the platforms' buttons.
  [
    '그러니까 그런 아이들을 어른이 되었다고 생각하고',
    '그러니까 그런 아이들을 74 / 어른이 되었다고 74 / 생각하고 74',
  ],
  ['빈소: 서울성모장례식장 7호실', '빈소 99 / 서울성모장례식장 99 / 7호실 99'],
  [
    '월요일부터 금요일까지 오전 11시부터 오후 3시까지',
    '월요일부터 금요일까지 77 / 오전 11시부터 77 / 오후 3시까지 77',
  ],
])('the words %s are cleaned, sized and divided', (word, drawn) => {
  // The text is read as it is escaped for ffmpeg, which is why one expected time has a backslash
  // before its colon.
  const rows = drawWord(word, 'font.otf').map((filter) =>
    /text='(.*?)'.*fontsize=(\d+)/.exec(filter)!.slice(1),
  );
  expect(rows.map((row) => row.join(' ')).join(' / ')).toBe(drawn);
});
