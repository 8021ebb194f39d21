import type { MotionGroup } from '#motion/catalogue.ts';
import type { MotionLayer } from '#shared/project/project-types.ts';

export const GROUP_NAMES: Record<MotionGroup, string> = {
  info: '정보 알리기',
  chart: '기본 그래프',
  emphasis: '강조 표시',
  social: '구독과 댓글',
  structure: '시작과 끝',
  fun: '예능 글자',
  set: '테마 세트',
  reaction: '리액션',
  scene: '장면과 상황',
  textfx: '글자 효과',
  data: '숫자와 결과',
  cut: '장면 전환',
  media: '화면 속 화면',
  cards: '소개와 게시물',
  charts: '여러 가지 그래프',
  words: '말 정리 카드',
  names: '이름표',
};

export const PICKER_TEXTS = {
  search: '모션 찾기',
  placeholder: '그래프, 이름, 구독…',
  group: '분류',
  all: '모든 분류',
  found: (count: number) => `찾은 모션 ${count}개`,
  spoken: (word: string) => `지금 나온 말 「${word}」`,
  none: '그런 모션은 없어요',
  noneHint: '다른 낱말로 찾아 보세요.',
  set: (theme: string) => `${theme} 세트`,
} as const;

export const SETTINGS_TEXTS = {
  kicker: '머리말',
  theme: '색',
  tail: '꼬리',
  look: '모양',
  masked: '닉네임 가리기',
  still: '가격 멈춰 두기',
  stillHint: '숫자가 올라가지 않고, 할인율도 붙지 않아요.',
  noWords: '글자가 없는 표시예요. 화면에서 끌어 자리를 맞춰 주세요.',
  shown: { likes: '좋아요 수 보이기', date: '날짜 보이기' },
} as const;

export const TAIL_NAMES = { none: '위로', down: '아래로' } as const;

export const COMMENT_LOOK_NAMES: Record<NonNullable<MotionLayer['look']> | 'none', string> = {
  none: '유튜브',
  instagram: '인스타그램',
  tiktok: '틱톡',
};

export const TAG_TEXTS = {
  title: '사람마다 이름표',
  about: '여러 사람의 이름표를 한 번에 넣어요',
  back: '모션 목록으로',
  atFaces: '이름을 적은 사람의 얼굴 곁에 이름표가 붙어요.',
  noFaces: '찾아 둔 얼굴이 없어서 지금 보는 장면에 넣어요. 자리는 화면에서 끌어 맞출 수 있어요.',
  name: '이름',
  role: '하는 일',
  of: (place: number, field: string) => `${place}번째 사람 ${field}`,
  more: '사람 더하기',
  look: '이름표 모양',
  put: (count: number) => (count > 0 ? `이름표 ${count}개 넣기` : '이름표 넣기'),
  noName: '이름을 먼저 적어 주세요',
  added: (count: number, cut: number) =>
    `이름표 ${count}개를 넣었어요${cut > 0 ? ` · ${cut}개는 자리가 없어 뺐어요` : ''}`,
} as const;

export const LONGFORM_TEXTS = {
  title: '긴 영상에 어울리는 모션',
  all: '모두 보기',
  allHint: '모든 모션을 그림으로 보고 골라요',
} as const;
