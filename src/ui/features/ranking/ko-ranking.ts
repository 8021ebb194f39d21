import { particleAfter } from '#shared/particles.ts';
import { durationText } from '#shared/time-text.ts';

export const RANKING = {
  title: '순위 영상',
  hint: '마지막 순위부터 1위까지 차례로 보여 주는 클립을 만들어요.',
  count: '몇 위까지',
  upTo: (count: number) => `${count}위까지`,
  place: '원본에서 볼 곳',
  here: '장면 넣기',
  putHere: (rank: string) => `${rank}에 이 장면 넣기`,
  another: (rank: string) => `${rank} 다른 장면으로`,
  clear: (rank: string) => `${rank} 비우기`,
  empty: '비어 있어요',
  scene: (clock: string, seconds: number) => `${clock}부터 ${durationText(seconds)}`,
  fill: '빈 자리 채우기',
  isFull: '빈 자리가 없어요',
  noMore: '더 넣을 장면을 찾지 못했어요. 왼쪽에서 직접 골라 주세요.',
  ready(seconds: number) {
    const length = durationText(seconds);
    return `모두 ${length}${particleAfter(length, '예요')}.`;
  },
  make: '클립 만들기',
} as const;
