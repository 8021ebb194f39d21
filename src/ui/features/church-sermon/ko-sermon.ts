import type { SermonItem } from '#church/hub/server/records.ts';

const dayOf = (date: string | null) => {
  const [, month, day] = /^\d{4}-(\d\d)-(\d\d)/.exec(date ?? '') ?? [];
  return month && `${Number(month)}월 ${Number(day)}일`;
};

export const CHOICE = {
  label: '어느 설교인가요?',
  none: '고르지 않음',
  row: ({ date, title, scripture }: SermonItem) =>
    [dayOf(date), title, scripture].filter(Boolean).join(' · '),
  why: '고르면 원고를 보고 장면을 찾아요. 고르지 않아도 돼요',
  chosen: '이 설교의 원고를 보고 장면을 찾아요',
  gone: '링크의 설교를 찾지 못했어요. 목록에서 골라 주세요',
  failed: '설교 목록을 받지 못했어요. 고르지 않고 시작해도 돼요',
  retry: '목록 다시 받기',
} as const;

export const PART = {
  looking: '설교가 어디부터인지 찾고 있어요',
  chapter: (label: string) => `챕터 「${label}」에서 설교를 찾았어요`,
  checkEnd: '자막으로 설교의 시작을 찾았어요. 끝나는 곳이 맞는지 확인해 주세요',
  notFound: '설교 구간을 따로 찾지 못했어요. 전체를 쓰거나 직접 골라 주세요',
  overCap: '두 시간이 넘어요. 설교만 남도록 구간을 줄여 주세요',
  quality: '화질',
  qualities: [
    { value: '720p', label: '720p 빠르게' },
    { value: '1080p', label: '1080p 선명하게' },
  ],
} as const;

export const SHARE = {
  make: '카톡용 만들기',
  short: '카톡용',
  about: '카카오톡이나 교회 홈페이지에 올리기 좋은 가벼운 파일을 영상 옆에 만들어요',
  done: (size: string) => `카톡용 영상(${size})을 같은 폴더에 만들었어요`,
  failures: {
    'not-ours': '영상이 그 자리에 없어요. 다시 만든 뒤에 눌러 주세요',
    busy: '다른 카톡용 영상을 만들고 있어요. 끝나면 다시 눌러 주세요',
    failed: '카톡용 영상을 만들지 못했어요. 디스크에 자리가 있는지 확인하고 다시 해 주세요',
  },
} as const;
