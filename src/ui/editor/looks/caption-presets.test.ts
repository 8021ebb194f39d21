import { expect, test } from 'vitest';
import type { Design } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import {
  backgroundPatch,
  CAPTION_PRESETS,
  captionPresetOf,
  captionPresetPatch,
  captionSampleLook,
  motionPatch,
} from './caption-presets.ts';

const clipId = 'clip';
const designAfter = (...patches: object[]) =>
  edited(sampleProject, ...patches.map((design) => ({ type: 'set-design', clipId, design }) as const))
    .clips[0]!.design;

test('a preset replaces the whole look of the captions, and is known by it again', () => {
  const own = {
    captionFontFamily: '내 글꼴',
    captionOutlines: [{ color: 'ink', width: 9 }],
    captionShadow: { color: 'ink', depth: 4, blur: 2, angle: 90 },
    captionItalic: true,
    captionScale: 1.3,
  };
  for (const preset of CAPTION_PRESETS) {
    const design = designAfter(own, captionPresetPatch(preset));
    expect(design).not.toHaveProperty('captionFontFamily');
    expect(design.captionScale).toBe(1.3);
    expect(captionPresetOf(design), preset.id).toBe(preset.id);
  }
  const still = captionPresetPatch({ id: 'preset-plain', style: 'outline', color: 'green' });
  expect(still.captionAnimationColor).toBeUndefined();
});

test('captions have a box around them or boxes behind their words, never both', () => {
  const boxed = designAfter(backgroundPatch({}, 'card'));
  expect(boxed).toMatchObject({ captionStyle: 'square-card', captionBackground: 'card' });
  const marked = designAfter(backgroundPatch({}, 'card'), motionPatch(boxed, 'highlight-stream'));
  expect(marked).toMatchObject({ captionStyle: 'outline', captionAnimation: 'highlight-stream' });
  expect(marked).not.toHaveProperty('captionBackground');
  expect(backgroundPatch(marked, 'box')).toMatchObject({ captionAnimation: null });
  expect(backgroundPatch({ captionAnimation: 'karaoke' }, 'box')).not.toHaveProperty('captionAnimation');
});

test('a sample has the outline and shadow of the look at half their size', () => {
  const look: Design = {
    captionOutlines: [
      { color: 'ink', width: 1 },
      { color: 'white', width: 8 },
    ],
    captionShadow: { color: 'ink', depth: 8, blur: 5, angle: 90 },
  };
  expect(captionSampleLook(look)).toEqual({
    stroke: { width: 1, color: 'ink' },
    shadow: { x: 0, y: 4, blur: 3, color: 'ink' },
  });
  expect(captionSampleLook({})).toEqual({});
});
