import { expect, test } from 'vitest';
import { edited, sampleProject } from '../../testing/sample-project.ts';
import { cleanDesign } from '../checks/design-normalize.ts';
import type { EditCommand } from '../edit-commands.ts';
import { type Clip, type HexColor, type Layer, MAX_LAYERS } from '../project-types.ts';
import { reapplyBuiltInTemplate } from './brand-colour.ts';
import { applyTemplate, BUILT_IN_TEMPLATES, type Template, templateFromDesign } from './templates.ts';

const clipId = 'clip';
const clip = sampleProject.clips[0] as Clip;
const title = (text: string) => ({ type: 'set-title', clipId, title: { line1: text } }) as const;
const pin: Layer = { id: 'pin', kind: 'text', text: '구독', from: 0, to: 1, x: 0, y: 0, pinned: true };

test('every built-in template holds only what a design may hold, and is the same when put on twice', () => {
  for (const template of BUILT_IN_TEMPLATES) {
    expect(cleanDesign(template.design), template.id).toEqual(template.design);
    const command = { type: 'apply-template', clipId, template } as const;
    const once = edited(sampleProject, command);
    expect(once).not.toBe(sampleProject);
    expect(edited(once, command)).toBe(once);
  }
});

test('a template brings its look and leaves what the clip says and how its video lies', () => {
  const [template] = BUILT_IN_TEMPLATES as [Template];
  const dressed = edited(
    sampleProject,
    title('우리 바다'),
    { type: 'add-layer', clipId, layer: { ...pin, id: 'mine', pinned: undefined } as Layer },
    {
      type: 'set-design',
      clipId,
      design: {
        captionColor: 'green',
        rotate: 90,
        videoZoom: 1.5,
        pauseAuto: { overSeconds: 1, keepSeconds: 0.5, ran: true, cut: 3 },
      },
    },
  ).clips[0] as Clip;
  const withRule = {
    ...template,
    design: { ...template.design, pauseAuto: { overSeconds: 1, keepSeconds: 0.5 } },
  };
  const { design } = applyTemplate(dressed, withRule);
  expect(design).toMatchObject({
    rotate: 90,
    videoZoom: 1.5,
    layers: [{ id: 'mine' }],
    pauseAuto: { ran: true, cut: 3 },
  });
  expect(design.title).toMatchObject({ line1: '우리 바다', line2Color: 'yellow' });
  expect(design).not.toHaveProperty('captionColor');
});

test('captions that the user has moved stay there in a look that usually has them where the last one did', () => {
  const placeIn = (id: string, ...more: EditCommand[]) => {
    const template = BUILT_IN_TEMPLATES.find((each) => each.id === `builtin-${id}`)!;
    const look = { type: 'apply-template', clipId, template } as const;
    return edited(sampleProject, ...more, look).clips[0]!.design.captionOffsetY;
  };
  const move: EditCommand = { type: 'set-design', clipId, design: { captionOffsetY: -90 } };
  const moveTitle: EditCommand = { type: 'set-title', clipId, title: { line1: '바다', offsetY: 20 } };
  expect(placeIn('clean', move)).toBe(-90);
  expect(placeIn('clean', move, moveTitle)).toBe(placeIn('clean'));
  for (const look of ['below', 'neon']) expect(placeIn(look, move), look).toBe(placeIn(look));
});

test('on two frames every look has its texts where they stand over a video that fills the frame', () => {
  const part = { zoom: 1 };
  const dualFrame = { split: 0.5, top: part, bottom: part };
  for (const template of BUILT_IN_TEMPLATES) {
    const frames = { type: 'set-design', clipId, design: { dualFrame } } as const;
    const { design } = edited(sampleProject, frames, { type: 'apply-template', clipId, template }).clips[0]!;
    expect(design, template.id).toMatchObject({ layout: 'top-gradient', dualFrame, title: { offsetY: 8 } });
    expect(design.title!.positionPreset, template.id).toMatch(/^title-top/);
    expect(design.captionOffsetY, template.id).toBe(design.captionLineMode === 'one' ? -30 : -48);
  }
});

test('over a video that fills the frame a title begins lower, below what platforms show, unless the user has moved it', () => {
  const offsetAfter = (...edits: EditCommand[]) =>
    edited(sampleProject, ...edits).clips[0]!.design.title!.offsetY;
  const fill: EditCommand = { type: 'set-design', clipId, design: { layout: 'top-gradient' } };
  const fit: EditCommand = { type: 'set-design', clipId, design: { layout: 'original-fit' } };
  const move: EditCommand = { type: 'set-title', clipId, title: { offsetY: 20 } };
  expect([offsetAfter(title('바다'), fill), offsetAfter(fill, title('바다'))]).toEqual([8, 8]);
  expect([offsetAfter(title('바다'), fill, fit), offsetAfter(title('바다'), move, fill)]).toEqual([
    undefined,
    20,
  ]);
});

test('pinned layers last as long as the clip and never push out others', () => {
  const template = { ...(BUILT_IN_TEMPLATES[0] as Template), pinnedLayers: [pin] };
  const pinned = edited(sampleProject, { type: 'apply-template', clipId, template });
  expect(pinned.clips[0]?.design.layers).toMatchObject([{ id: 'pin', from: 0, to: 10 }]);
  const shorter = edited(pinned, { type: 'remove-segment', clipId, segmentId: 'b' });
  expect(shorter.clips[0]?.design.layers).toMatchObject([{ id: 'pin', from: 0, to: 5 }]);
  const layers = Array.from({ length: MAX_LAYERS }, (_, place) => ({ ...pin, id: `${place}` }));
  expect(applyTemplate({ ...clip, design: { layers } }, template).design.layers).toEqual(layers);
});

test('a new brand colour recolours a clip that still looks like its template, and no other', () => {
  const variety = BUILT_IN_TEMPLATES.find(({ id }) => id === 'builtin-variety') as Template;
  const before = applyTemplate(clip, variety);
  const branded = (of: Clip, color: HexColor = '#00aa55'): Clip => ({
    ...of,
    design: { ...of.design, brand: { color } },
  });
  const recoloured = edited(
    { ...sampleProject, clips: [before] },
    { type: 'set-brand', clipId, brand: { color: '#00AA55' } },
  ).clips[0];
  expect(recoloured?.design.title?.boxColor).toBe('#00aa55');
  const unreadable = reapplyBuiltInTemplate(before, branded(before, '#101830'));
  expect(unreadable.design.title?.boxColor).toBe('yellow');
  const kept = reapplyBuiltInTemplate(before, branded(before), ['title']);
  expect(kept.design.title).toEqual(before.design.title);
  const changed = { ...before, design: { ...before.design, captionScale: 1.3 } };
  const after = branded(changed);
  expect(reapplyBuiltInTemplate(changed, after)).toBe(after);
});

test("a template of one's own fits the store and carries nothing of the clip", () => {
  const { design } = edited(
    sampleProject,
    { type: 'toggle-emphasis', clipId, keywordId: 'k', text: '바다', color: 'yellow' },
    { type: 'set-brand', clipId, brand: { name: '가'.repeat(50), markPath: '/mark.png' } },
    {
      type: 'set-outro',
      clipId,
      outro: { enabled: true, message: '나'.repeat(90), accentColor: '#123456', videoPath: '/end.mp4' },
    },
    { type: 'set-thumbnail', clipId, enabled: true, imagePath: '/still.png' },
    { type: 'set-design', clipId, design: { pauseAuto: { overSeconds: 1, keepSeconds: 0.5, ran: true } } },
  ).clips[0] as Clip;
  const name = { id: 'mine', name: '내 모양' };
  expect(templateFromDesign(design, name)).toEqual({
    ...name,
    builtIn: false,
    design: {
      layout: 'blur-background',
      captionStyle: 'outline',
      captionFontPreset: 'pretendard-bold',
      brand: { name: '가'.repeat(40) },
      outro: { enabled: true, message: '나'.repeat(80), accentColor: '#123456' },
      thumbnail: { enabled: true },
      pauseAuto: { overSeconds: 1, keepSeconds: 0.5 },
    },
  });
  expect(templateFromDesign(design, name, { keepAssets: true }).design).toMatchObject({
    brand: { markPath: '/mark.png' },
    outro: { videoPath: '/end.mp4' },
  });
});
