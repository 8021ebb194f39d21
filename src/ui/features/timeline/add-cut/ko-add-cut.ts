// Texts of the dialog for adding a cut.

export const ADD_TEXTS = {
  title: '컷 더하기',
  whole: '영상 전체',
  near: '고른 곳 가까이',
  // Takes a time that is already formatted, so the caller decides between clock text and tenths.
  moment: (time: string) => `${time} 장면`,
  used: '쓰는 중',
  position: '원본에서의 자리',
  start: '시작',
  end: '끝',
  length: '길이',
  // Keeps one decimal even for whole numbers, so 3 is shown as 3.0.
  seconds: (seconds: number) => `${seconds.toFixed(1)}초`,
  play: '고른 곳 재생',
  stop: '그만 보기',
  place: '넣을 자리',
  places: [
    { value: 'end', label: '맨 뒤에' },
    { value: 'at', label: '재생 위치에' },
  ],
  repeat: '이미 쓰는 장면과 겹쳐서 한 번 더 나와요',
  add: '더하기',
  cancel: '그만두기',
  added: '컷을 더했어요',
  hole: '쓰지 않은 장면이에요. 누르면 컷으로 더할 수 있어요',
} as const;
