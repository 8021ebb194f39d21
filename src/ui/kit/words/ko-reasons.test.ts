import { expect, test } from 'vitest';
import { rejectionText } from './ko-reasons.ts';

test.each([
  ['Decoder (codec none) not found for input stream #0:1', /^영상 파일을 읽을 수 없어요/],
  ['/영상/강의.mp4: Function not implemented', /^다시 해 주세요$/],
  ['av_interleaved_write_frame(): No space left on device', /^디스크가 꽉 찼어요/],
  ['선택한 BGM 파일을 찾지 못했습니다. BGM을 다시 선택해 주세요.', /^선택한 BGM/],
])('“%s” is told in Korean', (message, told) => {
  expect(rejectionText(new Error(message), '다시 해 주세요')).toMatch(told);
});
