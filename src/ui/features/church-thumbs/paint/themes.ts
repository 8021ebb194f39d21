// The thirteen themes for thumbnails. `scripts/thumb-pictures` draws three pictures for each.

/** Where the text is on a wide picture. The person or the symbol is on the other side. */
export type TextSide = 'left' | 'right' | 'center' | 'band';

export const FONT_FILES = {
  gothic: 'Pretendard-Black.otf',
  heavy: 'BlackHanSans-Regular.ttf',
  serif: 'NanumMyeongjo-ExtraBold.ttf',
  round: 'Jua-Regular.ttf',
} as const;
export type FontId = keyof typeof FONT_FILES;

export interface Theme {
  label: string;
  side: TextSide;
  font: FontId;
  ink: string;
  accent: string;
  /** Gradient from top to bottom. The first colour also dims a photo behind the text. */
  ground: readonly [string, string];
  badge?: true;
}

const WHITE = '#ffffff';
const theme = (
  label: string,
  side: TextSide,
  font: FontId,
  accent: string,
  ...ground: [string, string]
): Theme => ({ label, side, font, ink: WHITE, accent, ground });

export const THEMES = {
  'center-title': theme('가운데 제목', 'center', 'gothic', '#ffe2a0', '#0c1c3a', '#2a4f82'),
  'preacher-left': theme('설교자 왼쪽', 'right', 'heavy', '#ffd75e', '#0a1226', '#1f3566'),
  'preacher-right': theme('설교자 오른쪽', 'left', 'heavy', '#f4ee9a', '#0d3330', '#27684f'),
  'verse-band': theme('말씀 띠', 'band', 'serif', '#ffd9a0', '#1e2450', '#6b5288'),
  'series-badge': { ...theme('시리즈', 'left', 'gothic', '#8ff0dc', '#06222e', '#12586a'), badge: true },
  'dawn-prayer': theme('새벽기도', 'left', 'serif', '#ffcfa8', '#10143a', '#4a3d7d'),
  advent: theme('대림절', 'left', 'serif', '#ffcf8a', '#170c2e', '#47246b'),
  christmas: theme('성탄절', 'left', 'round', '#ffe08a', '#06122e', '#1c4180'),
  'new-year': theme('새해', 'center', 'heavy', '#ffe9b0', '#1b2a5c', '#8f4a6e'),
  lent: theme('사순절', 'left', 'serif', '#e0c4f0', '#15121f', '#423256'),
  easter: { ...theme('부활절', 'left', 'round', '#2f7040', '#f2f9f7', '#ffe9b0'), ink: '#23384a' },
  pentecost: theme('성령강림절', 'left', 'gothic', '#ffd98a', '#3a0810', '#a82a1a'),
  thanksgiving: theme('추수감사절', 'left', 'serif', '#ffe9a8', '#3f2210', '#96561c'),
} satisfies Record<string, Theme>;

export type ThemeId = keyof typeof THEMES;
export const THEME_IDS = Object.keys(THEMES) as ThemeId[];

export const artId = (theme: ThemeId, variant: 'scene' | 'symbol', isTall = false) =>
  variant === 'symbol' ? `${theme}-b` : `${theme}-a${isTall ? '-tall' : ''}`;
