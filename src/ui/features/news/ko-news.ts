import type { NewsItem } from './whats-new.ts';

export const NEWS_TEXTS = {
  title: '새로워진 점',
  page: (place: number, total: number) => `${place} / ${total}`,
  previous: '이전 소식',
  next: '다음 소식',
  see: '보러 가기',
  ok: '확인',
} as const;

/** The newest first. */
export const NEWS: readonly NewsItem[] = [
  {
    id: 'finish',
    version: '0.1.0',
    name: '표지부터 끝 화면까지',
    line: '편집 화면의 마무리 탭에서 표지, 끝 화면, 채널 이름을 넣고 썸네일도 저장할 수 있어요.',
    tab: 'clip',
  },
];

/** Texts that ask the user to rate the application. */
export function ratingPromptTexts(productName: string) {
  const scores = ['별로예요', '아쉬워요', '보통이에요', '좋아요', '아주 좋아요'];
  return {
    title: `${productName} 써 보니 어떠세요?`,
    low: '별로예요',
    high: '아주 좋아요',
    scoreLabel: (score: number) => `${score}점 · ${scores[score - 1] ?? ''}`,
    chipsLabel: '어떤 점이요? (선택)',
    chips: {
      easy: '쓰기 쉬워요',
      'good-result': '결과가 좋아요',
      fast: '빨라요',
      hard: '어려워요',
      'weak-result': '결과가 아쉬워요',
      slow: '느려요',
    },
    notePlaceholder: '좋았던 점이나 바라는 점을 적어 주세요 (선택)',
    send: '보내기',
    close: '닫기',
    thanks: '보내 주셔서 고마워요',
  };
}
