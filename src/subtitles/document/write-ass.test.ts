import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { CaptionRenderOptions } from '#shared/render/caption-types.ts';
import { buildDocument, MEASURED } from '../testing/built-document.ts';
import { createAssBuilder, createAssWriter } from './write-ass.ts';

async function write(options: CaptionRenderOptions) {
  const folder = await mkdtemp(join(tmpdir(), 'write-ass-'));
  try {
    const path = await createAssWriter(createAssBuilder(MEASURED))(
      folder,
      {},
      10,
      'blur-background',
      options,
    );
    const names = await readdir(folder);
    const texts = await Promise.all(names.map((name) => readFile(join(folder, name), 'utf8')));
    expect(path).toBe(names.includes('captions.ass') ? join(folder, 'captions.ass') : null);
    return Object.fromEntries(names.map((name, index) => [name, texts[index]]));
  } finally {
    await rm(folder, { recursive: true });
  }
}

const place = { from: 3, to: 8, x: 0.1, y: 0.2 };
const clip: CaptionRenderOptions = {
  layers: [
    { ...place, id: 'a', kind: 'text', text: '글', color: 'white', anim: 'slide-up' },
    { ...place, id: 'b', kind: 'effect', effect: 'vignette', blend: 'screen' },
  ],
};

test('layers stand last in the document, blended ones in files of their own', async () => {
  const files = await write({ ...clip, captionFontPreset: 'jua' });
  expect(Object.keys(files).sort()).toEqual(['captions.ass', 'layer-blend-screen.ass']);
  expect(files['captions.ass']).toMatch(
    /\nStyle: LayerText,Jua,.*\n\n\[Events\]\nFormat: .*\n.*fad\(260,200\)}글\n$/,
  );
  expect(files['captions.ass']).not.toMatch(/EffectLines|LayoutRes/);
  expect(files['layer-blend-screen.ass']).toMatch(
    /\nLayoutResY: 1920\n; qx-blend: screen\n.*Dialogue: 0,0:00:03.00/s,
  );
});

test('a still shows its layers fully there, and none that are off', async () => {
  const frozen = await write({ ...clip, freezeLayersAt: 3.1 });
  expect(frozen['captions.ass']).toContain(
    'Dialogue: 3,0:00:00.00,0:00:10.00,LayerText,,0,0,0,,{\\pos(108,384)\\an7\\fs48\\c&HFFFFFF&}글\n',
  );
  expect(frozen['layer-blend-screen.ass']).toContain('Dialogue: 0,0:00:00.00,0:00:10.00');
  expect(Object.values(await write({ ...clip, freezeLayersAt: 9 })).join()).not.toContain('Dialogue');
});

test('an early still shows a motion with its final number, blurred alike at any size, and no unknown one', () => {
  const motion = { ...place, id: 'm', kind: 'motion', theme: 'ink' } as const;
  const stillOf = (template: string) =>
    buildDocument({}, { layers: [{ ...motion, lines: ['987명'], template }], freezeLayersAt: 3.05 });
  const { text, events } = stillOf('counter');
  expect(text).toContain('LayoutResX: 1080\nLayoutResY: 1920');
  const counts = events.filter((event) => event.includes('명'));
  expect(counts.map((event) => event.replace(/^[^{]*|\{.*?\}/g, ''))).toEqual(['987명']);
  expect(stillOf('no-such-motion').events).toEqual([]);
});

test('an effect plays behind the captions that hold an emphasised word, in the style that layers use', () => {
  const captions = [
    { startSeconds: 0, endSeconds: 2, text: '그냥 하는 말' },
    { startSeconds: 3, endSeconds: 5, text: '정말 중요해요' },
  ];
  const options: CaptionRenderOptions = {
    emphasisKeywords: [{ text: '중요해요', color: 'yellow' }],
    emphasisEffect: { effect: 'burst', color: 'cyan' },
    layers: [{ ...place, id: 'c', kind: 'effect', effect: 'flash' }],
  };
  const { text, events } = buildDocument({ captions }, options);
  expect(events.filter((event) => event.includes('&HF9E867&'))).toEqual([events[0]]);
  expect(text?.match(/Style: EffectLines|LayoutResX: 1080/g)).toHaveLength(2);
  const hidden = buildDocument({ captions }, { ...options, layers: null, captionStyle: 'none' });
  expect(hidden.text).not.toContain('EffectLines');
});
