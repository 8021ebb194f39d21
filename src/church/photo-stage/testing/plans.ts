/** Makes small plans for tests. */
import { buildStage } from '../builder/build-stage.ts';
import { FULL_BOARD } from '../kit/board.ts';
import type {
  PartId,
  StageMedia,
  StagePlan,
  StageScene,
  StageText,
  TextRole,
  ThemeTokens,
} from '../plan/stage-plan.ts';
import { allNodes } from '../stage-nodes.ts';

/**
 * Shares of the film's size, not pixels: in a film of 1080 by 1920 this cell is 864 wide and 960
 * high.
 */
export const WINDOW = { x: 0.1, y: 0.25, w: 0.8, h: 0.5 };
export const FULL_FRAMES = { '9:16': FULL_BOARD, '16:9': FULL_BOARD };
export const DARK = {
  label: '',
  paper: '#1F2924',
  ink: '#F0E8D8',
  accent: '#CDAE72',
  deep: '#000000',
  photo: 'none',
} as const;

/**
 * The only palette is `DARK` with a light paper and with the paper colour of `DARK` as its ink.
 * The other colours are the same.
 */
export const THEME: ThemeTokens = {
  palettes: [{ ...DARK, paper: '#F1E9DA', ink: '#1F2924' }],
  fonts: { big: 'Pretendard', small: 'Gowun Batang' },
  sizes: { big: 96, mid: 56, small: 40, micro: 30 },
  decor: { grain: null, frame: 'thin-white', light: 'none', vignette: 0 },
  feel: 'lively',
  frameRect: { '9:16': WINDOW, '16:9': WINDOW },
  zoom: 1.08,
  transitions: { flow: 'dissolve' },
};

/**
 * The id `a` is the only one for which `built` supplies an asset.
 */
export const photo = (more: Partial<StageMedia> = {}): StageMedia => ({
  id: 'a',
  kind: 'photo',
  rect: WINDOW,
  ...more,
});

/** Uses each text's role as its key. */
export const texts = (byRole: Partial<Record<TextRole, string>>): StageText[] =>
  Object.entries(byRole).map(([role, text]) => ({ key: role, role: role as TextRole, text, unit: 'word' }));

/**
 * `start` is also used as the index, so a scene at 0.1 has index 0.1 unless `more` sets another.
 * Only the three parts listed below get a photo by default, and `media` in `more` replaces it.
 */
export function scene(part: PartId, start: number, more: Partial<StageScene> = {}): StageScene {
  const media = ['single', 'bleed', 'open-photo'].includes(part) ? [photo()] : [];
  return {
    index: start,
    part,
    start,
    seconds: 3,
    enter: 'dissolve',
    enterSeconds: 0.8,
    media,
    texts: [],
    ...more,
  };
}

export function planOf(
  scenes: StageScene[],
  theme: Partial<ThemeTokens> = {},
  more: Partial<StagePlan> = {},
): StagePlan {
  const size = { aspect: '9:16' as const, width: 1080, height: 1920 };
  // The theme is merged one level deep, so a test that changes one of the `sizes` must give all of
  // them. `total` stays 16 whatever the scenes add up to, unless `more` overrides it.
  return { v: 1, ...size, seed: 1, theme: { ...THEME, ...theme }, total: 16, scenes, fixed: [], ...more };
}

/** Builds a plan, and returns functions to examine the result. */
export function built(...given: Parameters<typeof planOf>) {
  const stage = buildStage(planOf(...given), { a: { photo: 'a.jpg' } });
  // Searches the children too, and returns undefined for an unknown key, which makes `style`
  // throw.
  const node = (key: string) => allNodes(stage.nodes).find((each) => each.key === key);
  return {
    ...stage,
    node,
    style: (key: string) => node(key)!.style,
    /** Returns a node's tweens, each as "property from>to at+length". */
    moves: (key: string) =>
      stage.tweens
        .filter((each) => each.key === key)
        .map(({ prop, from, to, at, dur }) => `${prop} ${from}>${to} ${at}+${dur}`),
  };
}
