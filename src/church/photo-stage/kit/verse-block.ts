/** Draws a verse with an opening quotation mark above it and its reference below. */
import { clamp, roundTo } from '#shared/numbers.ts';
import type { StageAspect, ThemeTokens } from '../plan/stage-plan.ts';
import { fontValue } from '../stage-fonts.ts';
import type { Drawing, NodeSpec } from '../stage-nodes.ts';
import { boardOf, grownRule, joined, r1, r3, ruleNode, tween } from './board.ts';
import { type SceneContext, sceneText, textsOf } from './scene-context.ts';
import { FLOOR, familyOf, sizeOf, textBlock, wrap } from './text-block.ts';

const [MIN_LEAD, MAX_LEAD] = [1.36, 1.56];
const REFERENCE_ROOM = 120;

export const largestVerseSize = (theme: ThemeTokens) => Math.round(1.5 * sizeOf(theme, 'mid'));

export function verseRoom(theme: ThemeTokens, aspect: StageAspect, hasReference: boolean) {
  const { width, height } = boardOf(aspect);
  const wide = aspect === '16:9';
  const top = (wide ? 0.12 : 0.15) * height;
  // The candles take up the lowest 30 % of the board.
  const floor = (theme.decor?.light === 'candle' ? 0.7 : 0.9) * height;
  const markSize = wide ? 180 : 220;
  const room = floor - top - 0.62 * markSize - (hasReference ? REFERENCE_ROOM : 0);
  return { column: wide ? r1(0.62 * width) : width - 168, top, markSize, room };
}

/**
 * Returns the largest size at which a verse fits. A verse that is too tall even at the smallest size is laid out
 * anyway.
 */
export function fitVerse(
  given: string,
  theme: ThemeTokens,
  { column, room }: { column: number; room: number },
) {
  function shrunk(text: string) {
    for (let size = largestVerseSize(theme); ; size = Math.max(FLOOR.mid, size - 2)) {
      const lines = wrap(text, size, column, 'line').length;
      const fits = lines * size * MIN_LEAD <= room;
      const lead = roundTo(clamp(room / Math.max(1, lines * size), MIN_LEAD, MAX_LEAD), 2);
      if (fits || size <= FLOOR.mid) return { text, size, lines, lead, fits };
    }
  }
  const asWritten = shrunk(given);
  // With many short line breaks by the user, the verse would get too tall. They are then removed, so that the lines use
  // the whole width.
  return asWritten.fits || !given.includes('\n') ? asWritten : shrunk(given.replaceAll('\n', ' '));
}

/** Returns a verse as it is drawn. `y` is the top of its opening mark. */
export function placeVerse(given: string, theme: ThemeTokens, aspect: StageAspect, hasReference: boolean) {
  const space = verseRoom(theme, aspect, hasReference);
  const verse = fitVerse(given, theme, space);
  const free = space.room - verse.lines * r1(verse.size * verse.lead);
  return { ...space, ...verse, y: r1(space.top + Math.max(0, free / 2)) };
}

/** The line above the reference opens when the verse has appeared, but at `refLatest` at the latest. */
export function verseBlock(ctx: SceneContext, at: number, refLatest: number): Drawing {
  const { key, theme, palette, width } = ctx;
  const [source] = textsOf(ctx.scene, 'mid');
  const hasReference = textsOf(ctx.scene, 'micro').length > 0;
  const placed = placeVerse(source?.text ?? '', theme, ctx.aspect, hasReference);
  const { text, size, lead, markSize, y } = placed;
  const verseTop = y + 0.62 * markSize;
  const column = { x: r1((width - placed.column) / 2), width: placed.column, align: 'center' as const };

  const markNode: NodeSpec = {
    key: `${key}-mark`,
    tag: 'div',
    text: '“',
    style: {
      position: 'absolute',
      left: 0,
      top: r1(y - 0.18 * markSize),
      width,
      textAlign: 'center',
      fontFamily: fontValue(familyOf(theme, 'verse')),
      fontSize: markSize,
      lineHeight: 1,
      color: palette.accent,
      opacity: 0.9,
    },
  };
  const markTweens = [
    tween(markNode.key, 'opacity', [0, 0.9], at, 0.45, 'power2.out'),
    tween(markNode.key, 'y', [8, 0], at, 1.1, 'power3.out'),
  ];

  const look = { ...column, y: verseTop, color: palette.ink, size, lead, at: r3(at + 0.05), stagger: 0.3 };
  const verse =
    source &&
    textBlock({
      ...look,
      key: `${key}-verse`,
      text,
      textKey: source.key,
      theme,
      role: 'mid',
      unit: 'line',
      use: 'verse',
    });
  // The thin strokes of a serif font are thickened, so that they can be read on a phone.
  if (verse) verse.node.style.WebkitTextStroke = `0.5px ${palette.ink}`;

  const bottom = verseTop + (verse?.height ?? 0);
  const ruleAt = r3(Math.min(verse?.last ?? at, refLatest));
  const reference = sceneText(ctx, 'micro', 'ref', {
    ...column,
    y: bottom + 64,
    color: palette.accent,
    size: Math.max(40, sizeOf(theme, 'micro')),
    tracking: 0.08,
    at: r3(ruleAt + 0.15),
  });
  const rule = ruleNode(`${key}-refrule`, (width - 72) / 2, bottom + 40, 72, palette.accent, 0.9);
  return joined(
    { nodes: [markNode], tweens: markTweens },
    verse,
    reference && grownRule(rule, ruleAt),
    reference,
  );
}
