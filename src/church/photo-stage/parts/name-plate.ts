/** Draws a name with a small line in the largest space beside the photo window. */
import type { Box } from '#geometry/crop-framing.ts';
import { boardOf, boxNode, joined, MARGIN, still, wholeOf, windowBox } from '../kit/board.ts';
import { advance, enterAt, type SceneContext, sceneText } from '../kit/scene-context.ts';
import { lowerTexts, ON_PHOTO } from '../kit/scrims.ts';
import type { StageAspect, ThemeTokens } from '../plan/stage-plan.ts';
import type { Drawing } from '../stage-nodes.ts';
import { TITLE_SCRIM } from './opening.ts';

const MIN_ROOM = { w: 300, h: 150 };

export function plateRoom(theme: ThemeTokens, aspect: StageAspect): Box & { isOnPhoto?: true } {
  const { width, height } = boardOf(aspect);
  const frame = windowBox(theme, aspect);
  const [right, bottom] = [frame.x + frame.w, frame.y + frame.h];
  const across = { x: MARGIN, w: width - 2 * MARGIN };
  const beside = { y: frame.y + 20, h: frame.h };
  const [largest] = [
    { ...across, y: 0.8 * MARGIN, h: frame.y - 1.2 * MARGIN },
    { ...across, y: bottom + 0.7 * MARGIN, h: height - bottom - 1.2 * MARGIN },
    { ...beside, x: MARGIN, w: frame.x - 1.5 * MARGIN },
    { ...beside, x: right + 0.6 * MARGIN, w: width - right - 1.4 * MARGIN },
  ]
    .filter(({ w, h }) => w >= MIN_ROOM.w && h >= MIN_ROOM.h)
    .sort((one, other) => other.w * other.h - one.w * one.h);
  return largest ?? { ...across, y: height - MARGIN - 220, h: 220, isOnPhoto: true };
}

export function namePlate(ctx: SceneContext): Drawing {
  const { x, y, w: width, isOnPhoto } = plateRoom(ctx.theme, ctx.aspect);
  const { color, shadow } = isOnPhoto ? ON_PHOTO : { color: ctx.palette.ink, shadow: undefined };
  const at = enterAt(ctx.scene) ?? ctx.scene.start + 0.3;
  const name = sceneText(ctx, 'big', 'name', {
    x,
    y,
    width,
    color,
    shadow,
    tracking: 0.01,
    stagger: 0.12,
    at,
  });
  const place = { x: x + 2, y: y + advance(name, 10), width };
  const years = sceneText(ctx, 'small', 'years', {
    ...place,
    color,
    opacity: 0.78,
    tracking: 0.04,
    at: at + 0.4,
  });
  // A white name on a white shirt couldn't be read, so a gradient is added.
  const onPhoto = isOnPhoto && lowerTexts(ctx, wholeOf(ctx), TITLE_SCRIM, [name, years]);
  if (onPhoto) return onPhoto;
  return name || years ? joined(name, years) : still(boxNode(`${ctx.key}-none`, { x, y, w: 0, h: 0 }));
}
