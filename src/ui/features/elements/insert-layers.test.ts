import { expect, test } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { addTextLayer, insertBrandName, textInFrame } from './insert-layers.ts';

test('a long text is written in rows that fit the frame, and a name in one', () => {
  editor.open(sampleProject);
  addTextLayer('여호와는 나의 목자시니 내게 부족함이 없으리로다 그가 나를 푸른 풀밭에 누이시며');
  insertBrandName('바다가 보이는 언덕 위의 작은 교회');
  const { layers } = editor.get().clip!.design;
  expect(layers!.map((layer) => 'text' in layer && layer.text)).toEqual([
    '여호와는 나의 목자시니\n내게 부족함이\n없으리로다 그가 나를\n푸른 풀밭에 누이시며',
    '바다가 보이는 언덕 위의 작은 교회',
  ]);
  const text = layers!.find((layer) => layer.kind === 'text')!;
  expect(textInFrame(text, '오늘의 추천 메뉴는 김치찌개\n네이버에서 검색하고 쿠폰을 받으세요')).toBe(
    '오늘의 추천 메뉴는 김치찌개\n네이버에서 검색하고\n쿠폰을 받으세요',
  );
  // In the widest font this row would lose half a letter on both sides.
  expect(textInFrame(text, '딸기라떼와 케이크를 담은 새봄 세트')).toContain('\n');
  editor.close();
});
