/**
 * Draws the two kinds of openings. In the film's first scene the title is visible from the first frame, which becomes
 * the thumbnail.
 */
import { grownRule, joined, MARGIN, r3, ruleNode, shiftTop, wholeOf } from '../kit/board.ts';
import { mediaCells } from '../kit/media-cell.ts';
import {
  advance,
  anchorOf,
  enterAt,
  enterSecondsOf,
  isWide,
  type SceneContext,
  sceneText,
} from '../kit/scene-context.ts';
import { lowerTexts, ON_PHOTO, safeBottom } from '../kit/scrims.ts';
import type { Drawing } from '../stage-nodes.ts';

export const TITLE = { tracking: -0.02, stagger: 0.09 };
export const TITLE_SCRIM = { share: 0.55, strength: 0.66 };

type Board = Pick<SceneContext, 'aspect' | 'width'>;

export const titleInset = (ctx: Board) => (isWide(ctx) ? 96 : 64);
export const titleColumn = (ctx: Board) => (isWide(ctx) ? 0.58 * ctx.width : ctx.width - 2 * MARGIN);

export function openTitle(ctx: SceneContext): Drawing {
  const { scene, palette } = ctx;
  const isFirst = scene.start <= 0;
  const lead = isFirst ? 0 : Math.max(0.12, 0.5 * enterSecondsOf(scene));
  const after = (seconds: number) => r3(scene.start + lead + seconds);
  const column = { x: isWide(ctx) ? 150 : MARGIN, width: titleColumn(ctx), color: palette.ink };
  const rule = (name: string, y: number, w: number, opacity: number, thick: number) =>
    ruleNode(`${ctx.key}-${name}`, column.x, y, w, palette.ink, opacity, thick);

  const kicker = sceneText(ctx, 'micro', 'kicker', {
    ...column,
    y: 0,
    color: palette.accent,
    tracking: 0.12,
    at: after(0.25),
  });
  const kickerRule = kicker && grownRule(rule('rule0', kicker.height + 22, 120, 0.7, 3), after(0.35));
  let y = advance(kicker, 22 + 3 + 56);

  const at = isFirst ? null : after(0);
  const title = sceneText(ctx, 'big', 'title', {
    ...column,
    ...TITLE,
    x: column.x - 6,
    y,
    at,
    mayEnterByLines: true,
  });
  y += advance(title, 64);

  const date = sceneText(ctx, 'small', 'date', { ...column, y: y + 36, opacity: 0.86, at: after(0.6) });
  const lastRuleY = y + 36 + advance(date, 26);
  const dateLine =
    date &&
    joined(
      grownRule(rule('rule1', y, column.width, 0.55, 2), after(0.45), 1.2),
      grownRule(rule('rule1b', y + 7, column.width, 0.25, 1), after(0.5), 1.2),
      date,
      grownRule(rule('rule2', lastRuleY, column.width, 0.25, 1), after(0.7), 1.2),
    );

  const height = date ? lastRuleY + 1 : y - (title ? 64 : 0);
  const page = joined(kicker, kickerRule, title, dateLine);
  shiftTop(page.nodes, anchorOf(ctx.theme, ctx.aspect, 'title', 0.46) * ctx.height - height / 2);
  return page;
}

export function openPhoto(ctx: SceneContext): Drawing {
  const cells = mediaCells(ctx);
  const box = cells.box ?? wholeOf(ctx);
  const at = enterAt(ctx.scene);
  const inset = titleInset(ctx);
  const column = { ...ON_PHOTO, x: box.x + inset, width: box.w - 2 * inset, anchor: 'bottom' as const };
  const y = safeBottom(ctx, box.y + box.h - inset);

  const date = sceneText(ctx, 'small', 'date', {
    ...column,
    y,
    opacity: 0.9,
    at: (at ?? ctx.scene.start) + 0.5,
  });
  const place = { x: column.x - 4, y: y - advance(date, 18) };
  const title = sceneText(ctx, 'big', 'title', { ...column, ...TITLE, ...place, at, mayEnterByLines: true });
  return joined(cells, lowerTexts(ctx, box, TITLE_SCRIM, [date, title]));
}
