export const MARK_TEXTS = {
  flag: (time: string) => `책갈피 ${time}`,
  inside: '누르면 여기로 가요',
  outside: '이 클립에 없는 장면이에요. 누르면 컷으로 더할 수 있어요',
  remove: '책갈피 빼기',
  marked: '여기에는 이미 책갈피가 있어요',
  full: (most: number) => `책갈피는 ${most}개까지 꽂을 수 있어요`,
  chapter: (title: string, isDone: boolean) => `챕터 ${title}${isDone ? ' · 확인했어요' : ''}`,
  nothingToMark: '책갈피를 꽂을 컷이 없어요',
} as const;

export const JUMP_TEXTS = {
  field: '갈 시간',
  hint: '1:30이나 90처럼 적고 Enter',
  wrong: '1:30이나 90처럼 적어 주세요',
  beyond: (length: string) => `이 클립은 ${length}까지예요`,
} as const;

export const LENGTH_TEXTS = {
  long: { word: '1분 넘음', tip: '1분이 넘으면 짧은 영상으로 받지 않는 곳이 있어요' },
  'too-long': { word: '3분 넘음', tip: '3분이 넘으면 쇼츠가 아닌 긴 영상으로 올라가요' },
  trimmed: (length: string) => `쉬는 곳을 다듬어 ${length} 짧아져요`,
  longer: (length: string) => `말 앞뒤에 여유를 두어 ${length} 길어져요`,
} as const;
