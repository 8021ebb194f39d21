import { expect, test } from 'vitest';
import type { TextLayer } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '../project/editor-store.ts';
import { spreadLayer } from './spread-layer.ts';

test('a price that was corrected and put into all clips again replaces the old one in them', () => {
  const clipId = sampleProject.clips[0]!.id;
  const price = { kind: 'text', from: 0, to: 1, x: 0.5, y: 0.3, size: 60, color: 'white' } as const;
  const layers: TextLayer[] = [
    { ...price, id: 'price', text: '4,500원' },
    { ...price, id: 'note', text: '오늘만' },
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
  editor.dispatch({ type: 'update-layer', clipId, layerId: 'price', patch: { text: '4,800원' } });
  editor.pick({ kind: 'layer', id: 'price' });
  spreadLayer('allClips');
  const other = editor.get().project.clips.find(({ id }) => id === 'other')!;
  expect(other.design.layers!.map((layer) => 'text' in layer && layer.text)).toEqual(['4,800원', '오늘만']);
  editor.close();
});
