export const GUIDE = {
  title: '가이드',
  about: '궁금한 것을 눌러 보세요',
  actions: { make: '만들러 가기', connections: '계정 연결로 가기' },
} as const;

export const VOTE_COPY = {
  ask: '도움이 됐나요?',
  yes: '네',
  no: '아니요',
  reasonsLabel: '어떤 점이 아쉬웠나요?',
  reasons: {
    hard: '어려워요',
    differs: '화면과 달라요',
    missing: '찾는 내용이 없어요',
    other: '그 밖의 이유',
  },
  thanks: {
    none: '고마워요. 평가는 문의를 보낼 때 함께 보낼 수 있어요',
    hard: '고마워요. 어디가 어려웠는지 문의로 알려 주시면 쉽게 고칠게요',
    differs: '고마워요. 어떤 화면이 달랐는지 문의로 알려 주세요',
    missing: '고마워요. 찾던 내용을 문의로 물어봐 주세요',
    other: '고마워요. 아쉬웠던 점은 문의로 적어 보낼 수 있어요',
  },
} as const;
