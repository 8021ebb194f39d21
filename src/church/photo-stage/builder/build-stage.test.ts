import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import sharp from 'sharp';
import { describe, expect, it } from 'vitest';
import { DECOR_FILES, ORN_SIZE } from '../decor/decor-files.ts';
import { FULL_BOARD } from '../kit/board.ts';
import type { PartId, TapeColour, ThemeDecor, TransitionId } from '../plan/stage-plan.ts';
import { built, DARK, FULL_FRAMES, photo, scene, THEME, texts } from '../testing/plans.ts';

const decor = (more: Partial<ThemeDecor>) => ({ decor: { ...THEME.decor, ...more } });
const fixed = texts({ micro: '수련회' });
const STORY = [
  scene('close', 13, { texts: texts({ big: '교회' }) }),
  scene('open-title', 0, { texts: texts({ big: '여름' }) }),
  scene('single', 3),
  scene('single', 6),
  scene('quote', 9, { texts: texts({ mid: '기뻐하라' }) }),
];

describe('buildStage', () => {
  it('sorts the scenes, shares one frame among photos and times the fixed layer', () => {
    const { moves, node, fonts } = built(STORY, {}, { fixed });
    expect(moves('s1')).toEqual([
      'visible 0>1 3+0',
      'visible 1>0 6.8+0',
      'opacity 0>1 3+0.1',
      'opacity 1>0 6+0.48',
    ]);
    // The photos disappear when the verse's opening mark is a quarter visible.
    expect(moves('mat1')).toEqual(['opacity 0>1 3+0.1', 'opacity 1>0 9.17+0']);
    expect(node('mat2')).toBeUndefined();
    expect(node('fx-n1-t-l0')!.text).toBe('02 / 02');
    expect(moves('fx-n0')).toEqual(['opacity 0>1 3.4+0.3', 'opacity 1>0 6.15+0.25']);
    expect(moves('fx-head')).toEqual(['opacity 0>1 3+0.4', 'opacity 1>0 13+0.5']);
    expect(moves('end-dim')).toEqual(['opacity 0>1 13.6+2']);
    expect(moves('s0-title-l0-w0')).toEqual([]);
    expect(fonts).toEqual(['Gowun Batang', 'Pretendard']);
  });

  it.each<[string, ...Parameters<typeof built>]>([
    ['duration', STORY, {}, { total: 0 }],
    ['part:constructor', [scene('constructor' as PartId, 0)]],
    ['bleed-frame:2', [scene('bleed', 2)]],
    ['transition-id:wipe', [scene('single', 0), scene('single', 3, { enter: 'wipe' as TransitionId })]],
    ['asset:b', [scene('single', 0, { media: [photo({ id: 'b' })] })]],
    ['fonts:Other', STORY, { fonts: { big: 'Other' } }],
    ['decor:tape-red.webp', STORY, decor({ ornaments: { tapes: ['red' as TapeColour] } })],
    ['theme', STORY, { palettes: [] }],
  ])('fails with %s', (message, ...plan) => {
    expect(() => built(...plan)).toThrow(new Error(message));
  });

  it('keeps late scenes below their light and the fixed layer', () => {
    const { style } = built(
      Array.from({ length: 40 }, (_, start) => scene('single', start, { enter: 'light-pass' })),
    );
    expect(['s28', 's35', 'lp35-light'].map((key) => style(key).zIndex)).toEqual([38, 39, 40]);
  });

  it('lets a name plate stand for its own time, with the photos, or until the close', () => {
    const plate = (seconds: number) => scene('name-plate', 5, { seconds, texts: texts({ big: '이름' }) });
    const onBoard = (seconds: number) =>
      built([scene('bleed', 0), scene('close', 12), plate(seconds)], { frameRect: FULL_FRAMES }, { fixed });
    expect(onBoard(3).moves('fx-plate0')).toEqual(['opacity 0>1 5+0.8', 'opacity 1>0 8+0.8']);
    expect(onBoard(3).moves('fx-head')[0]).toBe('opacity 0>1 8+0.6');
    expect(onBoard(0).moves('fx-plate0')).toEqual(['opacity 1>0 12+0.6']);
    expect(onBoard(0).node('fx-head')).toBeUndefined();
    expect(onBoard(0).style('fx-plate0-p-name')).toMatchObject({ top: 1604, color: '#FFFFFF' });
    const framed = built([...STORY, plate(0)]);
    expect(framed.moves('fx-plate0')).toEqual(framed.moves('mat1'));
  });

  it('tilts a print with its own frame and tapes, and leaves its caption upright', () => {
    const print = scene('single', 0, {
      media: [photo({ rect: { x: 0.3, y: 0.25, w: 0.2, h: 0.5 } })],
      texts: texts({ small: '글' }),
    });
    const { node, style } = built([print], decor({ tilt: true, ornaments: { tapes: ['sage'] } }));
    const keysIn = (key: string) => node(key)!.children!.map((child) => child.key);
    expect(keysIn('s0')).toEqual(['s0-tilt', 's0-text']);
    expect(keysIn('s0-tilt')).toEqual(['s0-mat', 's0-m0', 's0-orn-tape0', 's0-orn-tape1']);
    expect(style('s0-tilt').transformOrigin).toBe('432px 960px');
    expect(style('s0-mat')).toMatchObject({ left: 312, width: 240 });
  });
});

describe('scene parts', () => {
  const bleed = (fit: 'cover' | 'contain', capTop?: true) => {
    const media = [photo({ rect: FULL_BOARD, ratio: 1.5, fit })];
    return built([scene('bleed', 0, { media, capTop, texts: texts({ small: '글' }) })], {
      frameRect: FULL_FRAMES,
    });
  };

  it('covers a cell, or shows the whole photo over a dark copy of it', () => {
    expect(bleed('cover').moves('s0-m0-img')[0]).toBe('x -900>-900 0+16');
    expect(bleed('contain').style('s0-m0-img')).toMatchObject({ top: 600, width: 1080, height: 720 });
    expect(bleed('contain').style('s0-m0-back')).toMatchObject({ left: -1072.8, top: -115.2, width: 3225.6 });
  });

  it("keeps a caption clear of the platforms' bars, on a scrim that reaches it", () => {
    const { style } = bleed('cover');
    expect(style('s0-cap').top).toBe(1560 - 55.2);
    expect(style('s0-scrim')).toMatchObject({
      top: 1188.8,
      background: expect.stringContaining('0.58) 61.7%'),
    });
    expect(bleed('cover', true).style('s0-cap').top).toBe(220);
  });

  it("writes a chapter's note in dark ink on every palette", () => {
    const card = [scene('chapter', 0, { texts: texts({ small: '토요일' }) })];
    expect(built(card).style('s0-card')).toMatchObject({ left: 96, top: 480, width: 888, height: 844.8 });
    for (const palettes of [THEME.palettes, [DARK]])
      expect(built(card, { palettes }).style('s0-date').color).toBe('#1F2924');
  });

  it("turns from a closing verse to the church's name, and hangs the ribbon under the date's last line", () => {
    const close = scene('close', 6, {
      seconds: 10,
      texts: texts({ mid: '말씀', big: '교회', small: '하나\n둘' }),
    });
    const { moves, style } = built([close], decor({ ornaments: { ribbon: true } }));
    expect(moves('s0-p1')).toEqual(['opacity 1>0 10.8+0.6']);
    expect(moves('s0-church-l0-w0')[0]).toBe('opacity 0>1 11.05+0.7');
    expect(style('s0-orn-ribbon').top).toBeGreaterThan(Number(style('s0-date').top) + 2 * 55.2);
    expect(moves('s0-orn-ribbon')).toEqual(['opacity 0>0.92 6.5+0.5']);
  });
});

describe('decor', () => {
  it('lights candles behind texts only, and lays the dark grain and floating lights on dark paper only', () => {
    const look = decor({ light: 'candle', grain: 'paper-cream', vignette: 0.4 });
    const [dark, light] = [built(STORY, { ...look, palettes: [DARK] }), built(STORY, look)];
    expect(dark.moves('decor-candles')).toEqual(['opacity 1>0 3+0.8', 'opacity 0>1 9+0.8']);
    expect(dark.node('decor-grain')!.src).toBe('qx-media://decor/paper-dark-9x16.jpg');
    expect(light.node('decor-grain')!.src).toBe('qx-media://decor/paper-cream-9x16.jpg');
    expect([dark, light].map(({ node }) => Boolean(node('decor-bokeh-6')))).toEqual([true, false]);
    expect(dark.style('decor-vignette').opacity).toBe(0.25);
    expect(built(STORY, look).tweens).toEqual(light.tweens);
    expect(built(STORY, look, { seed: 2 }).tweens).not.toEqual(light.tweens);
  });

  it('ships every picture as its index says, the ornaments at the sizes that the stage draws with', async () => {
    const read = (file: string) => readFileSync(`assets/church/photo-decor/${file}`);
    const { items } = JSON.parse(read('index.json').toString());
    for (const file of DECOR_FILES) {
      expect(items).toContainEqual(
        expect.objectContaining({ file, sha256: createHash('sha256').update(read(file)).digest('hex') }),
      );
      const { width, height, hasAlpha } = await sharp(read(file)).metadata();
      const size = ORN_SIZE[file.split('.')[0]!] ?? (file.includes('16x9') ? [1920, 1080] : [1080, 1920]);
      expect([width, height, hasAlpha], file).toEqual([...size, file.endsWith('.webp')]);
    }
  });
});
