/** Texts of the basic controls. */
export const KIT = {
  close: '닫기',
  colourPick: '색 판',
  colourArea: '밝기와 진하기',
  hue: '색상',
  hex: '색 코드',
  eyeDropper: '화면에서 색 따오기',
  eyeDropperFailed: '화면에서 색을 가져올 수 없어요',
} as const;

/** Names of the colours that the palettes offer. */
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
