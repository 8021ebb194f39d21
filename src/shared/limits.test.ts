import { expect, test } from 'vitest';
import { assertVideoExtension, extensionOf } from './limits.ts';

test('a source is judged by its own extension, not by a dot elsewhere in its path', () => {
  for (const path of ['/영상/설교.mkv', 'C:\\v1.2\\A.MOV', '/clips.png/take', '.mp4', 'take.']) {
    expect(() => assertVideoExtension(path)).not.toThrow();
  }
  expect(() => assertVideoExtension('/a.mp4/cover.png')).toThrow('지원하는 영상 파일을 선택해 주세요.');
  expect(extensionOf('/노래/둘.셋.MP3')).toBe('mp3');
});
