import type { CarouselReason } from '#exports/carousel/requests.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';

export const CAROUSEL_TEXTS = {
  title: '사진 묶음 만들기',
  lead: '클립의 장면을 자막과 함께 사진으로 저장해요.',
  aspect: '비율',
  aspects: [
    { value: '4:5', label: '세로 4:5' },
    { value: '1:1', label: '정사각 1:1' },
  ],
  count: '장수',
  pages: (count: number) => `${count}장`,
  page: (number: number) => `${number}번째 사진`,
  cutOut: '잘린 장면',
  noStill: '미리 볼 수 없어요',
  save: (count: number) => `${count}장 저장`,
  saving: '사진 만드는 중',
  progress: (done: number, total: number) => `${done} / ${total}`,
  stop: '그만하기',
  showFolder: '폴더 열기',
  done: (count: number) => `사진 ${count}장을 저장했어요`,
  skipped: (count: number) => `잘린 장면 ${count}개는 뺐어요`,
  partial: (count: number, total: number) => `${total}장 중 ${count}장은 저장했어요`,
} as const;

export const CAROUSEL_REASONS: Record<CarouselReason, string> = {
  busy: '다른 사진 묶음을 만들고 있어요. 끝나면 다시 해 주세요',
  invalid: '이 클립은 너무 길어서 사진 묶음으로 만들 수 없어요',
  folder: '저장할 폴더를 고르지 않았어요',
  disk: reasonText('space'),
  cancelled: '그만뒀어요',
  failed: '사진을 만들지 못했어요',
};
