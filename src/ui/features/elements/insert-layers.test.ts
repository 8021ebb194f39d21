import { expect, test } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { addTextLayer, insertBrandName } from './insert-layers.ts';

test('a long text is added in rows that fit the frame, and a name in one', () => {
  editor.open(sampleProject);
  addTextLayer('여호와는 나의 목자시니 내게 부족함이 없으리로다 그가 나를 푸른 풀밭에 누이시며');
  insertBrandName('바다가 보이는 언덕 위의 작은 교회');
  const { layers } = editor.get().clip!.design;
  expect(layers!.map((layer) => 'text' in layer && layer.text)).toEqual([
    '여호와는 나의 목자시니\n내게 부족함이\n없으리로다 그가 나를\n푸른 풀밭에 누이시며',
    '바다가 보이는 언덕 위의 작은 교회',
  ]);
  editor.close();
});
