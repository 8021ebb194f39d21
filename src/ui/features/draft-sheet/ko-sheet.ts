import { DAY_MAX } from '#channel/drafts/draft-rules.ts';
import { REASON_LABELS } from '#channel/publish/rules/ko-jobs.ts';
import type { Privacy } from '#shared/social.ts';

const CAP = `초안은 하루에 ${DAY_MAX}개까지 예약해요. 내일 다시 해 주세요`;

export const SHEET = {
  title: '초안 예약 올리기',
  lead: '고른 클립을 영상으로 만들어, 내일부터 차례로 올리도록 예약해요.',
  untitled: '제목 없는 클립',
  rank: (rank: number) => `추천 ${rank}위`,
  planned: (time: string) => `${time} 예정`,
  overCap: '오늘 예약할 수 있는 수를 넘어요',
  scheduled: (time: string) => `${time}에 올리도록 예약했어요`,
  notScheduled: '예약 올리기를 못 했어요',
  earlier: (when: string, where: string) => `${when}에 ${where}에 보낸 클립이에요`,
  earlierUnsure: (when: string, where: string) =>
    `${when}에 ${where}에 보냈어요. 올라갔는지 플랫폼에서 확인해 주세요`,
  unlisted: '만든 영상 목록에 없어서, 전에 올렸는지 알 수 없어요',
  account: '올릴 곳',
  noAccount: '계정 고르기',
  privacy: '공개 범위',
  privacies: { public: '공개', unlisted: '일부 공개', private: '비공개' } satisfies Record<Privacy, string>,
  time: '올릴 시간',
  hour: (hour: number) => `${hour < 12 ? '오전' : '오후'} ${hour % 12 || 12}시`,
  perDay: '하루에 올릴 수',
  perDays: (count: number) => `하루 ${count}개`,
  rights: '이 영상을 올릴 권리가 나에게 있어요',
  credit: '설명에 출처가 함께 올라가요',
  prepares: '올리기 전에 쉬는 곳 줄이기와 배경 바꾸기를 마저 해요',
  left: (count: number) => `오늘 ${count}개 더 예약할 수 있어요`,
  start: (count: number) => (count > 0 ? `${count}개 예약하기` : '예약하기'),
  confirm: (title: string, earlier: string) => `「${title}」: ${earlier}. 그래도 또 올릴까요?`,
  confirmed: '그래도 예약하기',
  back: '돌아가기',
  running: '영상을 만들어 보내고 있어요. 끝날 때까지 창을 닫지 마세요',
  unsaved: '예약 기록을 저장하지 못했어요. 디스크에 자리가 있는지 보고 다시 해 주세요',
  retry: '다시 하기',
  close: '닫기',
  calendar: '예약 달력 보기',
  connect: '계정 연결하기',
  signIn: '로그인',
  reload: '다시 읽기',
} as const;

export const BLOCKS = {
  loggedIn: '로그인하면 예약할 수 있어요',
  offline: '서버에 닿지 않아요. 인터넷 연결을 확인하고 다시 읽어 주세요',
  accounts: '올릴 계정을 먼저 연결해 주세요',
  tiktokOnly: '틱톡은 영상마다 고를 것이 있어서 만든 영상에서 올려 주세요',
  tooLong: '연결한 곳에 올리기에는 클립이 길어요. 줄이거나 다른 계정을 연결해 주세요',
  dayLeft: CAP,
  dayUnread: '오늘 예약한 기록을 읽지 못했어요. 앱을 다시 켜 주세요',
  clips: '예약할 클립을 골라 주세요',
  untitled: '제목 없는 클립이 있어요. 제목을 먼저 붙여 주세요',
  material: 'AI로 만들었거나 출처를 밝혀야 하는 재료가 있어요. 영상을 만든 뒤 직접 보고 올려 주세요',
  prep: '자막 번역이 덜 됐어요. 자막 탭에서 번역을 마쳐 주세요',
  checks: '제목을 고쳐 주세요',
  rights: '올릴 권리가 있는지 확인해 주세요',
  waiting: '클립을 살펴보고 있어요',
  place: '올릴 곳을 골라 주세요',
  privacy: '공개 범위를 골라 주세요',
} as const;

export const ROW_REASONS = {
  title: '제목을 붙이고 다시 해 주세요',
  uncertain: REASON_LABELS.maybe,
  prep: '클립을 준비하지 못했어요. 다시 해 주세요',
  render: '영상을 만들지 못했어요. 디스크에 자리가 있는지 보고 다시 해 주세요',
  canceled: '저장할 폴더를 고르고 다시 해 주세요',
  busy: '다른 영상을 만들고 있어요. 끝나면 다시 해 주세요',
  ai: 'AI 표시가 붙은 영상이에요. 만든 영상에서 직접 보고 올려 주세요',
  cap: CAP,
  consent: '약관과 올리기에 동의하고 다시 해 주세요',
  login: '다시 로그인하고 해 주세요',
  late: '영상을 만드는 동안 예약한 시간이 지났어요. 다시 하면 내일로 예약해요',
  failed: REASON_LABELS.unsent,
} as const;
