import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, test } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import { TAG_BT709 } from '#media/ffmpeg/picture-colours.ts';
import { buildCardGraph } from '#render/encode/cards.ts';
import type { ChurchDeps } from '../../hub/church-deps.ts';
import { createMediaTools } from '../media-tools.ts';
import { addTail } from './add-tail.ts';
import { styleOf } from './card-text.ts';
import { layoutTailCard, markFilterOf } from './tail-card.ts';

const root = mkdtempSync(join(tmpdir(), "tail's-"));
afterAll(() => rmSync(root, { recursive: true }));

describe('the layout', () => {
  const TALL = { width: 1080, height: 1920 };
  const WIDE = { width: 1920, height: 1080 };
  const markPath = 'assets/church/denomination-marks/dove.png';

  test.each([
    ['a row', 4, { markPath }, [208, 351, 729, 1016, 1175], markFilterOf(250, 78, 708)],
    ['a wide row', 4, { markPath, renderSize: WIDE }, [146, 234, 391, 594, 683], markFilterOf(175, 636, 376)],
    ['no mark', 4, {}, [259, 82, 695, 997, 1156], 'format=yuv420p[v]'],
    ['a name too long for a row', 12, { markPath }, [101, 82, 883], markFilterOf(150, 465, 731)],
    ['a name that has to wrap', 16, { markPath }, [92, 82, 700, 820, 980], markFilterOf(150, 465, 520)],
    [
      'a mark at the left',
      4,
      { markPath, markPlacement: 'left' },
      [259, 82, 700, 1038, 1198],
      markFilterOf(110, 250, 692),
    ],
  ] as const)('%s', async (_case, letters, options, numbers, ending) => {
    const name = '가'.repeat(letters);
    const { width, height } = 'renderSize' in options ? options.renderSize : TALL;
    const lines = { line1: name, line2: '나'.repeat(10), line3: '010-1234-5678' };
    const built = await buildCardGraph(root, 'card', {
      ...lines,
      ...options,
      renderSize: { width, height },
      playRes: { x: width, y: height },
    });
    const { ass, graph } = layoutTailCard(readFileSync(join(root, 'card.ass'), 'utf8'), built, name);
    const [main, accent, sub] = ['CardMain', 'CardAccent', 'CardSub'].map((style) => styleOf(ass, style)!);
    const found = [main!.size, main!.marginL, main!.marginV, accent!.marginV, sub!.marginV];
    expect(found.slice(0, numbers.length)).toEqual(numbers);
    expect(graph.filterComplex.slice(-ending.length)).toBe(ending);
  });
});

describe('the join', () => {
  const SOUND = '-f lavfi -i sine=d=1 -ar 48000 -ac 2';
  const LIKE_OURS = `${SOUND} -preset slow -crf 20 -g 60`;
  const TAGS = `-vf ${TAG_BT709}`;
  const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args]);
  const plainCard: ChurchDeps['cardGraph'] = ({ tempDir, width, height, frameRate, seconds }) =>
    buildCardGraph(tempDir, 'card', { renderSize: { width, height }, frameRate, durationSeconds: seconds });

  async function joinTo(options: string, { cardGraph = plainCard, stopAt = 2 } = {}) {
    const dir = mkdtempSync(join(root, 'join-'));
    const [src, out, tempDir] = [join(dir, 'in.mp4'), join(dir, 'out.mp4'), join(dir, 'work')];
    mkdirSync(tempDir);
    ffmpeg(...`-f lavfi -i color=red:s=32x720:r=30000/1001:d=1 ${options}`.split(' '), src);
    const stop = new AbortController();
    const tools = createMediaTools(
      { runFfmpeg: (args, run) => runProcess('ffmpeg', args, run), ffprobePath: () => 'ffprobe' },
      stop.signal,
    );
    const onProgress = (ratio: number | null) => void ((ratio ?? 0) >= stopAt && stop.abort());
    const job = {
      src,
      out,
      tempDir,
      tools,
      cardGraph,
      onProgress,
      signal: stop.signal,
      ending: {},
      aspect: '9:16',
    };
    return { answer: await addTail(job), out, tools, files: readdirSync(dir) };
  }

  test.each([
    ['our own file', `${LIKE_OURS} ${TAGS}`, 'copy'],
    ['our own file from before the colours were named', LIKE_OURS, 'copy'],
    ['a file that differs only in its header', `${SOUND} ${TAGS} -preset veryfast`, 'encode'],
    ['a silent file of an odd width', '-vf format=yuv444p,scale=33:48', 'encode'],
  ])('%s', async (_case, options, mode) => {
    const { answer, out, tools } = await joinTo(options);
    expect(answer).toEqual({ ok: true, mode });
    const { durationSeconds, audio, video } = (await tools.probeFile(out))!;
    expect(Math.abs(durationSeconds - 5)).toBeLessThan(0.15);
    expect([audio?.codec, video.width, video.colours.matrix]).toEqual(['aac', 32, 'bt709']);
    ffmpeg('-xerror', '-i', out, '-f', 'null', '-');
  });

  test.each([
    ['card', { cardGraph: async () => null }],
    ['cancelled', { stopAt: 0.5 }],
  ])('"%s" leaves no file', async (reason, how) => {
    const { answer, files } = await joinTo(LIKE_OURS, how);
    expect(answer).toEqual({ ok: false, reason });
    expect(files).toEqual(['in.mp4', 'work']);
  });
});
