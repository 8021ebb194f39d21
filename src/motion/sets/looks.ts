/** Defines the panel and the fonts of each set theme. Lengths are in units. */

import type { SetKind, SetTheme } from '../catalogue.ts';
import { FONTS, INFO_FONTS } from '../style/index.ts';

/**
 * The values written out here are ASS \fn tags, and the family name in such a tag must match an
 * installed font, or the renderer falls back to another face and the measured text widths no
 * longer fit what is drawn. The table of looks takes its fonts from here, and the film and
 * magazine painters also use F directly for small lettering that is not a row of the layout.
 */
export const F = {
  black: FONTS.heavy,
  bold: INFO_FONTS.body,
  light: INFO_FONTS.light,
  gothic: '\\fnGothic A1 ExtraBold',
  gothicB: '\\fnGothic A1',
  serif: FONTS.serif,
  jua: FONTS.round,
  dot: '\\fnDo Hyeon',
  han: FONTS.big,
};
/**
 * Taken out of F so that the table can name a font in one word. A font added to F has to be added
 * here too before a look can use it in this short form.
 */
const { black, bold, light, gothic, gothicB, serif, jua, dot, han } = F;

/**
 * A role ties together the font entry of a look, the rows that rowsOf picks out of a box, and the
 * writers that a painter hands to writeRows. A look must give a font for all six roles, even
 * though an intro may have just a kicker and a title.
 */
export type SetRole = 'kicker' | 'head' | 'title' | 'sub' | 'cta' | 'item';

/**
 * The track is a factor and not a length. The clean kicker has size 30 and track 0.32, which puts
 * 9.6 units between letters, while its title has 94 and -0.03, which pulls them 2.82 units closer.
 * The layout may lower the track: a Korean kicker on noir gets 0.2 instead of the 0.42 given here.
 */
export type SetFont = readonly [tag: string, size: number, track: number];

/**
 * The layout reads these values and turns them into a box with placed rows, and the painter then
 * gets that box and not the look. Painters still depend on the numbers, because they draw frames,
 * bars and bullets in the space that pad, out and indent keep free. A change here therefore needs
 * a look at the painter of the same theme.
 */
export interface SetLook {
  /** Width of the panel as a share of the frame's width, and its maximum. */
  share: number;
  /**
   * The smaller of the two widths wins. With a share of 0.8 and a cap of 880, a frame 1080 wide
   * gives 864, and a frame 1920 wide gives 880 because 1536 is over the cap.
   */
  cap: number;
  /**
   * The order is left, top, right, bottom, which differs from CSS. The padding also holds fixed
   * decorations: film keeps 132 at the top and bottom for strips that are 96 high, and magazine
   * keeps 130 at the top for a masthead whose lower rule lies at 88.
   */
  pad: readonly [left: number, top: number, right: number, bottom: number];
  /** Space that decorations need outside the panel, on each side. */
  out: readonly [x: number, y: number];
  /**
   * Decides what the x of a row means: its middle for 'center', its left edge for 'left'. Some
   * painters rely on one of them. The clean kicker subtracts half the row's width to place its
   * dot, and the magazine kicker puts its square at x itself, so switching this value alone would
   * misplace them.
   */
  align: 'left' | 'center';
  /**
   * Separate from align, so that a centred title can stand above a list with an even left edge. In
   * the table, themes with centred items have an indent of 0, and those with items on the left
   * keep a positive indent for the number or bullet.
   */
  itemAlign: 'left' | 'center';
  /** Space before an item's text for its number or bullet. */
  indent: number;
  /** Line height of an item as a share of its font size. */
  itemLH: number;
  /** Small headings for layers that have none of their own. */
  kicker: Record<SetKind, string>;
  /** Letter spacing is a share of the font size. */
  font: Record<SetRole, SetFont>;
  /** Set when the panel is as wide as the frame, whatever the layer's x. */
  full?: true;
  /** Set when short items may be placed in two columns. */
  cols?: 2;
  /** The title of an outro stays on one row down to this share of its font size. */
  outroOne?: number;
}

/**
 * The type makes the compiler demand a complete look for each SetTheme. The kicker texts are
 * defaults: an emptied kicker field removes the row instead of bringing the default back. The
 * sizes are those before fitting, since the layout shrinks a panel that is too tall for its frame.
 * A theme with outroOne, such as news at 0.8, may reduce an outro title of size 104 to 83.2 to
 * keep it on one row before it breaks the title.
 */
export const LOOKS: Readonly<Record<SetTheme, SetLook>> = {
  clean: {
    share: 0.8,
    cap: 880,
    pad: [76, 70, 76, 86],
    out: [0, 34],
    align: 'center',
    itemAlign: 'left',
    indent: 72,
    itemLH: 1.62,
    kicker: { intro: 'EPISODE', chapter: 'CHAPTER', board: 'SUMMARY', outro: 'THANK YOU' },
    font: {
      kicker: [bold, 30, 0.32],
      title: [black, 94, -0.03],
      sub: [light, 50, -0.01],
      head: [light, 180, -0.04],
      item: [bold, 54, -0.02],
      cta: [bold, 46, 0],
    },
  },
  noir: {
    share: 1,
    cap: 4000,
    pad: [90, 96, 90, 96],
    out: [0, 0],
    align: 'center',
    itemAlign: 'center',
    indent: 0,
    itemLH: 1.6,
    full: true,
    kicker: { intro: 'CASE FILE', chapter: 'SCENE', board: 'EVIDENCE', outro: 'TO BE CONTINUED' },
    font: {
      kicker: [bold, 36, 0.42],
      title: [black, 118, 0.06],
      sub: [light, 58, 0.14],
      head: [black, 230, 0.02],
      item: [bold, 64, 0.04],
      cta: [bold, 52, 0.18],
    },
  },
  neon: {
    share: 0.82,
    cap: 900,
    pad: [84, 84, 84, 84],
    out: [40, 40],
    align: 'center',
    itemAlign: 'center',
    indent: 0,
    itemLH: 1.62,
    kicker: { intro: 'OPEN', chapter: 'NO.', board: 'MENU', outro: 'GOOD NIGHT' },
    font: {
      kicker: [jua, 40, 0.3],
      title: [jua, 96, 0.02],
      sub: [jua, 52, 0.04],
      head: [jua, 170, 0.04],
      item: [jua, 56, 0.04],
      cta: [jua, 48, 0.04],
    },
  },
  film: {
    share: 0.86,
    cap: 920,
    pad: [90, 132, 90, 132],
    out: [0, 24],
    align: 'center',
    itemAlign: 'center',
    indent: 0,
    itemLH: 1.6,
    kicker: { intro: '— MEMORIES —', chapter: 'SCENE', board: 'REEL', outro: 'FIN' },
    font: {
      kicker: [serif, 32, 0.3],
      title: [serif, 88, 0.02],
      sub: [serif, 48, 0.04],
      head: [serif, 160, 0.02],
      item: [serif, 52, 0.04],
      cta: [serif, 46, 0.04],
    },
  },
  notebook: {
    share: 0.84,
    cap: 900,
    pad: [138, 96, 70, 66],
    out: [10, 46],
    align: 'left',
    itemAlign: 'left',
    indent: 56,
    itemLH: 1.5,
    kicker: { intro: '공부 일기', chapter: 'PAGE', board: 'TO DO', outro: '오늘의 기록 끝' },
    font: {
      kicker: [jua, 34, 0],
      title: [jua, 90, 0],
      sub: [jua, 52, 0],
      head: [jua, 150, 0],
      item: [jua, 56, 0],
      cta: [jua, 48, 0],
    },
  },
  chalk: {
    share: 0.84,
    cap: 920,
    pad: [88, 80, 88, 96],
    out: [34, 34],
    align: 'center',
    itemAlign: 'left',
    indent: 60,
    itemLH: 1.58,
    kicker: { intro: '오늘의 수업', chapter: '단원', board: '판서 정리', outro: '수업 끝' },
    font: {
      kicker: [jua, 40, 0.06],
      title: [jua, 96, 0],
      sub: [jua, 54, 0],
      head: [jua, 170, 0],
      item: [jua, 58, 0],
      cta: [jua, 50, 0],
    },
  },
  magazine: {
    share: 0.86,
    cap: 940,
    pad: [70, 130, 70, 120],
    out: [0, 34],
    align: 'left',
    itemAlign: 'left',
    indent: 74,
    itemLH: 1.55,
    cols: 2,
    kicker: { intro: 'COVER STORY', chapter: 'FEATURE', board: 'CONTENTS', outro: 'NEXT ISSUE' },
    font: {
      kicker: [bold, 30, 0.3],
      title: [serif, 108, -0.02],
      sub: [light, 50, -0.01],
      head: [serif, 210, -0.04],
      item: [bold, 50, -0.02],
      cta: [bold, 46, 0.02],
    },
  },
  news: {
    share: 0.88,
    cap: 960,
    pad: [214, 44, 48, 64],
    out: [0, 24],
    align: 'left',
    itemAlign: 'left',
    indent: 44,
    itemLH: 1.55,
    outroOne: 0.8,
    kicker: { intro: '오늘의 소식', chapter: '이어서', board: '주요 뉴스', outro: '마치며' },
    font: {
      kicker: [gothic, 40, 0.02],
      title: [gothic, 104, -0.02],
      sub: [bold, 58, -0.01],
      head: [gothic, 118, -0.02],
      item: [bold, 62, -0.02],
      cta: [bold, 54, 0],
    },
  },
  pixel: {
    share: 0.84,
    cap: 900,
    pad: [72, 150, 72, 84],
    out: [26, 50],
    align: 'center',
    itemAlign: 'left',
    indent: 64,
    itemLH: 1.6,
    kicker: { intro: 'PLAYER 1', chapter: 'STAGE', board: 'QUEST', outro: 'GAME CLEAR' },
    font: {
      kicker: [dot, 40, 0.1],
      title: [dot, 96, 0.02],
      sub: [dot, 52, 0.04],
      head: [dot, 180, 0.04],
      item: [dot, 56, 0.02],
      cta: [dot, 48, 0.04],
    },
  },
  pastel: {
    share: 0.8,
    cap: 880,
    pad: [80, 80, 80, 84],
    out: [56, 56],
    align: 'center',
    itemAlign: 'center',
    indent: 0,
    itemLH: 1.9,
    kicker: { intro: 'today ♡', chapter: 'step', board: 'check', outro: 'see you ♡' },
    font: {
      kicker: [jua, 38, 0.08],
      title: [jua, 94, 0],
      sub: [jua, 52, 0],
      head: [jua, 160, 0],
      item: [jua, 52, 0],
      cta: [jua, 48, 0],
    },
  },
  nature: {
    share: 0.8,
    cap: 880,
    pad: [84, 84, 84, 90],
    out: [64, 116],
    align: 'center',
    itemAlign: 'left',
    indent: 66,
    itemLH: 1.6,
    kicker: { intro: 'GREEN DIARY', chapter: 'TRAIL', board: 'PACKING', outro: 'SEE YOU OUTSIDE' },
    font: {
      kicker: [gothic, 30, 0.34],
      title: [gothic, 90, -0.02],
      sub: [gothicB, 50, -0.01],
      head: [gothic, 160, -0.02],
      item: [gothicB, 54, -0.01],
      cta: [gothic, 46, 0],
    },
  },
  travel: {
    share: 0.84,
    cap: 920,
    pad: [84, 96, 84, 128],
    out: [70, 70],
    align: 'center',
    itemAlign: 'left',
    indent: 70,
    itemLH: 1.58,
    kicker: { intro: 'BOARDING PASS', chapter: 'NEXT STOP', board: 'CHECK LIST', outro: 'ARRIVED' },
    font: {
      kicker: [gothic, 30, 0.34],
      title: [han, 96, 0],
      sub: [bold, 50, -0.01],
      head: [han, 150, 0.02],
      item: [bold, 54, -0.02],
      cta: [gothic, 46, 0.02],
    },
  },
  recipe: {
    share: 0.84,
    cap: 920,
    pad: [78, 150, 78, 74],
    out: [40, 96],
    align: 'left',
    itemAlign: 'left',
    indent: 60,
    itemLH: 1.6,
    kicker: { intro: 'Recipe', chapter: 'STEP', board: 'INGREDIENTS', outro: '맛있게 드세요' },
    font: {
      kicker: [jua, 36, 0.08],
      title: [jua, 92, 0],
      sub: [jua, 52, 0],
      head: [jua, 160, 0],
      item: [jua, 56, 0],
      cta: [jua, 48, 0],
    },
  },
  planner: {
    share: 0.84,
    cap: 920,
    pad: [76, 160, 76, 74],
    out: [44, 20],
    align: 'left',
    itemAlign: 'left',
    indent: 74,
    itemLH: 1.62,
    kicker: { intro: 'MY PLAN', chapter: 'THIS WEEK', board: 'TO DO LIST', outro: 'DONE!' },
    font: {
      kicker: [gothic, 36, 0.1],
      title: [gothic, 90, -0.02],
      sub: [gothicB, 50, -0.01],
      head: [gothic, 160, -0.03],
      item: [gothicB, 54, -0.01],
      cta: [gothic, 46, 0],
    },
  },
  credits: {
    share: 0.88,
    cap: 940,
    pad: [40, 84, 40, 84],
    out: [0, 0],
    align: 'center',
    itemAlign: 'center',
    indent: 0,
    itemLH: 1.7,
    outroOne: 0.8,
    kicker: { intro: 'A SHORT FILM', chapter: 'CHAPTER', board: 'CAST & CREW', outro: 'THE END' },
    font: {
      kicker: [serif, 38, 0.42],
      title: [serif, 110, 0.1],
      sub: [serif, 56, 0.08],
      head: [serif, 168, 0.08],
      item: [serif, 60, 0.06],
      cta: [serif, 54, 0.08],
    },
  },
};
