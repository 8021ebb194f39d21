export const RANKING_TEXTS = {
  here: '직접 고른 장면',
  rank: (rank: number) => `${rank}위`,
  clip: '순위 영상',
  problems: {
    missing: (ranks: string) => `${ranks}에 장면을 넣어 주세요.`,
    empty: (ranks: string) => `${ranks} 장면은 길이가 없어요. 다른 장면을 넣어 주세요.`,
    same: (ranks: string) => `${ranks}가 같은 장면이에요. 하나만 남겨 주세요.`,
    overlap: (ranks: string) => `${ranks} 장면이 서로 겹쳐요. 다른 장면으로 바꿔 주세요.`,
  },
} as const;
