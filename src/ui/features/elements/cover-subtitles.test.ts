import { afterEach, expect, test, vi } from 'vitest';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { BlurLayer } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { coverBurnedSubtitles, coversOfClip } from './cover-subtitles.ts';
import { ELEMENT_TEXTS } from './ko-elements.ts';
import { moveCovers } from './moved-covers.ts';

const clipId = 'clip';
afterEach(() => vi.unstubAllGlobals());

/** Three cuts of two seconds, the last one mirrored. Answers the layers that the cover has added. */
async function cover(findSubtitles: () => Promise<unknown>, taken = 0) {
  vi.stubGlobal('qxDesktop', { shorts: { text: { findSubtitles } } });
  const segments = [0, 3, 6].map((at) => ({ id: `cut${at}`, sourceStart: at, sourceEnd: at + 2 }));
  const others = Array.from(
    { length: taken },
    (_, at): EditCommand => ({
      type: 'add-layer',
      clipId,
      layer: { id: `t${at}`, kind: 'text', text: '가', from: 0, to: 1, x: 0, y: 0 },
    }),
  );
  editor.open(
    edited(
      { ...sampleProject, clips: [] },
      { type: 'add-clip', clipId, title: '', segments },
      { type: 'set-design', clipId, design: { aspect: '16:9', layout: 'original-fit' } },
      { type: 'set-mirror', clipId, segmentId: 'cut6', mirror: true },
      ...others,
    ),
  );
  await coverBurnedSubtitles();
  return editor.get().clip!.design.layers!.slice(taken);
}
const found = async () => ({ ok: true, band: { x: 0.1, y: 0.8, w: 0.5, h: 0.1 } });

test('the cover lies on the band in every cut, and is one undo step', async () => {
  expect(await cover(found)).toMatchObject([
    { from: 0, to: 4, x: 0.1, y: 0.8, w: 0.5, h: 0.1, strength: 3 },
    { from: 4, to: 6, x: 0.4 },
  ]);
  editor.undo();
  expect(editor.get().clip!.design.layers ?? []).toEqual([]);
});

test('without room for all pieces only the first goes in; without a band the usual place is covered', async () => {
  expect(await cover(found, 19)).toMatchObject([{ to: 4 }]);
  expect(editor.get().notice?.text).toBe(ELEMENT_TEXTS.coverPartly);
  expect(await cover(() => Promise.reject(new Error('off')))).toMatchObject([{ from: 0, to: 6, y: 0.74 }]);
  expect(editor.get().notice?.text).toBe(ELEMENT_TEXTS.noBand);
});

// A wide video stands from 0.342 to 0.658 of an upright frame.
test.each([
  ['under the video', 'blur-background', 0.8, { x: 0, y: 0.8, w: 1, h: 0.1, from: 0, to: 2 }],
  ['half behind it', 'blur-background', 0.6, { y: expect.closeTo(0.658, 2), h: expect.closeTo(0.042, 2) }],
  ['behind it', 'blur-background', 0.45, undefined],
  ['without a blurred background', 'square-title', 0.8, undefined],
] as const)('the band in the background: %s', (_, layout, y, blur) => {
  const project = edited(
    { ...sampleProject, clips: [] },
    { type: 'add-clip', clipId, title: '', segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 2 }] },
    { type: 'set-design', clipId, design: { aspect: '9:16', layout } },
  );
  const [, behind] = coversOfClip(project, project.clips[0]!, { x: 0.1, y, w: 0.8, h: 0.1 });
  expect(behind).toEqual(blur && expect.objectContaining(blur));
});

test.each([
  ['above and below', { x: 0, y: 0.12, w: 1, h: 0.76 }],
  ['at the sides', { x: 0.125, y: 0, w: 0.75, h: 1 }],
])('covers follow their band when black bars %s go; one that was moved by hand stays', (_, sourceCrop) => {
  const band = { x: 0.2, y: 0.72, w: 0.6, h: 0.1 };
  const clipNow = ({ clips }: typeof sampleProject) => clips[0]!;
  const plain = edited(
    { ...sampleProject, clips: [] },
    { type: 'add-clip', clipId, title: '', segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 2 }] },
    { type: 'set-design', clipId, design: { aspect: '9:16', layout: 'blur-background' } },
  );
  const layers = coversOfClip(plain, clipNow(plain), band);
  const covered = edited(plain, ...layers.map((layer) => ({ type: 'add-layer', clipId, layer }) as const));
  const crop = { type: 'set-design', clipId, design: { sourceCrop } } as const;
  const cropped = edited(covered, crop);
  const fitting = coversOfClip(cropped, clipNow(cropped), band);
  const moved = edited(cropped, ...moveCovers(covered, cropped, clipId));
  const near = (value: number) => expect.closeTo(value, 2);
  expect(layers).toHaveLength(2);
  expect(clipNow(moved).design.layers).toEqual(
    fitting.map(({ id, x, y, w, h, ...rest }) =>
      expect.objectContaining({ ...rest, x: near(x), y: near(y), w: near(w), h: near(h) }),
    ),
  );

  const patch = { y: 0.1 };
  const byHand = edited(covered, { type: 'update-layer', clipId, layerId: layers[0]!.id, patch });
  expect(moveCovers(byHand, edited(byHand, crop), clipId)).toEqual([]);
});

test('a cover whose ends were out of sight has them again when the black bars come back', () => {
  const design = { aspect: '9:16', layout: 'square-title' } as const;
  const whole = edited(
    { ...sampleProject, clips: [] },
    { type: 'add-clip', clipId, title: '', segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 2 }] },
    { type: 'set-design', clipId, design },
  );
  const band = { x: 0.24, y: 0.72, w: 0.52, h: 0.1 };
  const [layer] = coversOfClip(whole, whole.clips[0]!, band);
  const sourceCrop = { x: 0, y: 0.12, w: 1, h: 0.76 };
  let project = edited(whole, { type: 'add-layer', clipId, layer: layer! });
  for (const crop of [sourceCrop, null]) {
    const next = edited(project, { type: 'set-design', clipId, design: { sourceCrop: crop } });
    project = edited(next, ...moveCovers(project, next, clipId));
  }
  const { x, w } = project.clips[0]!.design.layers![0] as BlurLayer;
  expect(x).toBeLessThanOrEqual(layer!.x);
  expect(x + w).toBeGreaterThanOrEqual(layer!.x + layer!.w);
});
