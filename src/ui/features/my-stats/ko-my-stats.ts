export const STATS = {
  refresh: '조회수 새로 고침',
  asOf: (when: string, isStale: boolean) => `${when} 기준${isStale ? ' · 예전 수치일 수 있어요' : ''}`,
  views: (count: string) => `조회 ${count}`,
  likes: (count: string) => `좋아요 ${count}`,
  source: '유튜브에서 가져온 수치예요',
  gone: '유튜브에서 내려갔어요',
  recent: '방금 가져온 수치예요. 10분 뒤에 다시 가져올 수 있어요',
  unreadable: '저장된 조회수를 읽지 못했어요. 앱을 다시 켜 주세요',
} as const;

export const STATS_FAILURES = {
  busy: '조회수를 가져오고 있어요. 잠시만 기다려 주세요',
  auth: '로그인하면 조회수를 가져올 수 있어요',
  unavailable: '지금은 조회수를 가져올 수 없어요. 인터넷 연결을 확인하고 다시 해 주세요',
  limit: '조회수를 너무 자주 가져왔어요. 나중에 다시 해 주세요',
  invalid: '조회수를 물어볼 수 없어요. 앱을 업데이트해 주세요',
  failed: '조회수를 가져오거나 저장하지 못했어요. 디스크 자리를 확인하고 다시 해 주세요',
} as const;
