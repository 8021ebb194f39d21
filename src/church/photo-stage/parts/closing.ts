/** Draws the verse scene, and both forms of the close. */
import { fadeOut, grouped, grownRule, joined, MARGIN, r1, r3, ruleNode, wholeOf } from '../kit/board.ts';
import { mediaCells } from '../kit/media-cell.ts';
import {
  advance,
  enterAt,
  enterSecondsOf,
  isWide,
  type SceneContext,
  sceneText,
  textsOf,
} from '../kit/scene-context.ts';
import { lowerTexts, ON_PHOTO, safeBottom } from '../kit/scrims.ts';
import { verseBlock } from '../kit/verse-block.ts';
import type { Drawing } from '../stage-nodes.ts';
import { TITLE, TITLE_SCRIM, titleInset } from './opening.ts';

const entranceOf = ({ scene }: SceneContext) => enterAt(scene) ?? scene.start + 0.2;
const momentOf = ({ scene }: SceneContext, share: number) =>
  scene.start + share * (Number(scene.seconds) || 0);

export function quote(ctx: SceneContext): Drawing {
  return grouped(`${ctx.key}-text`, ctx, verseBlock(ctx, entranceOf(ctx), momentOf(ctx, 0.6)));
}

function churchPage(ctx: SceneContext, at: number): Drawing {
  const { palette } = ctx;
  const width = isWide(ctx) ? r1(0.66 * ctx.width) : ctx.width - 2 * MARGIN;
  const column = { x: (ctx.width - width) / 2, width, color: palette.ink, align: 'center' as const };
  const y = ctx.height / 2;
  const church = sceneText(ctx, 'big', 'church', {
    ...column,
    y,
    anchor: 'bottom',
    tracking: -0.01,
    stagger: 0.1,
    at,
  });
  const date = sceneText(ctx, 'small', 'date', { ...column, y: y + 66, opacity: 0.8, at: at + 0.45 });
  const rule = ruleNode(`${ctx.key}-rule`, (ctx.width - 140) / 2, y + 30, 140, palette.accent, 1, 3);
  return grouped(`${ctx.key}-p2`, ctx, joined(church, (church ?? date) && grownRule(rule, at + 0.3), date));
}

function onPaper(ctx: SceneContext): Drawing {
  const at = entranceOf(ctx);
  if (textsOf(ctx.scene, 'mid').length === 0) return grouped(`${ctx.key}-text`, ctx, churchPage(ctx, at));
  const out = r3(momentOf(ctx, 0.48));
  const versePage = grouped(`${ctx.key}-p1`, ctx, verseBlock(ctx, at, momentOf(ctx, 0.4)));
  versePage.tweens.push(fadeOut(`${ctx.key}-p1`, out, 0.6));
  return grouped(`${ctx.key}-text`, ctx, joined(versePage, churchPage(ctx, r3(out + 0.25))));
}

function onPhoto(ctx: SceneContext): Drawing {
  const cells = mediaCells(ctx);
  const box = cells.box ?? wholeOf(ctx);
  const at = r3(ctx.scene.start + Math.max(0.35, 0.6 * enterSecondsOf(ctx.scene)));
  const inset = titleInset(ctx);
  const column = { ...ON_PHOTO, x: box.x + inset, width: box.w - 2 * inset, anchor: 'bottom' as const };
  let y = safeBottom(ctx, box.y + box.h - (isWide(ctx) ? 110 : 160));

  const date = sceneText(ctx, 'micro', 'date', {
    ...column,
    y,
    opacity: 0.86,
    tracking: 0.04,
    at: at + 0.45,
  });
  y -= advance(date, 12);
  // Without a smaller line, this one holds the date.
  const title = sceneText(ctx, 'small', date ? 'title' : 'date', {
    ...column,
    y,
    opacity: 0.9,
    at: at + 0.3,
  });
  y -= advance(title, 18);
  const church = sceneText(ctx, 'big', 'church', { ...column, ...TITLE, x: column.x - 4, y, at });
  return joined(cells, lowerTexts(ctx, box, TITLE_SCRIM, [date, title, church]));
}

export const close = (ctx: SceneContext) => (ctx.scene.media.length > 0 ? onPhoto(ctx) : onPaper(ctx));
