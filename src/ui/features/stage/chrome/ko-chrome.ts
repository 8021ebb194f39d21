import type { StagePlatform } from './guide-prefs.ts';

export const PLATFORM_NAMES: Record<StagePlatform, string> = {
  none: '영상만 보기',
  youtube: '유튜브',
  instagram: '인스타그램',
  tiktok: '틱톡',
};

export const GUIDE_TEXTS = {
  menu: '올렸을 때 모습',
  upright: '9:16 영상에서 볼 수 있어요',
  deadzone: '가려지는 곳',
  grid: '안내선',
  notInFilm: '만든 영상에는 나오지 않아요',
  /** Stands on the button beside its name. */
  covered: { title: '제목이 가려져요', caption: '자막이 가려져요' },
  hidden: { title: '제목이 가려질 수 있어요', caption: '자막이 가려질 수 있어요' },
} as const;

export const CHROME_TEXTS = {
  channel: '내 채널',
  like: '좋아요',
  dislike: '싫어요',
  comment: '댓글',
  share: '공유',
  remix: '리믹스',
  keep: '저장',
  subscribe: '구독',
  follow: '팔로우',
  following: '팔로잉',
  forYou: '추천',
  reels: '릴스',
  sound: '원본 소리',
} as const;
