import { expect, test } from 'vitest';
import type { Layer } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '../project/editor-store.ts';
import { spreadLayer } from './spread-layer.ts';

test('a corrected price that is put into all clips again replaces the old one there, but no mosaic is lost', () => {
  const clipId = sampleProject.clips[0]!.id;
  const price = { kind: 'text', from: 0, to: 1, x: 0.5, y: 0.3, size: 60, color: 'white' } as const;
  const layers: Layer[] = [
    { ...price, id: 'price', text: '4,500원' },
    { ...price, id: 'note', text: '오늘만' },
    { id: 'mosaic', kind: 'blur', from: 0, to: 1, x: 0.1, y: 0.4, w: 0.2, h: 0.1 },
  ];
  editor.open(
    edited(
      sampleProject,
      { type: 'duplicate-clip', clipId, newClipId: 'other', title: '아메리카노' },
      ...layers.map((layer) => ({ type: 'add-layer', clipId, layer }) as const),
    ),
    clipId,
  );
  for (const { id } of layers) {
    editor.pick({ kind: 'layer', id });
    spreadLayer('allClips');
  }
  for (const [layerId, patch] of [
    ['price', { text: '4,800원' }],
    ['mosaic', { x: 0.3 }],
  ] as const) {
    editor.dispatch({ type: 'update-layer', clipId, layerId, patch });
    editor.pick({ kind: 'layer', id: layerId });
    spreadLayer('allClips');
  }
  const other = editor.get().project.clips.find(({ id }) => id === 'other')!;
  // In a clip with another look, the old mosaic may hide something else.
  expect(other.design.layers!.map((layer) => ('text' in layer ? layer.text : layer.x))).toEqual([
    ...['4,800원', '오늘만', 0.1, 0.3],
  ]);
  editor.close();
});
