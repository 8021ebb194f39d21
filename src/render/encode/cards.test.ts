import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { assColorHex, getAssColor } from '#ass/ass-colour.ts';
import type { EndingPayload } from '#shared/render/render-types.ts';
import { buildCardGraph, type CardOptions, endingCardOptions, writeCardAssFile } from './cards.ts';

const dir = mkdtempSync(join(tmpdir(), 'cards-'));
afterAll(() => rmSync(dir, { recursive: true }));
const mark = join(dir, 'mark.png');
writeFileSync(mark, '');

async function documentOf(card: CardOptions) {
  const text = readFileSync(await writeCardAssFile(dir, 'card.ass', card), 'utf8');
  const lines = text.split('\n');
  const styles = lines.filter((line) => line.startsWith('Style:')).map((line) => line.split(','));
  const events = lines.filter((line) => line.startsWith('Dialogue:'));
  return { text, events, styles };
}

test('the lines keep their places on every frame', async () => {
  const { styles, events } = await documentOf({
    durationSeconds: 1.2,
    line1: '첫 {줄}',
    line3: '망원역 2번 출구 · 02-332-7788',
    playRes: { x: 1080, y: 1920 },
  });
  expect(styles.map((style) => [style[2], style[21]])).toEqual([
    ['92', '700'],
    ['98', '820'],
    ['42', '980'],
  ]);
  expect(events).toEqual([
    'Dialogue: 0,0:00:00.00,0:00:01.20,CardMain,,0,0,0,,첫 \\{줄\\}',
    'Dialogue: 0,0:00:00.00,0:00:01.20,CardSub,,0,0,0,,망원역 2번 출구 · 02-332-7788',
  ]);
  const wide = await documentOf({ playRes: { x: 1920, y: 1080 } });
  expect(wide.styles.map((style) => style[21])).toEqual(['394', '461', '551']);
  expect(wide.text.endsWith('Effect, Text\n')).toBe(true);
});

test('a round mark stands left of the brand name, which makes room for it', async () => {
  const ending: EndingPayload = {
    mode: 'brand-info',
    brandName: '채널',
    message: '',
    contact: '',
    accentColor: 'yellow',
    markPath: mark,
    markPlacement: 'left',
  };
  const card = endingCardOptions(ending, {}, { renderSize: { width: 720, height: 1280 } });
  expect((await documentOf(card)).styles[0]![19]).toBe('262');
  const { inputs, filterComplex, duration } = await buildCardGraph(dir, 'ending', card);
  expect(duration).toBe(1.8);
  expect(inputs.slice(-2)).toEqual(['-i', mark]);
  expect(filterComplex).toContain('crop=73:73');
  expect(filterComplex).toContain('(X-36.5)*(X-36.5)+(Y-36.5)*(Y-36.5),1332.25)');
  expect(filterComplex).toMatch(/overlay=x=167:y=461\[v\]$/);
});

test('a card lasts at least half a second and fades to its own ground', async () => {
  const fade = async (background?: string) =>
    (await buildCardGraph(dir, 'card', { durationSeconds: 0.2, fadeOut: true, background })).filterComplex;
  expect(await fade()).toContain(',fade=t=out:st=0.22:d=0.28,format');
  expect(await fade('0xf7f7f5')).toContain(':d=0.28:color=0xf7f7f5,format');
});

test('the closing card stands on the canvas of its film, with dark letters on a light one', async () => {
  const ending: EndingPayload = {
    mode: 'brand-info',
    brandName: '채널',
    message: '또 만나요',
    contact: '',
    accentColor: 'yellow',
  };
  const yellow = { layout: 'square-title', canvasBackground: '#ffd84d' } as const;
  const card = endingCardOptions(ending, yellow);
  expect(card.background).toBe('0xffd84d');
  const { styles } = await documentOf(card);
  for (const style of styles) expect(assColorHex(style[3])).toBe(assColorHex(getAssColor('ink')));
  const red = endingCardOptions({ ...ending, accentColor: '#b3261e' }, yellow);
  expect(assColorHex((await documentOf(red)).styles[0]![3])).toBe('#B3261E');
  expect(endingCardOptions(ending, { ...yellow, canvasBackground: '#20402f' }).background).toBe('0x20402f');
  // This layout has a blurred picture in place of the canvas.
  expect(endingCardOptions(ending, { ...yellow, layout: 'blur-background' }).background).toBeUndefined();
});
