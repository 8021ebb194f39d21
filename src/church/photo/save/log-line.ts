/**
 * Writes the log line for a failed save. It never contains a program's output, which may include names of the user's
 * files.
 */
import { TimeLimitError } from '#kit/time-limit.ts';
import { isDiskFull } from '../tools.ts';

const STEP_WORDS = { frames: '틀 뽑기', scene: '장면 굽기', join: '소리 잇기', store: '보관함 옮기기' };
export type SaveStep = keyof typeof STEP_WORDS;

const BY_MESSAGE = new Map([
  ['frames:empty', '영상에서 틀을 하나도 뽑지 못했어요'],
  ['mix:duration', '구운 영상 길이를 읽지 못했어요'],
  ['stage', '무대를 굽지 못했어요'],
]);

function reasonOf(error: unknown): string {
  const { code, message } = error as NodeJS.ErrnoException;
  if (error instanceof TimeLimitError) return '영상 도구가 제때 끝나지 않아 멈췄어요';
  if (code === 'ENOENT') return '파일을 찾지 못했어요';
  if (isDiskFull(error)) return '디스크 자리가 모자라요';
  return BY_MESSAGE.get(message) ?? '영상 도구가 넘어졌어요';
}

export const koreanLine = (step: SaveStep, error: unknown) =>
  `[사진 영상] ${STEP_WORDS[step]} — ${reasonOf(error)}`;
