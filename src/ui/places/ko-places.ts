export const FAILURE_TEXTS = {
  title: '이 부분을 보여 주지 못했어요',
  next: '하던 작업은 그대로 있어요',
  retry: '다시 열기',
  home: '홈으로',
} as const;
