// Messages that all screens of the church edition share.
import { REFUSALS } from '#ui/account/ko-sign-in.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';

const SIGN_IN_GONE = '로그인이 풀렸어요. 교회 계정으로 다시 로그인해 주세요';
const NO_ANSWER = '서버에 닿지 않아요. 인터넷 연결을 확인하고 다시 해 주세요';
const SWITCHED_OFF = '이 기능은 지금 쉬고 있어요. 나중에 다시 해 주세요';
const STOPPED = '멈췄어요';

const REASONS: Readonly<Record<string, string>> = {
  church_account: SIGN_IN_GONE,
  login: SIGN_IN_GONE,
  unreachable: NO_ANSWER,
  network: NO_ANSWER,
  off: SWITCHED_OFF,
  unavailable: SWITCHED_OFF,
  not_found: '찾을 수 없어요. 목록을 새로 고쳐 주세요',
  invalid: '적은 내용을 확인하고 다시 해 주세요',
  canceled: STOPPED,
  cancelled: STOPPED,
};

/**
 * Returns the message for a reason code: the screen's own, or else the edition's, or else the general one. Never empty.
 */
export const churchReasonText = (
  reason: string | null | undefined,
  own: Readonly<Record<string, string>> = {},
) => own[reason ?? 'failed'] ?? REASONS[reason ?? ''] ?? REFUSALS[reason ?? ''] ?? reasonText(reason);

export const SERVER = {
  none: (what: string) => `서버가 없어서 쓸 수 없어요: ${what}`,
  guest: (what: string) => `로그인하면 쓸 수 있어요: ${what}`,
  signIn: '로그인',
} as const;

export const HEAD = {
  unnamed: '우리 교회',
  mark: '우리 교회 마크',
  large: '글자 크게',
  none: '서버 없이 쓰고 있어요. 편집과 영상 만들기는 그대로 돼요',
  guest: '로그인하면 교회 이름과 마크를 불러와요',
  failures: { church_account: '교회 계정으로 확인되지 않아요. 교회 계정으로 다시 로그인해 주세요' },
  retry: '다시 불러오기',
} as const;

export const TILES_TITLE = '예배에 쓸 것 만들기';
export const MARKS_LABEL = '교회 마크';
