// Ready-made looks for titles. One replaces fonts, colours, effects and size, and keeps the words and their place.

import { same } from '#shared/project/checks/fields.ts';
import type { Patch } from '#shared/project/edit-commands.ts';
import {
  type Layout,
  type TextPositionPreset,
  TITLE_SIZE_PERCENT,
  type TitleBlock,
} from '#shared/project/project-types.ts';

/** The fields that a look controls. Those that it doesn't set are removed. */
const LOOK_FIELDS = [
  'fontPreset',
  'fontFamily',
  'line1FontPreset',
  'line2FontPreset',
  'line3FontPreset',
  'line1Color',
  'line2Color',
  'line3Color',
  'line1Size',
  'line2Size',
  'line3Size',
  'background',
  'boxOn',
  'boxColor',
  'line2BoxColor',
  'outline',
  'outline2',
  'outline3',
  'glow',
  'shadow',
  'shadowBlur',
  'letterSpacing',
  'lineSpacing',
  'fit',
  'bold',
  'italic',
  'underline',
] as const satisfies (keyof TitleBlock)[];

/** `scale` compensates for fonts that look smaller or larger at the same size. */
type LookTitle = Partial<Pick<TitleBlock, (typeof LOOK_FIELDS)[number] | 'scale'>>;

const LOOKS = {
  plain: { fontPreset: 'pretendard-black', line1Color: 'white', line2Color: 'yellow' },
  tag: {
    fontPreset: 'pretendard-black',
    line1Color: 'white',
    line2Color: 'white',
    background: 'box',
    boxOn: 'line1',
    boxColor: '#e0452f',
    lineSpacing: 12,
  },
  boxes: {
    fontPreset: 'gothic-a1',
    line1Color: 'ink',
    line2Color: 'ink',
    background: 'box',
    boxColor: 'white',
    line2BoxColor: 'yellow',
    lineSpacing: 12,
  },
  bar: { fontPreset: 'gothic-a1', line1Color: 'white', line2Color: 'yellow', background: 'top-bar' },
  heavy: {
    fontPreset: 'black-han',
    line1Color: 'white',
    line2Color: 'yellow',
    outline: { color: 'ink', width: 9 },
    lineSpacing: 8,
  },
  wide: { fontPreset: 'black-han', line1Color: 'white', line2Color: 'yellow', fit: true },
  rings: {
    fontPreset: 'do-hyeon',
    line1Color: 'yellow',
    line2Color: 'white',
    outline: { color: 'ink', width: 7 },
    outline2: { color: 'white', width: 6 },
    lineSpacing: 16,
  },
  neon: {
    fontPreset: 'do-hyeon',
    line1Color: 'white',
    line2Color: 'white',
    glow: { color: '#ff3fa4', width: 14 },
    lineSpacing: 20,
  },
  round: {
    fontPreset: 'jua',
    line1Color: 'white',
    line2Color: '#ffb3c7',
    shadow: { color: 'ink', depth: 6 },
    shadowBlur: 8,
  },
  steps: {
    line1FontPreset: 'pretendard-light',
    line2FontPreset: 'pretendard-black',
    line1Color: 'white',
    line2Color: 'white',
    scale: 110,
  },
  serif: { fontPreset: 'nanum-myeongjo', line1Color: 'white', line2Color: '#f2d9a6', letterSpacing: 2 },
  pen: { fontPreset: 'nanum-pen', line1Color: 'white', line2Color: '#ffe27a', scale: 160, lineSpacing: 24 },
  plump: {
    fontFamily: 'Bagel Fat One',
    line1Color: 'white',
    line2Color: '#ffc83d',
    outline: { color: '#4a2410', width: 8 },
    scale: 125,
  },
  doodle: { fontFamily: 'Gaegu', line1Color: 'white', line2Color: '#9be8c4', lineSpacing: 20 },
  brush: {
    fontFamily: 'Nanum Brush Script',
    line1Color: 'white',
    line2Color: '#ff8a70',
    scale: 135,
    lineSpacing: 12,
  },
} as const satisfies Record<string, LookTitle>;

/** Catalogue ids of the fonts that must be downloaded. */
const CATALOG_IDS: Record<string, string> = {
  'Bagel Fat One': 'bagelfatone',
  Gaegu: 'gaegu',
  'Nanum Brush Script': 'nanumbrushscript',
};

export type TitleLookId = keyof typeof LOOKS;

export interface TitleLook {
  id: TitleLookId;
  patch: Patch<TitleBlock>;
  font?: { id: string; family: string };
}

export const TITLE_LOOKS: readonly TitleLook[] = Object.entries(LOOKS).map(([id, look]) => ({
  id: id as TitleLookId,
  patch: { ...Object.fromEntries([...LOOK_FIELDS, 'scale'].map((field) => [field, undefined])), ...look },
  ...('fontFamily' in look && { font: { id: CATALOG_IDS[look.fontFamily]!, family: look.fontFamily } }),
}));

/** The values used for fields that a title doesn't set. */
const UNSAID: LookTitle = { fontPreset: 'pretendard-black', line1Color: 'white', line2Color: 'yellow' };

/** Returns the look that the title matches, in any size; null after any other change. */
export function titleLookOf(title: TitleBlock): TitleLookId | null {
  const saysOf = (look: Partial<TitleBlock>, field: (typeof LOOK_FIELDS)[number]) =>
    (look[field] === 'none' ? undefined : look[field]) || UNSAID[field];
  const found = Object.entries(LOOKS).find(([, look]) =>
    LOOK_FIELDS.every((field) => same(saysOf(title, field), saysOf(look, field))),
  );
  return (found?.[0] as TitleLookId | undefined) ?? null;
}

/** Whether the title is switched on and has text. */
export function isTitleShown(title: TitleBlock | undefined): boolean {
  return title?.mode !== 'none' && Boolean(title?.line1?.trim() || title?.line2?.trim());
}

// ── Where the title stands ──────────────────────────────────────────────────────────────────────────────

export const TITLE_SPOTS = {
  top: 'title-top-caption-bottom',
  middle: 'title-middle-caption-bottom',
  bottom: 'title-bottom-caption-top',
} as const satisfies Record<string, TextPositionPreset>;

export type TitleSpot = keyof typeof TITLE_SPOTS;

/** The layout `bottom-info` shows its video at the top, so a title there can only be lower. */
export const titleSpotsIn = (layout: Layout | undefined) =>
  (Object.keys(TITLE_SPOTS) as TitleSpot[]).filter((spot) => spot !== 'top' || layout !== 'bottom-info');

export function titleSpotOf(preset: TextPositionPreset | undefined, layout: Layout | undefined): TitleSpot {
  if (preset === 'title-middle-caption-bottom') return 'middle';
  const isLow = preset === 'bottom-info' || preset === 'title-bottom-caption-top';
  return isLow || layout === 'bottom-info' ? 'bottom' : 'top';
}

// ── How large it is ─────────────────────────────────────────────────────────────────────────────────────

export const TITLE_SCALE = { min: 50, max: 200 } as const;

/** Parses a typed size in percent. Returns null for an invalid one. */
export function readTitleSize(text: string): number | null {
  const size = /^\s*\d{2,3}\s*%?\s*$/.test(text) ? Number.parseInt(text, 10) : Number.NaN;
  return size >= TITLE_SCALE.min && size <= TITLE_SCALE.max ? size : null;
}

/** The size in percent, however it was set. */
export function titleSizeOf({ scale, size = 'normal' }: TitleBlock): number {
  return scale ?? TITLE_SIZE_PERCENT[size];
}
