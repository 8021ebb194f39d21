/**
 * A ranking with one rounded bar for each item. The bars grow one after another, from first place down, and contain the
 * texts.
 */
import { assColorHex, colorLuminance, getAssColor, getAssOverrideColor } from '#ass/ass-colour.ts';
import { styleLine } from '#ass/ass-lines.ts';
import { dialogueLine, escapeAssText } from '#ass/ass-text.ts';
import { bigTextWidth } from '#motion/kit/font-widths.ts';
import { clamp, groupedText } from '#shared/numbers.ts';
import { RANK_GAP, RANK_ROW, RANK_WIDTH } from '#shared/project/layers/layer-kinds.ts';
import { MAX_RANK_LABEL, type RankLayer } from '#shared/project/project-types.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { type DrawnLayer, LAYER_STYLE_COLOURS, TOP_ASS_LAYER } from './drawn-layer.ts';

/** Positions of a name's start and a value's end, in shares of the bar's height. */
const LABEL_AT = 1.05;
const END_MARGIN = 0.36;

const GROW_MS = 420;
const STAGGER_MS = 140;
const VALUE_FADE_MS = 160;
const FADE_OUT = '\\fad(0,200)';
const RANK_STYLE_NAME = 'RankBoard';

/** Minimum length of a bar, as a share of the longest. Without values, each place is shorter by the same amount. */
const SHORTEST_BAR = 0.34;
const PLACE_STEP = 0.12;

/**
 * Returns the bars' lengths. `needs` is the share that each bar's texts require. When one requires more, all bars grow,
 * so that their order remains visible.
 */
function rankBarShares(items: RankLayer['items'], needs: readonly number[]): number[] {
  const top = Math.max(0, ...items.map(({ value }) => value ?? 0));
  const shares = items.map(({ value = -1 }, place) =>
    clamp(value >= 0 && top > 0 ? value / top : 1 - PLACE_STEP * place, SHORTEST_BAR, 1),
  );
  const lifts = shares.map((share, place) => (share < 1 ? (needs[place]! - share) / (1 - share) : 0));
  const lift = clamp(Math.max(...lifts), 0, 1);
  return shares.map((share) => share + lift * (1 - share));
}

function pillPath(width: number, height: number): string {
  const h = Math.round(height);
  const w = Math.max(h, Math.round(width));
  const r = Math.round(h / 2);
  const k = Math.round(r * 0.5523);
  return [
    `m ${r} 0 l ${w - r} 0`,
    `b ${w - r + k} 0 ${w} ${r - k} ${w} ${r} b ${w} ${r + k} ${w - r + k} ${h} ${w - r} ${h}`,
    `l ${r} ${h}`,
    `b ${r - k} ${h} 0 ${r + k} 0 ${r} b 0 ${r - k} ${r - k} 0 ${r} 0`,
  ].join(' ');
}

/** Shortens a name without splitting an emoji. */
const shortLabel = (label: string) => label.slice(0, MAX_RANK_LABEL).replace(/[\ud800-\udbff]$/, '');

const fadeIn = (from: number, to: number) => `\\alpha&HFF&\\t(${from},${to},\\alpha&H00&)`;

/** Seconds until the last value has faded in. */
const rankBoardSettle = ({ items }: RankLayer) =>
  ((items.length - 1) * STAGGER_MS + GROW_MS + VALUE_FADE_MS) / 1000;

export function rankBoardEvents(
  layer: RankLayer,
  playRes: PlayRes,
  family: string,
  widthOf: (text: string, size: number) => number = bigTextWidth,
): DrawnLayer {
  const { items, color = 'yellow' } = layer;
  const [row, gap, full] = [RANK_ROW * playRes.x, RANK_GAP * playRes.x, RANK_WIDTH * playRes.x];
  const [x0, y0] = [Math.round(layer.x * playRes.x), Math.round(layer.y * playRes.y)];
  const size = Math.round(row * 0.46);
  const isLight = colorLuminance(assColorHex(getAssColor(color))!) > 0.5;
  const ink = getAssOverrideColor(isLight ? 'ink' : 'white');
  const rows = items.map(({ label, value }) => {
    const [name, number] = [shortLabel(label), value === undefined ? '' : groupedText(value)];
    const beside = row * (LABEL_AT + END_MARGIN) + (number ? widthOf(number, size) + 0.4 * row : 0);
    const nameSize = Math.min(size, Math.floor((size * (full - beside)) / widthOf(name, size)));
    return { name, number, nameSize, need: (beside + widthOf(name, nameSize)) / full };
  });
  const shares = rankBarShares(
    items,
    rows.map(({ need }) => need),
  );

  const texts = rows.flatMap(({ name, number, nameSize }, place) => {
    const top = Math.round(y0 + place * (row + gap));
    const bar = full * shares[place]!;
    const at = STAGGER_MS * place;
    const grown = at + GROW_MS;
    const inside = (an: number, x: number, bold: string, entry: string, text: string, px = size) =>
      `{\\an${an}\\pos(${Math.round(x0 + x)},${Math.round(top + row / 2)})\\fs${px}${bold}\\c${ink}${entry}${FADE_OUT}}${text}`;
    const grow = `\\fscx0\\t(${at},${grown},\\fscx100)`;
    const reveal = fadeIn(at + GROW_MS / 2, grown);
    const lines = [
      `{\\an7\\pos(${x0},${top})\\p1\\c${getAssOverrideColor(color)}${grow}${FADE_OUT}}${pillPath(bar, row)}{\\p0}`,
      inside(4, row * 0.42, '\\b1', reveal, String(place + 1)),
      inside(4, row * LABEL_AT, '', reveal, escapeAssText(name), nameSize),
    ];
    if (!number) return lines;
    // The value appears late, because it would otherwise float beside its growing bar.
    return [
      ...lines,
      inside(6, bar - row * END_MARGIN, '\\b1', fadeIn(grown, grown + VALUE_FADE_MS), number),
    ];
  });
  return {
    styles: [
      styleLine({
        ...LAYER_STYLE_COLOURS,
        name: RANK_STYLE_NAME,
        font: family,
        size,
        bold: -1,
        alignment: 7,
      }),
    ],
    events: texts.map((text) =>
      dialogueLine({ layer: TOP_ASS_LAYER, start: layer.from, end: layer.to, style: RANK_STYLE_NAME, text }),
    ),
    settle: rankBoardSettle(layer),
  };
}
