// Draws thumbnails. The editor, previews and exported files all use `paintScene`.
import type { ThumbSize } from '#church/thumbs/thumb-limits.ts';
import type { Point } from '#shared/render/caption-types.ts';
import type { Size } from '#shared/render/render-types.ts';
import { ensureFace, fontFamilyOf } from '#ui/features/fonts/font-faces.ts';
import { loadPicture, type PictureRef } from '../pictures.ts';
import { moveOf, type ThumbDoc } from '../thumb-doc.ts';
import { layoutOf, PIXELS } from './layout.ts';
import { bandOf, cutoutOf, drawn, fittedIn, framedOf, groundOf, type Sprite, textOf } from './sprites.ts';
import { artId, FONT_FILES, THEMES, type Theme } from './themes.ts';

/** Size as a share of the picture's shorter side. */
const STICKER_SHARE = 0.3;

/**
 * Holds the drawn pieces at their starting places. Moves aren't part of it, except that a piece
 * gets pixels for its scale, so painting and hit testing also need the document.
 */
export interface Scene extends Size {
  ground: OffscreenCanvas;
  /** Ordered from back to front. Items with a key can be moved. */
  items: (Sprite & { key?: string })[];
  /** A picture of the document can't be read. */
  lacksPicture: boolean;
}

/** Keeps the pieces of the last scene and redraws only changed ones. */
export function createComposer() {
  // Pieces of the last composed scene, keyed by the facts they were drawn from.
  let kept = new Map<string, unknown>();

  return async function compose(doc: ThumbDoc, size: ThumbSize): Promise<Scene> {
    const theme: Theme = THEMES[doc.theme];
    const { photo, cutout, background } = doc.photos;
    const fontFile = FONT_FILES[doc.font ?? theme.font];
    const art = artId(doc.theme, doc.variant, size === 'tall');
    const personId = cutout ?? photo;
    // The order matters: the loaded pictures are unpacked in it below, and `lacksPicture` compares
    // both lists by index. A null entry means that no person was chosen, which doesn't count as
    // lacking.
    const refs: (PictureRef | null)[] = [
      background ? { id: background } : { set: 'art', id: art },
      personId ? { id: personId } : null,
      ...doc.stickers.map(({ id }) => ({ set: 'stickers' as const, id })),
    ];
    // The font is awaited together with the pictures, because the text is measured and drawn right
    // after this and then kept.
    const [pictures] = await Promise.all([
      Promise.all(refs.map((ref) => (ref ? loadPicture(ref) : undefined))),
      ensureFace(fontFile),
    ]);
    const [behind, person, ...stickers] = pictures;

    // Nothing is awaited from here on, so overlapping calls can't mix their pieces.
    const used = new Map<string, unknown>();
    // Reuses a kept piece or draws it. The facts must name everything that `draw` depends on, or
    // an outdated piece would be shown. Offsets and rotation are left out on purpose, since
    // `matrixOf` applies them later, while the scale is included because it decides how many
    // pixels a piece gets.
    const once = <Piece>(facts: unknown[], draw: () => Piece): Piece => {
      const key = JSON.stringify([size, ...facts]);
      used.set(key, kept.get(key) ?? draw());
      return used.get(key) as Piece;
    };
    const pixels = PIXELS[size];
    const isSymbol = !background && doc.variant === 'symbol';
    // Goes by the loaded picture, not its id: if the person can't be read, the layout is the one
    // without a person.
    const layout = layoutOf(size, theme.side, (person && 'person') || (isSymbol ? 'symbol' : 'nothing'));
    const accent = doc.accent ?? theme.accent;
    // Whether the pictures loaded is among the facts, so a ground drawn without its picture isn't
    // reused once the picture can be read.
    const ground = once(['ground', art, background, !behind, !person, layout], () =>
      groundOf(pixels, theme, layout, {
        [isSymbol ? 'symbol' : 'picture']: behind,
        isOwn: Boolean(background),
        hasPerson: Boolean(person),
      }),
    );

    const items: Scene['items'] = [];
    if (person) {
      const { scale } = moveOf(doc, size, 'person');
      const sprite = once(['person', personId, doc.box, doc.outline, layout, scale], () =>
        cutout
          ? cutoutOf(person, doc.box, layout.figure, doc.outline, scale)
          : framedOf(person, layout.figure, scale),
      );
      items.push({ key: 'person', ...sprite });
    }
    // Comes after the person to cover their lower part. It has no key, so it can't be picked or
    // moved.
    if (layout.edge === 'band')
      items.push(once(['band', doc.theme, accent], () => bandOf(pixels, theme, accent)));
    for (const [index, image] of stickers.entries()) {
      // On a wide picture this is 0.3 × 720 = 216 pixels, so the zone starts at x 532 and y 252.
      const side = Math.min(pixels.width, pixels.height) * STICKER_SHARE;
      const zone = { x: (pixels.width - side) / 2, y: (pixels.height - side) / 2, width: side, height: side };
      // An unreadable sticker is skipped here rather than filtered out earlier, so that the index
      // still matches the document's list.
      if (image) items.push({ key: doc.stickers[index]!.key, image, box: fittedIn(zone, image), margin: 0 });
    }
    const { scale } = moveOf(doc, size, 'text');
    const text = once(['text', doc.text, doc.theme, fontFile, accent, layout, scale], () =>
      textOf(doc.text, { theme, family: fontFamilyOf(fontFile), accent }, layout, scale),
    );
    // Stickers such as paper and tape belong below the text.
    items.push({ key: 'text', ...text });
    // Drops the pieces this scene didn't use, which keeps the memory limited to one scene.
    kept = used;
    return { ...pixels, ground, items, lacksPicture: refs.some((ref, index) => ref && !pictures[index]) };
  };
}

/** Converts from an item's own pixels, with their origin in its middle, to the picture's pixels. */
export function matrixOf(
  scene: Scene,
  { key = '', box }: Scene['items'][number],
  doc: ThumbDoc,
  size: ThumbSize,
) {
  // An item without a key looks up the empty key, which no sticker can have.
  const { dx, dy, scale, turn } = moveOf(doc, size, key);
  // A point is scaled first, then rotated, then shifted, so an item turns and grows around its own
  // middle. A `dx` of 0.1 shifts it by 128 pixels on a wide picture.
  return new DOMMatrix()
    .translate(box.x + box.width / 2 + dx * scene.width, box.y + box.height / 2 + dy * scene.height)
    .rotate(turn)
    .scale(scale);
}

export function paintScene(
  pen: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  scene: Scene,
  doc: ThumbDoc,
  size: ThumbSize,
): void {
  // Fits the scene to the canvas: at 640 by 360, a wide scene is painted at half size.
  const view = new DOMMatrix().scale(pen.canvas.width / scene.width, pen.canvas.height / scene.height);
  pen.setTransform(view);
  pen.drawImage(scene.ground, 0, 0);
  for (const item of scene.items) {
    // The margin is added on both sides, so the box itself lands in its place and the outline and
    // shadow reach beyond it.
    const [width, height] = [item.box.width + 2 * item.margin, item.box.height + 2 * item.margin];
    pen.setTransform(view.multiply(matrixOf(scene, item, doc, size)));
    pen.drawImage(item.image, -width / 2, -height / 2, width, height);
  }
}

/** Returns the item at a point of the picture. A sticker is preferred to the much larger text above it. */
export function itemAt(scene: Scene, doc: ThumbDoc, size: ThumbSize, point: Point) {
  // Takes the point back into each item's own pixels, so a rotated item is tested against its real
  // outline box. The margin doesn't count as a hit.
  const hits = scene.items.filter((item) => {
    const { x, y } = matrixOf(scene, item, doc, size).inverse().transformPoint(point);
    return item.key && Math.abs(x) <= item.box.width / 2 && Math.abs(y) <= item.box.height / 2;
  });
  // Items run from back to front, so the last hit is the topmost. The result is undefined when
  // nothing is hit.
  return hits.findLast(({ key }) => key !== 'text' && key !== 'person') ?? hits.at(-1);
}

/** Paints at full size, or smaller when `longSide` is given. */
export function paintedCanvas(
  scene: Scene,
  doc: ThumbDoc,
  size: ThumbSize,
  longSide = Number.POSITIVE_INFINITY,
) {
  // With a `longSide` of 480, a wide scene becomes 480 by 270. It is never enlarged.
  const scale = Math.min(1, longSide / Math.max(scene.width, scene.height));
  return drawn({ width: scene.width * scale, height: scene.height * scale }, (pen) =>
    paintScene(pen, scene, doc, size),
  );
}
