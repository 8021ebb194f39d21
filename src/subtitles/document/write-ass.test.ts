import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { CaptionRenderOptions } from '#shared/render/caption-types.ts';
import { MEASURED } from '../testing/built-document.ts';
import type { LayerLines } from './context.ts';
import { createAssWriter } from './write-ass.ts';

const layer = { from: 3, to: 8 };
const event = (text: string) => `Dialogue: 3,0:00:03.00,0:00:08.00,LayerText,,0,0,0,,${text}`;

/** One text layer that fades in, and one effect that is blended with the video. */
const layers: LayerLines = {
  buildLayerFilters: ({ escapeAssText, resolveFontFamily }) => ({
    assStyles: [`Style: LayerText,${resolveFontFamily()}`],
    assEvents: [event(`{\\fad(400,0)}${escapeAssText('{글}')}`)],
    assEventOwners: [{ layer, settle: null }],
    blendTracks: [
      {
        mode: 'screen',
        name: 'layer-blend-screen.ass',
        events: [event('빛')],
        owners: [{ layer, settle: null }],
      },
    ],
  }),
  blendAssFiles: (tracks, { freeze }) =>
    tracks.map(({ name, mode, events, owners }) => ({
      name,
      mode,
      text: (freeze?.(events, owners) ?? events).join('\n'),
    })),
};

async function write(options: CaptionRenderOptions, services = { ...MEASURED, layers }) {
  const folder = await mkdtemp(join(tmpdir(), 'write-ass-'));
  try {
    const path = await createAssWriter(services)(folder, {}, 10, 'blur-background', options);
    const names = await readdir(folder);
    const texts = await Promise.all(names.map((name) => readFile(join(folder, name), 'utf8')));
    expect(path).toBe(names.includes('captions.ass') ? join(folder, 'captions.ass') : null);
    return Object.fromEntries(names.map((name, index) => [name, texts[index]]));
  } finally {
    await rm(folder, { recursive: true });
  }
}

const clip = { layers: [{ kind: 'text' }] } as unknown as CaptionRenderOptions;

test('layers stand last in the document, blended ones in files of their own', async () => {
  const files = await write({ ...clip, captionFontPreset: 'jua' });
  expect(Object.keys(files).sort()).toEqual(['captions.ass', 'layer-blend-screen.ass']);
  expect(files['captions.ass']).toMatch(
    /\nStyle: LayerText,Jua\n\n\[Events\]\nFormat: .*\n.*fad\(400,0\)}글\n$/,
  );
  expect(await write(clip, MEASURED as never)).toEqual({});
});

test('a still shows its layers fully there, and none that are off', async () => {
  const frozen = await write({ ...clip, freezeLayersAt: 3.1 });
  expect(frozen['captions.ass']).toContain('Dialogue: 3,0:00:00.00,0:00:10.00,LayerText,,0,0,0,,{}글\n');
  const off = await write({ ...clip, freezeLayersAt: 9 });
  expect(off).toEqual({ 'layer-blend-screen.ass': '' });
});
