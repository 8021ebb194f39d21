import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { textWidthMeasurer } from '#captions/caption-font-metrics.ts';
import { copyFonts } from '../../../scripts/fonts.mjs';
import { F } from '../sets/looks.ts';
import { textWidth } from './font-widths.ts';

const TEXTS = ['Illustrator Jill', '“MAX” 24,900원', '상세 페이지 방문', '50% café'];

test('texts are as wide as the font files say', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'motion-fonts-'));
  try {
    await copyFonts(join(folder, 'fonts'));
    for (const tag of Object.values(F)) {
      const measure = textWidthMeasurer(join(folder, 'fonts'), tag.slice(3))!;
      for (const text of TEXTS)
        expect(textWidth(tag, text, 100) / measure(text, 100), tag + text).toBeCloseTo(1, 1);
    }
  } finally {
    rmSync(folder, { recursive: true });
  }
});
