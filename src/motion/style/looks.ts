/** Defines fonts, sizes, and the colours of each family of motions in the five colour themes. */

import { colorChannels } from '#ass/ass-colour.ts';
import { MOTION_THEME_IDS, MOTION_THEMES, type MotionThemeId, type SetTheme } from '../catalogue.ts';
import type { MotionKit } from '../kit/motion-kit.ts';

type ByTheme<Look> = Readonly<Record<MotionThemeId, Readonly<Look>>>;

export const BLACK = '#000000';
export const WHITE = '#ffffff';
export const INK = '#14161c';

/** Every weight has its own font file, so these must never be combined with `\b1`. */
export const FONTS = {
  big: '\\fnBlack Han Sans',
  serif: '\\fnNanumMyeongjoExtraBold',
  round: '\\fnJua',
  heavy: '\\fnPretendard Black',
};

export const INFO_FONTS = {
  title: FONTS.heavy,
  body: '\\fnPretendard',
  light: '\\fnPretendard Light',
  hand: FONTS.round,
};

/** Thicknesses and offsets of big text as shares of its font size. */
export const RATIO = {
  stroke: 0.08,
  thin: 0.02,
  hardX: 0.045,
  hardY: 0.065,
  softY: 0.07,
  softBlur: 0.07,
  depth: 0.15,
  tracking: -0.025,
  glow: 0.12,
};

/**
 * In these three tables, sizes are in units, shares refer to the frame's width, and letter spacing to the font size.
 */
export const INFO = {
  label: 48,
  name: 76,
  body: 50,
  share: 0.8,
  maxShare: 0.85,
  /** Share of the card's short side. */
  radius: 0.16,
  radiusMin: 12,
  radiusMax: 40,
  titleTrack: -0.015,
  kickerTrack: 0.08,
};

export const DATA = {
  minNumber: 58,
  axis: 40,
  label: 46,
  title: 54,
  share: 0.8,
  pad: 46,
  /** Size of a unit relative to its number. */
  unit: 0.6,
};

export function themeId(k: MotionKit): MotionThemeId {
  return MOTION_THEME_IDS.find((id) => MOTION_THEMES[id].bg === k.theme.bg) ?? 'ink';
}

/** Uses the weights of Rec. 601. The kit's `isLightColor` uses others on purpose. */
export function isLight(hex: string): boolean {
  const [red, green, blue] = colorChannels(hex);
  return 0.299 * red + 0.587 * green + 0.114 * blue > 0.6;
}

/** Returns the text colour for this background colour. */
export const onColor = (hex: string) => (isLight(hex) ? INK : WHITE);

/**
 * Colours of big text: its letters, the front and back of its depth, its outline, highlight and glow, and a second
 * accent.
 */
type Palette = Record<'face' | 'deep' | 'dark' | 'line' | 'hi' | 'glow' | 'alt', string>;

const PALETTES: ByTheme<Palette> = {
  ink: {
    face: '#ffe14d',
    deep: '#ff8a00',
    dark: '#8a3a00',
    line: '#140c00',
    hi: '#fffbe0',
    glow: '#ffcc33',
    alt: '#ffffff',
  },
  white: {
    face: '#ffffff',
    deep: '#ff3b30',
    dark: '#8a0f0a',
    line: '#14161c',
    hi: '#ffffff',
    glow: '#ffffff',
    alt: '#ff3b30',
  },
  yellow: {
    face: '#ffd23f',
    deep: '#3a2a00',
    dark: '#000000',
    line: '#14161c',
    hi: '#fff4bf',
    glow: '#ffd23f',
    alt: '#ffffff',
  },
  red: {
    face: '#ffffff',
    deep: '#e53935',
    dark: '#5c0a0a',
    line: '#3a0606',
    hi: '#ffffff',
    glow: '#ff5a52',
    alt: '#ffd23f',
  },
  blue: {
    face: '#ffffff',
    deep: '#1e6fff',
    dark: '#06215c',
    line: '#06163a',
    hi: '#ffffff',
    glow: '#4d8dff',
    alt: '#ffd23f',
  },
};

export const palette = (k: MotionKit) => PALETTES[themeId(k)];

export const GOLD = {
  /** From the top of the letters to the bottom. */
  bands: ['#fffbe0', '#fff0a0', '#ffe070', '#f9cc45', '#eeb12e', '#dc961d', '#c87e12', '#b06a0a'],
  base: '#e8b64a',
  line: '#3b2300',
};

export interface InfoLook {
  panel: string;
  /** Alpha of the panel. Dark glass is slightly transparent. */
  alpha: string;
  text: string;
  sub: string;
  accent: string;
  onAccent: string;
  /** The thin line around a card, and its alpha. */
  hair: string;
  hairA: string;
  /** Whether the panel is light. */
  light: boolean;
}

export const INFO_LOOKS: ByTheme<InfoLook> = {
  ink: {
    panel: '#121419',
    alpha: '1C',
    text: '#ffffff',
    sub: '#b4bbc7',
    accent: '#ffd23f',
    onAccent: '#14161c',
    hair: '#ffffff',
    hairA: 'C8',
    light: false,
  },
  white: {
    panel: '#ffffff',
    alpha: '00',
    text: '#14161c',
    sub: '#6b7280',
    accent: '#ff3b30',
    onAccent: '#ffffff',
    hair: '#000000',
    hairA: 'E4',
    light: true,
  },
  yellow: {
    panel: '#ffd23f',
    alpha: '00',
    text: '#14161c',
    sub: '#5b4a00',
    accent: '#14161c',
    onAccent: '#ffd23f',
    hair: '#000000',
    hairA: 'D8',
    light: true,
  },
  red: {
    panel: '#17090b',
    alpha: '1C',
    text: '#ffffff',
    sub: '#e6c3c3',
    accent: '#ff3b3b',
    onAccent: '#ffffff',
    hair: '#ff8a8a',
    hairA: 'B8',
    light: false,
  },
  blue: {
    panel: '#0b1a3a',
    alpha: '14',
    text: '#ffffff',
    sub: '#b9c8e8',
    accent: '#4d8dff',
    onAccent: '#ffffff',
    hair: '#9cc0ff',
    hairA: 'B8',
    light: false,
  },
};

export const infoLook = (k: MotionKit) => INFO_LOOKS[themeId(k)];

interface DataColours {
  /** The first colour is the accent. */
  series: readonly string[];
  /** For bars that aren't emphasised. */
  soft: string;
  grid: string;
  gridA: string;
  /** Share of white that is mixed into the top of a gradient bar. */
  lift: number;
}
export type DataLook = InfoLook & DataColours;

const DATA_LOOKS: ByTheme<DataColours> = {
  ink: {
    series: ['#ffd23f', '#5b8cff', '#ff6b6b', '#3ddc97', '#b48cff', '#ff9f43'],
    soft: '#5d6474',
    grid: '#ffffff',
    gridA: 'D8',
    lift: 0.32,
  },
  white: {
    series: ['#ff3b30', '#1e6fff', '#ffb020', '#16a34a', '#8b5cf6', '#0ea5b7'],
    soft: '#cfd4dc',
    grid: '#000000',
    gridA: 'E4',
    lift: 0.28,
  },
  yellow: {
    series: ['#14161c', '#e53935', '#1e6fff', '#8a6a00', '#16a34a', '#8b5cf6'],
    soft: '#e2b722',
    grid: '#000000',
    gridA: 'DC',
    lift: 0.22,
  },
  red: {
    series: ['#ff3b3b', '#ffd23f', '#ffffff', '#ff9e80', '#ffb74d', '#90caf9'],
    soft: '#4a2a2f',
    grid: '#ffffff',
    gridA: 'D8',
    lift: 0.3,
  },
  blue: {
    series: ['#4d8dff', '#ffd23f', '#5ee6c8', '#ff7aa8', '#b48cff', '#ffffff'],
    soft: '#2c3f6b',
    grid: '#ffffff',
    gridA: 'D8',
    lift: 0.32,
  },
};

export const dataLook = (k: MotionKit): DataLook => ({ ...infoLook(k), ...DATA_LOOKS[themeId(k)] });

interface SceneColours {
  /** The accent colour, and the text colour on it. */
  hot: string;
  onHot: string;
  good: string;
  bad: string;
  neon: string;
  paper: string;
  paperInk: string;
  chips: readonly string[];
}
export type SceneLook = InfoLook & SceneColours;

const SCENE_LOOKS: ByTheme<SceneColours> = {
  ink: {
    hot: '#ffd23f',
    onHot: '#14161c',
    good: '#2fd27a',
    bad: '#ff4d5e',
    neon: '#39e5ff',
    paper: '#fbf6ea',
    paperInk: '#2a2118',
    chips: ['#ff5c8a', '#4d9bff', '#ffc43d', '#3ddc97', '#b48cff', '#ff9f43'],
  },
  white: {
    hot: '#ff3b30',
    onHot: '#ffffff',
    good: '#16a34a',
    bad: '#e53935',
    neon: '#ff5ad1',
    paper: '#ffffff',
    paperInk: '#14161c',
    chips: ['#ff3b30', '#1e6fff', '#ffb020', '#16a34a', '#8b5cf6', '#0ea5b7'],
  },
  yellow: {
    hot: '#ffd23f',
    onHot: '#14161c',
    good: '#1f9d55',
    bad: '#e0312b',
    neon: '#ffd23f',
    paper: '#fff3b8',
    paperInk: '#2a2100',
    chips: ['#ffd23f', '#ff7a45', '#ffe680', '#a3e635', '#fb7185', '#facc15'],
  },
  red: {
    hot: '#ff3b3b',
    onHot: '#ffffff',
    good: '#3ddc97',
    bad: '#ff3b3b',
    neon: '#ff4d4d',
    paper: '#fff1ee',
    paperInk: '#3a0606',
    chips: ['#ff3b3b', '#ff8a65', '#ffd23f', '#f472b6', '#fb923c', '#ffffff'],
  },
  blue: {
    hot: '#4d8dff',
    onHot: '#ffffff',
    good: '#3ddc97',
    bad: '#ff6b7a',
    neon: '#4d9bff',
    paper: '#eef4ff',
    paperInk: '#0b1a3a',
    chips: ['#4d8dff', '#5ee6c8', '#b48cff', '#7dd3fc', '#a5b4fc', '#ffd23f'],
  },
};

export const sceneLook = (k: MotionKit): SceneLook => ({ ...infoLook(k), ...SCENE_LOOKS[themeId(k)] });

/** Neon has two tubes, so it needs two key colours. */
export type SetKey<Theme extends SetTheme> = Theme extends 'neon'
  ? readonly [primary: string, secondary: string]
  : string;

const SET_KEYS: { [Theme in SetTheme]: Record<MotionThemeId, SetKey<Theme>> } = {
  clean: { ink: '#ff5a36', white: '#14161c', yellow: '#f2b705', red: '#e53935', blue: '#2f6bff' },
  noir: { ink: '#c1121f', white: '#f2f2f2', yellow: '#ffd23f', red: '#ff3b30', blue: '#5fa8ff' },
  neon: {
    ink: ['#ff3fd8', '#39e5ff'],
    white: ['#ffffff', '#ff5ad1'],
    yellow: ['#ffe14d', '#ff7a1a'],
    red: ['#ff3b5c', '#ffd23f'],
    blue: ['#3d8bff', '#39e5ff'],
  },
  film: { ink: '#e0a040', white: '#d9d2c0', yellow: '#f2c14e', red: '#c8553d', blue: '#5f8fb4' },
  notebook: { ink: '#ffb4a2', white: '#cfd8e3', yellow: '#ffe08a', red: '#ff8a8a', blue: '#9cc7ff' },
  chalk: { ink: '#ffd166', white: '#ffffff', yellow: '#fff27a', red: '#ff9a9a', blue: '#8cc8ff' },
  magazine: { ink: '#e63946', white: '#14161c', yellow: '#f4b400', red: '#d62828', blue: '#1d4ed8' },
  news: { ink: '#e8202a', white: '#0f62fe', yellow: '#ffc400', red: '#c8102e', blue: '#1e6fff' },
  pixel: { ink: '#7cff6b', white: '#ffffff', yellow: '#ffd23f', red: '#ff4d4d', blue: '#4dc3ff' },
  pastel: { ink: '#c8a2ff', white: '#ffc6d9', yellow: '#ffe08a', red: '#ffadad', blue: '#a0d8ff' },
  nature: { ink: '#4c8c3a', white: '#6b8e23', yellow: '#e0a526', red: '#c8553d', blue: '#3a7ca5' },
  travel: { ink: '#d94f30', white: '#2a4d8f', yellow: '#e0a526', red: '#c8102e', blue: '#1e5aa8' },
  recipe: { ink: '#e5484d', white: '#2f855a', yellow: '#f5a524', red: '#d62828', blue: '#2f6fd6' },
  planner: { ink: '#ff8fab', white: '#6c8cff', yellow: '#ffd23f', red: '#ff6b6b', blue: '#4d9bff' },
  credits: { ink: '#d8b46a', white: '#e9e4d8', yellow: '#ffd23f', red: '#c0392b', blue: '#7fa7d9' },
};

export function setKey<Theme extends SetTheme>(k: MotionKit, theme: Theme): SetKey<Theme> {
  return SET_KEYS[theme][themeId(k)];
}
