/*
 * Holds the Korean texts of the settings screen, one object for each row or topic. Texts with a
 * count, size or name are functions, and several of them choose another sentence when the count is
 * zero. Some keys are also looked up by values from the core, so renaming a key can change which
 * message is found.
 */
import type { UsageKind, UsageUnit } from '#server/requests.ts';

export const ACCOUNT = {
  title: '설정',
  account: '내 계정',
  noAccount: '이 앱은 계정 없이 써요. 모든 일은 이 컴퓨터에서 해요.',
  unreadable: '저장된 로그인을 열 수 없어요. 다시 로그인해 주세요',
  signedIn: '로그인했어요',
  signOut: '로그아웃',
  app: '앱',
  help: '도움',
  write: '쓰기',
  writeNote: '안 되는 것, 바라는 것, 궁금한 것을 알려 주세요',
  diag: '진단 기록',
  diagNote: '문제를 알릴 때 붙여 넣을 수 있어요',
  licenses: '오픈소스 라이선스',
  licenseCount: (count: number) => `${count}개`,
  show: '보기',
  hide: '접기',
  source: '소스',
} as const;

export const FONT_STEP = {
  name: '글씨 크기',
  steps: { normal: '보통', large: '크게', xlarge: '아주 크게' },
  // Takes names that are already translated: with 보통 and 크게 it lists "보통, 크게만".
  allowed: (names: string[]) => `이 화면에서는 ${names.join(', ')}만 고를 수 있어요`,
} as const;

/**
 * `notSending` repeats `note` and adds that nothing is sent now, because it replaces the note
 * instead of following it.
 */
export const TELEMETRY = {
  name: '오류·사용 기록 보내기',
  note: '바꾸면 다음에 앱을 켤 때부터 적용돼요.',
  notSending: '바꾸면 다음에 앱을 켤 때부터 적용돼요. 지금은 보내지 않아요.',
  failed: '설정을 저장하지 못했어요. 디스크에 자리가 있는지 살펴봐 주세요',
} as const;

export const AUTO_RECOMMEND = {
  name: '장면 자동 추천',
  note: '받아쓰기가 끝나면 AI가 바로 장면을 골라요',
} as const;

export const DICTIONARY = {
  name: '내 사전',
  // An empty dictionary explains what it is for instead of showing a zero.
  note: (count: number) =>
    count > 0
      ? `${count}개 · 받아쓸 때 이 말대로 적어요`
      : '이름이나 용어를 넣어 두면 받아쓸 때 그대로 적어요',
  from: '잘못 적힌 말',
  to: '바른 말',
  both: '두 칸을 모두 채워 주세요',
  add: '넣기',
  remove: (word: string) => `${word} 빼기`,
  // Only 'limit' has its own sentence. Every other reason, or none, says that the two words must
  // differ.
  refused: (reason?: string) =>
    reason === 'limit' ? '사전이 꽉 찼어요. 안 쓰는 말을 빼고 넣어 주세요' : '두 말이 달라야 해요',
  dropped: (count: number) => `사전 파일에서 ${count}줄은 읽을 수 없어서 뺐어요`,
} as const;

export const SPEECH_MODEL = {
  name: '음성 인식 파일',
  // Expects a size that is already formatted as text, not a number of bytes.
  note: (size: string) => `${size} · 지우면 다음에 받아쓸 때 다시 받아요`,
  remove: '지우기',
  reallyRemove: '정말 지울까요?',
  inUse: '지금 받아쓰고 있어요',
  notRemoved: '파일을 지우지 못했어요. 다시 해 주세요',
} as const;

export const PLATES = {
  name: '음악을 뺀 영상 사본',
  note: '작업이 쓰고 있는 사본은 남겨요',
  clear: '비우기',
  removed: (count: number, size: string) => `사본 ${count}개를 지워 ${size}를 비웠어요`,
  nothing: '비울 사본이 없어요',
};

export const SOURCES = {
  name: '원본 영상 사본',
  // With a count of 0 the size is ignored and a sentence takes its place.
  size: (count: number, size: string) => (count > 0 ? `${count}개 · ${size}` : '아직 사본이 없어요'),
  notOpened: '폴더를 열지 못했어요',
  clean: '안 쓰는 사본 정리',
  nothing: '정리할 사본이 없어요',
  // With 1 and "2KB" this gives "사본 1개(2KB)를 휴지통으로 보냈어요".
  removed: (count: number, size: string) => `사본 ${count}개(${size})를 휴지통으로 보냈어요`,
  unreadable: '읽을 수 없는 작업이 있어서 아무것도 지우지 않았어요',
  notNow: '지금은 정리할 수 없어요. 잠시 뒤에 다시 해 주세요',
  kept: (count: number) => `작업이 쓰고 있는 사본 ${count}개는 남겼어요`,
  recovery: (path: string) => `휴지통 이동 실패 · 사본 보관 위치: ${path}`,
  notTrashed: '휴지통으로 보내지 못했어요. 사본은 원래 위치에 남겼어요.',
} as const;

/**
 * `satisfies` makes a kind or unit without a word here a type error, so the line of use can't show
 * "undefined" for a known kind.
 */
export const USAGE = {
  name: '이번 달 AI 사용',
  none: '추천, 번역, 글쓰기는 아직 쓰지 않았어요',
  kinds: {
    recommend: '장면 추천',
    translate: '번역',
    tts: '목소리',
    copy: '글쓰기',
    longform: '긴 영상 다듬기',
    channel: '채널 분석',
    'channel-plan': '채널 기획',
    design: '디자인',
  } satisfies Record<UsageKind, string>,
  units: { count: '번', chars: '자', seconds: '초' } satisfies Record<UsageUnit, string>,
} as const;

/**
 * `deletionLine` picks a text by the name of the flag in the answer, so `partial`, `unsure` and
 * `off` must keep these names. `refused` is for an answer without a flag.
 */
export const DELETION = {
  name: '계정 삭제',
  note: '이 컴퓨터의 작업과 영상은 그대로 남아요',
  title: '계정을 삭제할까요?',
  text: '서버에 있는 계정과 SNS 연결이 지워지고, 되돌릴 수 없어요. 이 컴퓨터의 작업과 영상은 그대로 남아요.',
  keep: '그대로 두기',
  confirm: '삭제하기',
  done: '계정을 삭제했어요',
  // Meant for at least one platform; without any left, `done` is used instead.
  revoked: (platforms: string[]) =>
    `계정을 삭제했어요. ${platforms.join(', ')}의 설정에서 연결이 끊겼는지 확인해 주세요`,
  partial: '삭제가 중간에 멈췄어요. 다시 누르면 이어서 지워요',
  unsure: '삭제됐는지 확인하지 못했어요. 잠시 뒤에 다시 눌러 주세요',
  off: '지금은 앱에서 계정을 삭제할 수 없어요. 문의로 알려 주세요',
  refused: '계정을 삭제하지 못했어요. 다시 해 주세요',
} as const;
