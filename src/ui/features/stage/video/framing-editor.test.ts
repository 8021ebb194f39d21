import { afterEach, expect, test } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { onlyThisCut } from '#ui/editor/project/cut-scope.ts';
import { framingEditorProps, framingVariantOf, zoomCommand } from './framing-editor.ts';

afterEach(() => onlyThisCut.set({ framing: false }));

test('the choice for one cut holds at the next, and changes that cut alone, from where it stands', () => {
  const shown = { mirrored: false, faceFraming: null, otherCamera: false };
  const project = edited(sampleProject, { type: 'set-design', clipId: 'clip', design: { videoAlignX: 70 } });
  const clip = project.clips[0]!;
  const variants = (more = {}) =>
    clip.segments.map((cut) => framingVariantOf(clip, cut, { ...shown, ...more }));
  expect(variants()).toEqual(['clip', 'clip']);
  onlyThisCut.set({ framing: true });
  expect(variants()).toEqual(['cut', 'cut']);
  // Another camera's picture follows the clip's framing.
  expect(variants({ otherCamera: true })).toEqual(['clip', 'clip']);
  expect(framingVariantOf({ ...clip, segments: [clip.segments[0]!] }, clip.segments[0]!, shown)).toBe('clip');

  const framing = framingEditorProps(clip, clip.segments[1]!, 'cut', shown)!;
  expect(framing.frame).toEqual({ zoom: 1, alignX: 70, alignY: 50 });
  expect(framing.commandFor({ ...framing.frame, alignX: 80 })).toMatchObject({
    type: 'set-segment-frame',
    segmentId: 'b',
    frame: { alignX: 80 },
  });
});

test('zooming out to the whole source and in again shows the same part', () => {
  const shown = { mirrored: false, faceFraming: null, otherCamera: false };
  const frameOf = (design: object) => {
    const project = edited(sampleProject, { type: 'set-design', clipId: 'clip', design });
    const clip = project.clips[0]!;
    return framingEditorProps(clip, clip.segments[0]!, 'clip', shown)!;
  };
  const start = { videoZoom: 2, videoAlignX: 20, videoAlignY: 10 };
  let now: object = start;
  const windows = { 2: 0.5, 1.2: 1 / 1.2, 1: 1 };
  for (const [before, zoom] of [
    [2, 1.2],
    [1.2, 1],
    [1, 2],
  ] as const) {
    const size = windows[before];
    const command = zoomCommand(frameOf(now), { x: 0.1, y: 0.05, w: size, h: size }, zoom);
    now = command.type === 'set-design' ? command.design : {};
  }
  expect(now).toEqual(start);
});
