export const KIT = {
  example: '예시',
  tryExample: '이 영상으로 해 보기',
  closeExample: '예시 닫기',
  close: '닫기',
  copied: '복사했어요',
  notCopied: '복사하지 못했어요. 글을 직접 골라서 복사해 주세요',
  colourPick: '색 판',
  colourArea: '밝기와 진하기',
  hue: '색상',
  hex: '색 코드',
  eyeDropper: '화면에서 색 따오기',
  eyeDropperFailed: '화면에서 색을 가져올 수 없어요',
  keepColour: '자주 쓰는 색에 담기',
  dropColour: '자주 쓰는 색에서 빼기',
  coloursFull: (most: number) => `${most}개까지 담을 수 있어요. 안 쓰는 색을 빼 주세요`,
} as const;

export const COLOUR_NAMES: Record<string, string> = {
  white: '하양',
  black: '검정',
  yellow: '노랑',
  green: '초록',
  mint: '민트',
  blue: '파랑',
  sky: '하늘',
  purple: '보라',
  pink: '분홍',
  red: '빨강',
  orange: '주황',
  gray: '회색',
  cyan: '하늘',
  ink: '먹색',
  navy: '남색',
  ivory: '아이보리',
  brand: '청록',
};

export const UNPLAYED_TEXTS = {
  picture: '여기서는 재생되지 않는 영상이라 멈춘 화면을 이어서 보여 드려요. 만든 영상은 제대로 나와요.',
  sound: '이 영상의 소리는 여기서 들리지 않아요. 만든 영상에는 제대로 들어가요.',
  both: '여기서는 재생되지 않는 영상이라 소리 없이 멈춘 화면을 이어서 보여 드려요. 만든 영상은 제대로 나와요.',
} as const;
