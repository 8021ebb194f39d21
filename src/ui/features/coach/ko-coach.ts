export const COACH_TEXTS = {
  name: '안내',
  next: '다음',
  done: '알겠어요',
  never: '안내 끄기',
  again: '안내 다시 보기',
} as const;

/** First tips for new users, in this order. */
export const EDITOR_TIP_COPY = {
  script: '대본에서 낱말을 골라 지우면 영상도 같이 잘려요. 지운 낱말은 되살릴 수 있어요.',
  say: '「대사 없는 구간 잘라줘」처럼 말로 시키면 고쳐 줘요.',
  another: 'AI가 고른 다른 장면으로 바로 바꿔 볼 수 있어요.',
} as const;
