export const AUTO_DRAFT_COPY = {
  made: '자동 초안을 하나 만들었어요',
  failed: '자동 초안을 만들지 못했어요',
  open: '예약 올리기',
  openHelp: '이 초안의 클립을 예약해서 올려요',
} as const;
