// Messages for error codes: each says why something failed and what the user can do next.

import type { CutReason } from '#editing/cuts/cut-commands.ts';
import { errorFailCode, type FailCode, isUnstarted } from '#shared/fail-codes.ts';
import { FOLDER_GONE_TEXT } from '#shared/save-cause.ts';

const FAILURES: Record<FailCode, string> = {
  network: '인터넷 연결을 확인하고 다시 해 주세요',
  space: '디스크가 꽉 찼어요. 자리를 비우고 다시 해 주세요',
  memory: '메모리가 모자라요. 다른 앱을 닫고 다시 해 주세요',
  file: '영상 파일을 읽을 수 없어요. 다른 파일로 해 주세요',
  private: '비공개 영상이라 가져올 수 없어요',
  age: '나이 확인이 필요한 영상이라 가져올 수 없어요',
  members: '회원에게만 보이는 영상이라 가져올 수 없어요',
  live: '방송이 끝난 뒤에 가져올 수 있어요',
  region: '이 나라에서는 볼 수 없는 영상이에요',
  blocked: '지금은 이 영상을 가져올 수 없어요. 잠시 뒤에 다시 해 주세요',
  tool: '영상을 받는 도구가 없거나 오래됐어요. 인터넷에 연결하고 앱을 다시 켜 주세요',
  shared: '공유되지 않은 파일이에요. 공유를 「링크가 있는 모든 사용자」로 바꿔 주세요',
  failed: '잘 안됐어요. 다시 해 주세요',
};

/** The home screen names the program and what to type. */
export const NO_PROGRAM = '필요한 프로그램이 없거나 막혀 있어요. 홈 화면의 안내대로 해 주세요';

const CUTS: Record<CutReason, string> = {
  'no-clip': '먼저 클립을 열어 주세요',
  'sentence-end': '말이 끝나는 자리라 새 컷이 너무 짧아요',
  'source-end': '영상이 끝나는 자리라 새 컷이 너무 짧아요',
  'outside-cut': '재생 막대를 컷 위로 옮겨 주세요',
  'cut-edge': '컷이 이미 여기서 나뉘어 있어요',
  'split-short': '나누면 한쪽이 0.5초보다 짧아져요',
  'at-start': '여기가 컷의 시작이에요',
  'at-end': '여기가 컷의 끝이에요',
  'too-short': '남는 컷이 0.5초보다 짧아져요',
};

/** Messages for the `reason` codes that the core returns. */
const ANSWERS: Record<string, string> = {
  'not-found': '찾을 수 없어요. 지워졌거나 옮겨졌어요',
  corrupt: '파일이 망가져서 열 수 없어요',
  'unsupported-version': '더 새로운 버전에서 만든 작업이에요. 앱을 업데이트해 주세요',
  busy: '다른 일을 하고 있어요. 끝나면 다시 해 주세요',
  unavailable: '지금은 쓸 수 없어요',
  off: '지금은 쓸 수 없어요',
  auth: '로그인하면 쓸 수 있어요',
  unsupported: '이 컴퓨터에서는 쓸 수 없어요',
  offline: FAILURES.network,
  timeout: '너무 오래 걸려서 멈췄어요. 다시 해 주세요',
  'insufficient-disk': FAILURES.space,
  'no-source': '원본 영상을 찾을 수 없어요',
  'no-audio': '소리가 없는 영상이에요',
  unreadable: '파일을 읽을 수 없어요. 다른 파일로 해 주세요',
  unwritable: '저장할 수 없는 폴더예요. 다른 곳을 골라 주세요',
  'folder-gone': FOLDER_GONE_TEXT,
  'too-large': '파일이 너무 커요',
  missing: '파일을 찾을 수 없어요',
};

const REASONS: Record<string, string> = { ...ANSWERS, ...CUTS, ...FAILURES };

/** Never returns an empty text: an unknown code gets a general request to try again. */
export function reasonText(code: string | null | undefined): string {
  return REASONS[code ?? ''] ?? FAILURES.failed;
}

/** The sentence for a rejected call whose cause is known, such as a full disk; null for any other. */
export function errorText(error: unknown): string | null {
  if (String(error).includes(FOLDER_GONE_TEXT)) return FOLDER_GONE_TEXT;
  if (isUnstarted(error)) return NO_PROGRAM;
  const code = errorFailCode(error);
  return code === 'failed' ? null : FAILURES[code];
}

/** Matches texts that the core wrote for the user. Those of ffmpeg and other programs end differently. */
const WRITTEN = /[가-힣][.?]?$/;
/** Matches what ffmpeg says about files that it can't decode. */
const UNREADABLE = /Invalid data found|Decoder .*not found|codec parameters|matches no streams/;

/** The sentence for a rejected call: for its known cause, its own, or `otherwise`. */
export function rejectionText(error: unknown, otherwise = FAILURES.failed): string {
  const text = (error instanceof Error ? error.message : String(error ?? '')).trim();
  const known = errorText(error) ?? (WRITTEN.test(text) ? text : null);
  return known ?? (UNREADABLE.test(text) ? FAILURES.file : otherwise);
}
