/** Places a photo or clip in its cell, with a slow pan and zoom. */
import type { Box } from '#geometry/crop-framing.ts';
import { positiveOr } from '#shared/numbers.ts';
import type { Palette, StageMedia, View } from '../plan/stage-plan.ts';
import type { Drawing, NodeSpec, NodeStyle, Tween } from '../stage-nodes.ts';
import { boxNode, joined, outerOf, placed, pxRect, r1, r3, tween } from './board.ts';
import type { SceneContext } from './scene-context.ts';

const PHOTO_FILTERS: Partial<Record<Palette['photo'], string>> = {
  sepia: 'grayscale(1) sepia(0.32) contrast(1.04) brightness(0.98)',
  // Slightly reduced colours make photos taken in daylight, at night and on a stage look alike.
  warm: 'saturate(0.86) sepia(0.14) contrast(1.03) brightness(1.01)',
  mono: 'grayscale(1) contrast(1.06)',
};

const CENTRE: View = { scale: 1, x: 0.5, y: 0.5 };

interface Fitted {
  /** `picture` is the style of the picture, `back` that of the area behind it. */
  picture: NodeStyle;
  back?: NodeStyle;
  background: string;
  tweens: Tween[];
}

/** The movement is linear, so that its speed stays constant while scenes blend. The views aren't checked here. */
function covering(ctx: SceneContext, key: string, media: StageMedia, box: Box, ratio: number): Fitted {
  const w = r1(Math.max(box.w, box.h * ratio));
  const h = r1(Math.max(box.h, box.w / ratio));
  const from = media.from ?? CENTRE;
  const [first, last] = [from, media.to ?? from].map((view) => {
    const scale = positiveOr(view.scale, 1);
    return { x: r1(box.w / 2 - view.x * w * scale), y: r1(box.h / 2 - view.y * h * scale), scale: r3(scale) };
  });
  const { start } = ctx.scene;
  const tweens = (['x', 'y', 'scale'] as const).map((prop) =>
    tween(key, prop, [first![prop], last![prop]], start, Math.max(0.1, ctx.until - start), 'linear'),
  );
  return { picture: placed({ x: 0, y: 0, w, h }), background: ctx.palette.paper, tweens };
}

/**
 * Shows a print on cream paper. When the cell is as wide as the board, the same picture also fills the background,
 * large and dark.
 */
function contained(ctx: SceneContext, box: Box, ratio: number): Fitted {
  const centred = (w: number) => placed({ x: (box.w - w) / 2, y: (box.h - w / ratio) / 2, w, h: w / ratio });
  const picture = { ...centred(Math.min(box.w, box.h * ratio)), boxShadow: '0 6px 20px rgba(0, 0, 0, 0.18)' };
  if (box.w < ctx.width - 1 && box.h < ctx.height - 1) return { picture, background: '#F6F1E7', tweens: [] };
  const back = {
    ...centred(Math.max(box.w, box.h * ratio) * 1.12),
    // Without the blur, large parts of faces would be visible.
    filter: 'blur(24px) brightness(0.32) saturate(0.72)',
  };
  return { picture, back, background: '#1A1714', tweens: [] };
}

/** Returns the data with which a preview plays the clip itself. */
function clipData({ kind, clip }: StageMedia, start: number): NodeSpec['data'] {
  if (kind !== 'video' || !clip || !Number.isFinite(clip.start) || !Number.isFinite(clip.seconds))
    return undefined;
  return { at: String(r3(start)), from: String(r3(clip.start)), len: String(r3(clip.seconds)) };
}

function mediaCell(ctx: SceneContext, key: string, media: StageMedia): Drawing & { box: Box } {
  const { start } = ctx.scene;
  const asset = ctx.assets[media.id] ?? {};
  const box = pxRect(media.rect, ctx.width, ctx.height);
  const ratio = positiveOr(media.ratio, positiveOr(asset.ratio, box.w / box.h));
  const { picture, back, background, tweens } =
    media.fit === 'contain' ? contained(ctx, box, ratio) : covering(ctx, `${key}-img`, media, box, ratio);

  const source = asset.frames ? { frames: { ...asset.frames, start } } : { src: asset.photo };
  const style = { ...picture, transformOrigin: '0 0' };
  const pictures: NodeSpec[] = [
    { key: `${key}-img`, tag: 'img', style, ...source, data: clipData(media, start) },
  ];
  if (back) pictures.unshift({ key: `${key}-back`, tag: 'img', style: back, ...source });

  // Transitions scale this inner box, so that the cell's edges never move.
  const plate = boxNode(`${key}-zoom`, { ...box, x: 0, y: 0 }, { transformOrigin: '50% 50%' }, pictures);
  const cell = boxNode(
    key,
    box,
    { overflow: 'hidden', background, filter: PHOTO_FILTERS[ctx.palette.photo] },
    [plate],
  );
  return { nodes: [{ ...cell, cls: 'media-cell' }], tweens, box };
}

/** Returns all cells of the scene, and the box around them. */
export function mediaCells(ctx: SceneContext): Drawing & { box: Box | null } {
  const cells = ctx.scene.media.map((media, index) => mediaCell(ctx, `${ctx.key}-m${index}`, media));
  return { ...joined(...cells), box: outerOf(cells.map(({ box }) => box)) };
}
