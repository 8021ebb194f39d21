// Makes the small control that appears after a request, with which the user adjusts what has just changed or sets what
// the request could only name.
import type { BrandPlacement, Color } from '#shared/project/project-types.ts';
import type { SayStep } from '#shared/say-types.ts';
import { ADJUST_TEXTS } from './ko-say.ts';
import { MOVE } from './read/read-texts.ts';
import { findTargets, isTextTarget } from './read/targets.ts';
import { anyOf, words } from './read/word-list.ts';
import { has, LOWER, RAISE } from './read/words.ts';
import { type SayFacts, titlePercentOf } from './say-facts.ts';

const ROWS = ['top', 'middle', 'bottom'] as const;
const COLUMNS = ['left', 'center', 'right'] as const;
/** The frame is divided into nine cells. */
export type Cell = `${(typeof ROWS)[number]}-${(typeof COLUMNS)[number]}`;
export const CELLS = ROWS.flatMap((row) => COLUMNS.map((column): Cell => `${row}-${column}`));

type TextTarget = 'title' | 'caption';
export type SayAdjust =
  | { kind: 'size'; target: TextTarget }
  | { kind: 'speed'; target: 'clip' }
  | { kind: 'color'; target: TextTarget; want?: Color }
  | { kind: 'position'; target: 'caption' | 'brand' | 'element'; id?: string; want?: Cell };

const NAMED_COLORS: [Color, RegExp][] = [
  ['yellow', words`노[란랑랗], yellow`],
  ['#ff4b3e', words`빨[간강갛], 붉, red`],
  ['cyan', words`하늘색, 민트, cyan`],
  ['blue', words`파[란랑랗], blue`],
  ['green', words`초록, 녹색, 연두, green`],
  ['orange', words`주황, 오렌지, orange`],
  ['#ff9ec4', words`분홍, 핑크, pink`],
  ['#b79bff', words`보라색, 보라로, purple`],
  ['white', words`하[얀양얗], 흰, white`],
  ['ink', words`검[은정], 까[만맣], black`],
];
const COLOR = anyOf(words`(?<![어검])색, 컬러, colou?r`, ...NAMED_COLORS.map(([, pattern]) => pattern));
/** Phrases about the colour of something other than the letters. */
const OTHER_COLOR = words`
  배경, 테두리, 외곽선, 그림자, 박스, 상자, 강조, 단어
  background, outline, shadow, box, word
`;
const BRAND = words`로고, 브랜드, 워터마크, 채널 (이름|명), logo, brand, watermark`;
const NO_MOVE = words`영상, 화면을, 컷, 소리, 음악, 볼륨, 속도, video, cut, sound, music, volume, speed`;
const LAYER_WORDS: Record<string, RegExp> = {
  image: words`사진, 그림, 이미지, 스티커, picture, image, sticker`,
  text: words`글자, 글씨, 텍스트, text`,
};
const WAYS = {
  top: anyOf(words`위(?!치), 상단, top`, RAISE),
  bottom: anyOf(words`아래, 밑, 하단, bottom`, LOWER),
  left: words`왼, 좌측, left`,
  right: words`오른, 우측, right`,
  middle: words`가운데, 중앙, middle, cent(er|re)`,
};

const third = (share: number) => (share < 1 / 3 ? 0 : share > 2 / 3 ? 2 : 1);
const cellAt = ({ x, y }: { x: number; y: number }): Cell => `${ROWS[third(y)]}-${COLUMNS[third(x)]}`;

/** Returns the cell that a text names. A row or column that it doesn't name stays as it is. */
function namedCell(text: string, from: string): Cell {
  const row = (['top', 'bottom'] as const).find((way) => has(text, WAYS[way]));
  const column = (['left', 'right'] as const).find((way) => has(text, WAYS[way]));
  const [rowNow, columnNow] = has(text, WAYS.middle) ? ['middle', 'center'] : from.split('-');
  return `${row ?? rowNow}-${column ?? columnNow}` as Cell;
}

const BRAND_HOMES: Record<string, BrandPlacement> = {
  'square-title': 'top-center',
  'bottom-info': 'top-right',
  'top-gradient': 'bottom-center',
};
export const BRAND_CELLS: readonly Cell[] = [
  'top-left',
  'top-center',
  'top-right',
  'bottom-left',
  'bottom-center',
];

function brandPlaceOf({ brandLayout, brandPlacement = 'auto', brandWide }: SayFacts): string {
  const home = BRAND_HOMES[brandLayout ?? ''] ?? 'top-left';
  const place =
    brandPlacement !== 'auto' ? brandPlacement : brandWide && home.startsWith('top') ? 'top-right' : home;
  return brandLayout === 'bottom-info' && place.startsWith('bottom') ? 'top-right' : place;
}

function positionTarget(text: string, facts: SayFacts): SayAdjust | null {
  const picked = facts.layers.find(({ selected }) => selected);
  if (has(text, BRAND) && facts.brandMark && !picked) {
    const want = namedCell(text, brandPlaceOf(facts));
    return BRAND_CELLS.includes(want) ? { kind: 'position', target: 'brand', want } : null;
  }
  const named = facts.layers.filter(({ kind }) => LAYER_WORDS[kind] && has(text, LAYER_WORDS[kind]));
  const layer = picked ?? (named.length === 1 ? named[0] : undefined);
  return layer
    ? { kind: 'position', target: 'element', id: layer.id, want: namedCell(text, cellAt(layer)) }
    : null;
}

export function sayAdjustTarget(step: SayStep, facts: SayFacts): SayAdjust | null {
  const shown = {
    title: facts.titleLook !== null && facts.titleLines.length > 0,
    caption: facts.captionShown,
  };
  if (step.intent === 'title-size') return shown.title ? { kind: 'size', target: 'title' } : null;
  if (step.intent === 'caption-size') return shown.caption ? { kind: 'size', target: 'caption' } : null;
  if (step.intent === 'caption-move') return shown.caption ? { kind: 'position', target: 'caption' } : null;
  if (step.intent === 'speed') return { kind: 'speed', target: 'clip' };
  if (step.intent !== 'unknown' || (step.args.reason && step.args.reason !== 'decor')) return null;
  const { text, near } = step;
  const named = findTargets(text).targets.find(isTextTarget);
  if (has(text, COLOR) && !has(text, OTHER_COLOR)) {
    const target = near === 'title' || near === 'caption' ? near : named;
    if ((target !== 'title' && target !== 'caption') || !shown[target]) return null;
    // Example: 「하얀색인데 안 보여, 까만색으로」
    const colors = NAMED_COLORS.filter(([, pattern]) => has(text, pattern));
    const wished = colors.find(([, { source }]) => new RegExp(`(?:${source})색?으?로`).test(text));
    const want = (wished ?? colors[0])?.[0];
    return { kind: 'color', target, ...(want && { want }) };
  }
  const moves = has(text, MOVE, RAISE, LOWER, /으?로/g) && has(text, ...Object.values(WAYS));
  return moves && !has(text, NO_MOVE) && !/자막|제목|caption|subtitle|title/i.test(text)
    ? positionTarget(text, facts)
    : null;
}

interface AdjustValue {
  value: string | number | null;
  label: string;
}

export function sayAdjustValue(adjust: SayAdjust, facts: SayFacts): AdjustValue {
  if (adjust.kind === 'speed') return { value: facts.speed, label: `${facts.speed}×` };
  if (adjust.kind === 'color') {
    const value = adjust.target === 'title' ? facts.titleColor : facts.captionColor;
    return {
      value,
      label: value ? (ADJUST_TEXTS.colors[value] ?? ADJUST_TEXTS.ownColor) : ADJUST_TEXTS.automatic,
    };
  }
  if (adjust.kind === 'size') {
    const { titleLook, captionScale } = facts;
    if (adjust.target === 'caption')
      return { value: captionScale, label: `${Math.round(captionScale * 100)}%` };
    if (titleLook?.fit) return { value: 'fit', label: ADJUST_TEXTS.fit };
    const percent = titleLook ? titlePercentOf(titleLook) : 100;
    return { value: percent, label: `${percent}%` };
  }
  if (adjust.target === 'brand') {
    const { brandPlacement: value = 'auto' } = facts;
    return { value, label: ADJUST_TEXTS.cells[value] ?? ADJUST_TEXTS.automatic };
  }
  const place =
    adjust.target === 'caption'
      ? { x: 0.5, y: facts.captionY / 100 }
      : facts.layers.find(({ id }) => id === adjust.id);
  const value = place ? cellAt(place) : null;
  return { value, label: ADJUST_TEXTS.cells[value ?? ''] ?? '' };
}

/** A position in the undo history. */
export interface StepAt {
  depth: number;
  key: string | null;
}

export interface AdjustedTurn {
  id: string;
  clipId: string;
  state: string;
  undoKey?: string | null;
  adjust?: SayAdjust | null;
  stepAt?: StepAt;
}

/**
 * The control belongs to the last request and shows until something else is edited. Its changes are sent under `key`,
 * so that they form one undo step.
 */
export function sayAdjustChip(
  turns: readonly AdjustedTurn[],
  clipId: string | undefined,
  latest: StepAt,
): { adjust: SayAdjust; key: string } | null {
  const turn = turns.at(-1);
  if (!turn?.adjust || turn.clipId !== clipId || (turn.state !== 'done' && turn.state !== 'unknown'))
    return null;
  const key = turn.undoKey ?? `say:adjust:${turn.id}`;
  const isUnmoved = !turn.undoKey && latest.depth === turn.stepAt?.depth && latest.key === turn.stepAt.key;
  return latest.key === key || isUnmoved ? { adjust: turn.adjust, key } : null;
}
