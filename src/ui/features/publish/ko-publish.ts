import type { TikTokPrivacy } from '#channel/publish/rules/tiktok-review.ts';
import type { Spread, UploadBlock } from '#channel/publish/rules/upload-form.ts';
import type { TitleConcept } from '#shared/copy-types.ts';
import { backTo, cameBehind } from '#shared/ko-earlier.ts';
import type { Privacy } from '#shared/social.ts';
import { durationText } from '#shared/time-text.ts';

export const PUBLISH = {
  title: '올리기',
  help: '만든 영상을 여러 플랫폼에 올려요',
  control: '영상 올리기',
  empty: '올릴 영상을 골라 주세요',
  emptyNext: '만든 영상에서 하나나 여러 개를 고르면 돼요',
  pick: '영상 고르기',
  pickOthers: '다른 영상 고르기',
  noFile: '파일이 있는 영상을 골라 주세요',
  notListed: '만든 영상 목록을 읽지 못해서 올릴 수 없어요. 디스크의 빈 자리를 확인해 주세요',
  ready: (title: string) => `「${title}」 영상을 다 만들었어요. 이제 올릴 수 있어요`,
  accounts: '올릴 계정',
  noAccounts: '연결한 계정이 없어요',
  connect: '계정 연결하기',
  seen: (day: string) => `${day}에 보냈어요`,
  scheduled: '예약했어요',
  seenSure: '이 영상은 이 계정에 이미 올렸거나 예약했어요',
  seenUnsure: '보냈지만 답을 받지 못했어요. 플랫폼에서 확인해 주세요',
  seenByHand: '직접 올리기로 한 영상이에요. 플랫폼에서 확인해 주세요',
  unsure: '확인 필요',
  left: (count: number) => `오늘 ${count}편 남음`,
  leftHelp: (waiting: number) =>
    waiting > 0
      ? `전에 보낸 ${waiting}편이 기다리고 있어요`
      : '이 앱을 쓰는 모두가 오늘 유튜브에 더 올릴 수 있는 수예요',
  privacy: '공개 범위',
  privacies: { public: '공개', unlisted: '일부 공개', private: '비공개' } satisfies Record<Privacy, string>,
  later: '예약해서 올리기',
  time: '올릴 시간',
  spread: '나눠 올리기',
  spreads: {
    together: '한꺼번에',
    best: '많이 보는 시간마다 (12·18·21시)',
    daily: '하루에 하나',
    weekdays: '평일마다 하나',
  } satisfies Record<Spread, string>,
  agree: '내가 올려도 되는 영상이에요',
  agreeAgain: (earlier: string) => `이미 올렸거나 예약한 영상이에요 (${earlier}). 한 번 더 올릴게요`,
  whichOnes: ([first, ...more]: readonly string[]) =>
    `「${first}」${more.length > 0 ? ` 외 ${more.length}편` : ''} · `,
  send: '지금 올리기',
  schedule: '예약하기',
  sending: (done: number, all: number) => `보내고 있어요${all > 1 ? ` · ${done + 1}/${all}` : ''}`,
  keepOpen: '끝날 때까지 창을 닫지 마세요',
  stop: '그만 보내기',
  stopped: (sent: number, failed: number, reason = '') =>
    [
      '보내기를 멈췄어요',
      failed > 0 && `${failed}건은 올리지 못했어요. ${reason}`,
      sent > 0 && '이미 보낸 것은 예약 달력에 있어요. 다시 누르면 나머지만 보내요',
      sent + failed === 0 && '보내던 영상은 올라가지 않았어요',
    ]
      .filter(Boolean)
      .join('. '),
  sent: '보냈어요',
  partly: '확인할 것이 있어요',
  calendar: '예약 달력 보기',
} as const;

export const BLOCKS: Record<UploadBlock, string> = {
  'server-loading': '서버를 확인하고 있어요',
  'server-unknown': '서버에 닿지 않아요. 인터넷 연결을 확인하고 다시 해 주세요',
  'no-account': '올릴 계정을 골라 주세요',
  'no-title': '제목을 적어 주세요',
  'not-agreed': '위의 확인 칸을 눌러 주세요',
  'too-long': '고른 플랫폼에 올리기에는 너무 길거나 큰 영상이에요',
  'text-over': '플랫폼에 맞지 않는 글을 고쳐 주세요',
  'tiktok-loading': '틱톡 계정을 확인하고 있어요',
  'tiktok-privacy': '틱톡에서 누가 볼지 골라 주세요',
  'tiktok-branded-unreviewed': '틱톡에는 아직 협찬 영상을 올릴 수 없어요',
  'tiktok-disclosure': '틱톡에서 무엇을 홍보하는지 골라 주세요',
  'no-time': '1분 뒤보다 늦은 시간을 골라 주세요',
};

export const TEXTS = {
  title: '제목',
  titleHint: '영상 제목',
  description: '설명',
  descriptionOf: (place: number) => `${place}번 영상의 설명`,
  shared: '함께 쓰는 설명',
  descriptionHint: '영상 설명',
  tags: '태그',
  tagsHint: '#일상 #오늘',
  own: (name: string) => `${name}에는 다른 글 쓰기`,
  useShared: '함께 쓰는 글로 바꾸기',
  write: 'AI로 쓰기',
  putBack: backTo('글'),
  late: cameBehind('글'),
  language: '글의 언어',
  languages: { auto: '영상의 언어', ko: '한국어', en: '영어', ja: '일본어' },
} as const;

export const VIDEO = {
  read: '책에서 읽기',
  play: (title: string) => `${title} 보기`,
  stale: '이 영상을 만든 뒤에 클립을 고쳤어요',
  unsure: '클립을 고쳤다면 영상을 다시 만들어 주세요',
  reExport: '다시 만들기',
  reExportFailed: '다시 만들지 못해서 전에 만든 영상을 그대로 뒀어요',
  openClip: '클립 열기',
  sourceCredit: '출처를 적으면 쓸 수 있는 영상(CC BY)이에요. 내 영상이라면 눌러서 빼도 돼요',
  creditChoice: '누르면 설명 끝에 넣거나 빼요',
  emojiCredit: 'Animated emoji: Fluent Emoji by Microsoft',
  ai: 'AI로 만든 재료가 있어요. 플랫폼에서도 AI 표시를 켜 주세요',
  standard: '유튜브에서 가져온 영상이에요. 내 영상이거나 허락받은 영상만 올려 주세요',
  chapters: (count: number) => `유튜브 설명에 챕터 ${count}개가 들어가요`,
  chapterSkips: {
    lead: '앞에 붙는 화면이 있어서 챕터는 넣지 않아요',
    unmeasured: '영상이 클립과 달라서 챕터는 넣지 않아요',
    few: '10초 넘는 챕터가 3개보다 적어서 넣지 않아요',
  },
  firstSpeech: (seconds: number) =>
    seconds < 0.1 ? '바로 말이 시작돼요' : `${durationText(seconds)}에 말이 시작돼요`,
  hook: '첫마디가 눈길을 끌어요',
  hookCandidates: (count: number) => `앞에 둘 만한 장면 ${count}개`,
  longPauses: (count: number) => `오래 쉬는 곳 ${count}개`,
  readShort: (count: number) => `너무 빨리 지나가는 자막 ${count}개`,
  noCaptions: '자막 없음',
  noTitle: '화면 제목 없음',
  titleLines: (count: number) => `화면 제목 ${count}줄`,
  concepts: {
    question: '질문',
    number: '숫자',
    howto: '방법',
    compare: '비교',
    extreme: '강조',
    reason: '이유',
    shock: '반전',
  } as Partial<Record<TitleConcept, string>>,
  music: '음악 있음',
  noMusic: '음악 없음',
  views: (count: number) => `조회수 ${count.toLocaleString('ko')}`,
} as const;

/** Scheduled posts whose film is from before a correction. */
export const EARLIER = {
  posts: (time: string, where: string, others: number) =>
    `${time} ${where}${others > 0 ? ` 외 ${others}곳` : ''}에 고치기 전 영상이 올라가요`,
  batch: (count: number) => `고치기 전 영상 예약 ${count}건 보기`,
  calendar: '예약 달력 보기',
  close: '닫기',
} as const;

export const TIKTOK = {
  privacy: '누가 볼 수 있나요',
  unchosen: '골라 주세요',
  privacies: {
    PUBLIC_TO_EVERYONE: '모두',
    MUTUAL_FOLLOW_FRIENDS: '친구',
    FOLLOWER_OF_CREATOR: '팔로워',
    SELF_ONLY: '나만',
  } satisfies Record<TikTokPrivacy, string>,
  tiktokInbox: '올리지 않고 틱톡 초안으로 보내기',
  allowComment: '댓글 허용',
  allowDuet: '듀엣 허용',
  allowStitch: '이어찍기 허용',
  disclose: '홍보하는 영상이에요',
  brandOrganic: '내 브랜드',
  brandedContent: '협찬',
  cannotPost: '틱톡이 지금은 이 계정의 영상을 받지 않아요. 나중에 다시 해 주세요',
  failed: '틱톡 계정을 읽지 못했어요',
} as const;
