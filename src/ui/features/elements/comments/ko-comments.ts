import type { CommentTone } from '#editing/layers/ko-comments.ts';

export const TONE_NAMES: Record<CommentTone | 'mix', string> = {
  mix: '골고루',
  empathy: '공감',
  fun: '웃음',
  surprise: '놀람',
  question: '질문',
  thanks: '응원',
};

export const COMMENT_TEXTS = {
  hint: '클립에 나온 말로 지어낸 댓글이에요. 하나는 지금 보는 장면에, 나머지는 클립 전체에 나눠 들어가요.',
  tone: '분위기',
  count: '개수',
  some: (count: number) => `${count}개`,
  put: (count: number) => `댓글 ${count}개 넣기`,
  replace: (count: number) => `댓글 ${count}개로 바꾸기`,
  added: (count: number, dropped: number) =>
    `댓글 ${count}개를 넣었어요${dropped > 0 ? ` · ${dropped}개는 자리가 없어 뺐어요` : ''}`,
  again: '이 카드처럼 모두 다시 만들기',
  againHint: '다른 댓글 카드를 이 카드의 모양과 자리로 새로 만들어요. 고치거나 옮긴 카드는 그대로 둬요.',
  remade: (count: number, kept: number) =>
    count === 0
      ? '새로 만들 댓글 카드가 없어요. 고치거나 옮긴 카드는 그대로 둬요'
      : `댓글 카드 ${count}개를 새로 만들었어요${kept > 0 ? ` · 고치거나 옮긴 ${kept}개는 그대로예요` : ''}`,
} as const;
