/** Lays out every photo scene: its cells, and a caption with a small line. */
import type { Box } from '#geometry/crop-framing.ts';
import type { StageAspect } from '../plan/stage-plan.ts';
import type { Drawing } from '../stage-nodes.ts';
import { grouped, joined, MARGIN, still } from './board.ts';
import { mediaCells } from './media-cell.ts';
import {
  advance,
  enterAt,
  type SceneContext,
  type SceneTextLook,
  sceneText,
  textsOf,
} from './scene-context.ts';
import { fitScrim, lowerTexts, ON_PHOTO, safeBottom } from './scrims.ts';
import { textSpan } from './text-block.ts';

/** Pixels. With at least this much space below the photos, the caption is placed there. */
const MIN_ROOM_BELOW = 150;

/** Width of a caption, as a share of the photos' width. */
export const CAPTION_SHARE = { below: 0.78, onPhoto: 0.7 };
/** Distance of a caption from the photo's sides and bottom, in pixels. */
export const CAPTION_INSET: Record<StageAspect, number> = { '16:9': 72, '9:16': 56 };
/** Distance of a caption from the photo's top. On a vertical film it clears the platform's top bar. */
export const CAPTION_TOP: Record<StageAspect, number> = { '16:9': 72, '9:16': 220 };

function captions(ctx: SceneContext, box: Box): Drawing | null {
  const role = textsOf(ctx.scene, 'small').length > 0 ? 'small' : 'mid';
  const at = enterAt(ctx.scene, 0.1)!;
  const caption = (look: SceneTextLook) =>
    sceneText(ctx, role, 'cap', { at, mayEnterByLines: true, ...look });
  const subLine = (look: SceneTextLook) =>
    sceneText(ctx, 'micro', 'sub', { at: at + 0.12, tracking: 0.04, ...look });
  const bottom = box.y + box.h;

  if (ctx.height - bottom >= MIN_ROOM_BELOW) {
    const column = { x: box.x, width: CAPTION_SHARE.below * box.w, color: ctx.palette.ink };
    const cap = caption({ ...column, y: bottom + 40, role: 'small' });
    const sub = subLine({ ...column, y: bottom + 40 + advance(cap, 6), opacity: 0.62 });
    return (cap ?? sub) && grouped(`${ctx.key}-text`, ctx, joined(cap, sub));
  }

  const inset = CAPTION_INSET[ctx.aspect];
  const column = { x: box.x + inset, width: CAPTION_SHARE.onPhoto * box.w, ...ON_PHOTO };
  if (ctx.scene.capTop) {
    const y = box.y + CAPTION_TOP[ctx.aspect];
    const cap = caption({ ...column, y });
    const blocks = [cap, subLine({ ...column, y: y + advance(cap, 4), opacity: 0.82 })].filter(
      (each) => each !== null,
    );
    if (blocks.length === 0) return null;
    const scrim = fitScrim(`${ctx.key}-scrim`, box, 0.52, 'top', textSpan(blocks));
    return grouped(`${ctx.key}-text`, ctx, joined(still(scrim), ...blocks));
  }

  const y = safeBottom(ctx, bottom - inset);
  const sub = subLine({ ...column, y, anchor: 'bottom', opacity: 0.82 });
  const cap = caption({ ...column, y: y - advance(sub, 4), anchor: 'bottom' });
  return lowerTexts(ctx, box, { share: 0.4, strength: 0.58 }, [sub, cap]);
}

export function mediaScene(ctx: SceneContext): Drawing {
  const cells = mediaCells(ctx);
  const box = cells.box ?? { x: MARGIN, y: MARGIN, w: ctx.width - 2 * MARGIN, h: ctx.height - 2 * MARGIN };
  return joined(cells, captions(ctx, box));
}
