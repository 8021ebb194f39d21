/**
 * Holds the Korean texts of the home screen as read-only literals.
 */
export const HOME = {
  title: '긴 영상을 넣으면 쇼츠가 나와요',
  drop: '여기에 영상을 끌어다 놓으세요',
  pick: '영상 고르기',
  home: '홈',
} as const;
