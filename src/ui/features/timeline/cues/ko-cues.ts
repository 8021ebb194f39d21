/*
 * Holds the texts of the panel for caption pieces, and one explanation for each reason that a join
 * is refused.
 */
import type { CueBlock } from './cue-edits.ts';

export const CUE_TEXTS = {
  hint: '낱말 사이를 누르면 거기서 나뉘어요',
  reading: '자막을 읽고 있어요',
  none: '화면에 나오지 않는 자막이에요',
  // Names the words on both sides, since the button itself has no visible text.
  split: (before: string, after: string) => `‘${before}’, ‘${after}’ 사이에서 나누기`,
  join: '위와 합치기',
  reset: '처음대로',
  short: '나누면 한쪽이 너무 짧아요',
  untimed: '직접 적거나 고친 자막은 나눌 수 없어요',
  pick: '먼저 자막을 고르거나 재생 막대를 자막 위로 옮겨 주세요',
} as const;

/**
 * The type requires a text for each reason, so adding one to `CueBlock` without a text here
 * doesn't compile.
 */
export const CUE_BLOCKS: Record<CueBlock, string> = {
  failed: '자막을 읽지 못했어요. 닫았다가 다시 열어 주세요',
  cut: '다른 컷의 자막과는 합칠 수 없어요',
  'other-line': '다른 줄의 자막과는 합칠 수 없어요',
  'not-next': '바로 옆 자막하고만 합칠 수 있어요',
  locked: '고친 자막이라 합칠 수 없어요',
  long: '합치면 한 화면에 다 들어가지 않아요',
};
