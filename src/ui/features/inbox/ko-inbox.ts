import type { OrderKind } from '#server/requests.ts';
import { neverCame } from '#shared/ko-earlier.ts';

export const INBOX = {
  title: '알림',
  bell: (unread: number) => (unread > 0 ? `알림 ${unread}개` : '알림'),
  empty: '새 알림이 없어요',
  unread: '안 읽음',
  answered: '문의에 답변이 왔어요',
  guide: '방법 보기',
} as const;

export const MISSED_ORDERS = {
  text: (names: string, others: number) => neverCame(`${names}${others > 0 ? ` 외 ${others}개` : ''}`),
  kinds: {
    image: '그림',
    video: '영상',
    music: '배경음',
    sfx: '효과음',
    song: '찬양',
    'song-lyrics': '찬양 가사',
    'lyric-times': '가사 맞추기',
    script: '대본',
    questions: '대본 질문',
    feels: '다른 느낌',
    voice: '목소리',
    dub: '더빙',
    drama: '설교 드라마 이야기',
    thumbnail: '썸네일',
    comments: '댓글',
    copy: '글쓰기',
    translate: '번역',
    recommend: '장면 추천',
    longform: '긴 영상 다듬기',
    say: '말로 고치기',
    design: '디자인',
    channel: '채널 분석',
    'channel-plan': '채널 기획',
  } satisfies Record<OrderKind, string>,
} as const;
