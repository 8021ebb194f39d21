import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { PayloadTitle, RenderPayload } from '#shared/render/render-payload.ts';
import { createAssBuilder, createAssWriter } from '#subtitles/document/write-ass.ts';
import { MEASURED } from '#subtitles/testing/built-document.ts';
import { drawnTitle } from '../title-payload.ts';
import { writeTitleCard } from './title-card.ts';

const dir = mkdtempSync(join(tmpdir(), 'title-card-'));
afterAll(() => rmSync(dir, { recursive: true }));

const TITLE: PayloadTitle = { mode: 'intro', line1: '얼음', line2: '이번 주만 이만 원' };

/** Returns the font size, letter colour, border style and outline of both lines, and the whole document. */
async function cardOf(more: Partial<PayloadTitle>, payload: RenderPayload = {}) {
  const title = drawnTitle({ ...TITLE, ...more })!;
  const card = { title, payload, playRes: { x: 1080, y: 1920 }, seconds: 1.2 };
  const path = await writeTitleCard(createAssWriter(createAssBuilder(MEASURED)), dir, card);
  const text = readFileSync(path, 'utf8');
  const styles = ['TitleMain', 'TitleAccent'].map((name) => {
    const fields = text
      .split('\n')
      .find((line) => line.startsWith(`Style: ${name},`))!
      .split(',');
    return [Number(fields[2]), fields[3], fields[15], fields[16]];
  });
  return { styles, text };
}

test('the title stands large in the middle of its card, in the look that it has in the film', async () => {
  const plain = await cardOf({ offsetY: 40, positionPreset: 'title-bottom-caption-top' });
  expect(plain.styles).toEqual([
    [206, '&H00FFFFFF', '1', '5'],
    [149, '&H0000F5FF', '1', '5'],
  ]);
  const tops = Array.from(plain.text.matchAll(/pos\(540,(\d+)\)/g), ([, top]) => Number(top));
  // Platforms write over less at the top of the frame than at its bottom.
  expect((tops[0]! + tops.at(-1)! + 149) / 2).toBeCloseTo(864, -1);
  expect(plain.text).toContain('0:00:01.20');

  const boxed = await cardOf(
    { line1Color: 'ink', line2Color: 'ink', boxColor: 'white', line2BoxColor: 'yellow' },
    { titleBackground: 'box' },
  );
  expect(boxed.styles.map((fields) => fields.slice(2))).toEqual([
    ['3', '18'],
    ['3', '18'],
  ]);
  const onGreen = await cardOf({}, { canvasBackground: '#81c784' });
  expect(onGreen.styles).toEqual(plain.styles);
  // On the light ground light letters turn dark, and none has an outline, which would fill its gaps.
  const onLight = await cardOf({ line1Color: 'ink' });
  expect(onLight.styles.map((each) => each.slice(1))).toEqual(Array(2).fill(['&H00281C14', '1', '0']));
});
