export const INBOX = {
  title: '알림',
  bell: (unread: number) => (unread > 0 ? `알림 ${unread}개` : '알림'),
  empty: '새 알림이 없어요',
  unread: '안 읽음',
  answered: '문의에 답변이 왔어요',
  guide: '방법 보기',
} as const;
