import { durationText } from '#shared/time-text.ts';

/** The parts of the line that sums up how a long video will be cut. */
export const CUT_SUMMARY = {
  tempo: { fast: '빠르게', normal: '보통 빠르기' },
  pause: (over: number, keep: number) => `${over}초 넘게 쉬면 ${keep}초로`,
  fillers: (cut: boolean) => (cut ? '군말 빼기' : '군말 그대로'),
  hook: '센 한마디로 시작',
  points: '글자 제안',
  lineChars: (chars: number) => `자막 한 줄 ${chars}자`,
} as const;

export const REVIEW_PAUSE = (seconds: number) => `${durationText(seconds)} 동안 말이 없어요`;
