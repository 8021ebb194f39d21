/** Font families of the stage. The built-in file determines the weight. */
const FONT_FILES: Readonly<Record<string, string>> = {
  Pretendard: 'Pretendard-Bold.otf',
  'Pretendard Black': 'Pretendard-Black.otf',
  'Pretendard Light': 'Pretendard-Light.otf',
  'Gowun Batang': 'GowunBatang-Regular.ttf',
  NanumMyeongjoExtraBold: 'NanumMyeongjo-ExtraBold.ttf',
  'Gothic A1': 'GothicA1-Bold.ttf',
  'Gothic A1 ExtraBold': 'GothicA1-ExtraBold.ttf',
  'Black Han Sans': 'BlackHanSans-Regular.ttf',
  'Do Hyeon': 'DoHyeon-Regular.ttf',
  Jua: 'Jua-Regular.ttf',
  'Nanum Pen': 'NanumPenScript-Regular.ttf',
};

export function fontFileOf(family: string): string {
  if (!Object.hasOwn(FONT_FILES, family)) throw new Error(`fonts:${family}`);
  return FONT_FILES[family]!;
}

/** Converts a family to a node's `fontFamily`, and back. */
export const fontValue = (family: string) => `'${String(family).replaceAll("'", '')}'`;
export const familyIn = (value: string | number) => String(value).slice(1, -1);
