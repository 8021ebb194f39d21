// The pieces of a thumbnail. Each is drawn once on its own canvas, so that a drag only moves it.
import type { ShareBox } from '#church/thumbs/requests.ts';
import { clamp } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { ThumbDoc } from '../thumb-doc.ts';
import { BAND_TOP, fitTitle, type Layout, LINE_HEIGHT, type Rect } from './layout.ts';
import type { Theme } from './themes.ts';

const OUTLINE_STAMPS = 16;
const OUTLINE_PX = 9;
/**
 * Strength of the blur for a theme's scene behind a person.
 */
const DEFOCUS_PX = 22;
/** Pixels around a piece for its outline and shadow. */
const MARGIN = 36;
const SMALL_FAMILY = '"Pretendard Variable"';

type Pen = OffscreenCanvasRenderingContext2D;

/** `box` is its place in the picture, without the margin. */
export interface Sprite {
  image: OffscreenCanvas | ImageBitmap;
  box: Rect;
  /**
   * Extra space on each side in the picture's pixels, before any enlargement. It is 0 for the band
   * and stickers.
   */
  margin: number;
}

/**
 * The sides are rounded and at least 1, because a canvas without any pixels can't be drawn onto
 * another. Callers that need the exact size read it from `pen.canvas`.
 */
export function drawn({ width, height }: Size, draw: (pen: Pen) => void): OffscreenCanvas {
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)));
  const pen = canvas.getContext('2d')!;
  pen.imageSmoothingQuality = 'high';
  draw(pen);
  return canvas;
}

export async function encoded(canvas: OffscreenCanvas, type: string, quality?: number): Promise<Uint8Array> {
  return new Uint8Array(await (await canvas.convertToBlob({ type, quality })).arrayBuffer());
}

/** `scale` is the enlargement at which the piece is shown, so that it gets enough pixels. */
function spriteOf(box: Rect, scale: number, draw: (pen: Pen) => void): Sprite {
  // A box of 400 by 100 shown at scale 2 gets (400 + 72) × 2 = 944 by 344 pixels.
  const size = { width: (box.width + 2 * MARGIN) * scale, height: (box.height + 2 * MARGIN) * scale };
  const image = drawn(size, (pen) => {
    // After these two steps, `draw` works in the picture's pixels with the box's top left corner
    // as origin. Whatever it draws more than `MARGIN` outside the box is cut off.
    pen.scale(scale, scale);
    pen.translate(MARGIN, MARGIN);
    draw(pen);
  });
  // The box stays unscaled, because `matrixOf` applies the enlargement when the piece is painted.
  return { image, box, margin: MARGIN };
}

/** Fits a shape into a zone as large as possible, either in its middle or at its bottom. */
export function fittedIn(zone: Rect, shape: Size, share = 1, stands = false): Rect {
  const scale = share * Math.min(zone.width / shape.width, zone.height / shape.height);
  const [width, height] = [shape.width * scale, shape.height * scale];
  // Dividing by 1 puts all the free height above the shape, so that it stands on the zone's bottom
  // edge.
  const y = zone.y + (zone.height - height) / (stands ? 1 : 2);
  return { x: zone.x + (zone.width - width) / 2, y, width, height };
}

/**
 * Spreads the colours evenly along the line and fills the whole canvas. It needs at least two
 * colours, or the position would be divided by zero.
 */
function wash(pen: Pen, line: [number, number, number, number], ...colours: string[]): void {
  const gradient = pen.createLinearGradient(...line);
  for (const [at, colour] of colours.entries()) gradient.addColorStop(at / (colours.length - 1), colour);
  pen.fillStyle = gradient;
  pen.fillRect(0, 0, pen.canvas.width, pen.canvas.height);
}

interface Ground {
  picture?: ImageBitmap;
  /** The user's own pictures may have details anywhere, while the themes' pictures leave room for the text. */
  isOwn: boolean;
  symbol?: ImageBitmap;
  hasPerson: boolean;
}

/**
 * Paints from back to front: the theme's gradient, the picture, a shade that keeps the text
 * readable, and the symbol.
 */
export function groundOf(
  size: Size,
  theme: Theme,
  { edge, figure }: Layout,
  ground: Ground,
): OffscreenCanvas {
  const { width, height } = size;
  const { picture, isOwn, symbol, hasPerson } = ground;
  const [shade] = theme.ground;
  return drawn(size, (pen) => {
    wash(pen, [0, 0, 0, height], ...theme.ground);
    if (picture && !isOwn && edge === 'top' && width === height) {
      // Cropping a wide scene to a square would put its subject under the text, so its sky is extended instead.
      const top = height - (width * picture.height) / picture.width;
      pen.drawImage(picture, 0, 0, picture.width, 1, 0, 0, width, top + 1);
      pen.drawImage(picture, 0, top, width, height - top);
      wash(pen, [0, top, 0, top + 0.2 * height], shade, `${shade}00`);
    } else if (picture) {
      // The larger ratio covers the whole canvas, and what sticks out is cropped equally on both
      // sides. A picture of 1280 by 1280 on a wide canvas is placed at y -280.
      const cover = Math.max(width / picture.width, height / picture.height);
      const [w, h] = [picture.width * cover, picture.height * cover];
      const place = [(width - w) / 2, (height - h) / 2, w, h] as const;
      pen.drawImage(picture, ...place);
      // Blurs the scene behind a person, so that its subject isn't mistaken for a part of them.
      if (hasPerson && !isOwn && edge !== 'band') {
        // The sharp picture stays below, because a blur turns partly transparent at the picture's
        // edges.
        pen.filter = `blur(${DEFOCUS_PX}px)`;
        pen.drawImage(picture, ...place);
        pen.filter = 'none';
      }
    }
    if (picture && edge !== 'band') {
      // Each line starts at the edge nearest to the text, where the shade is strongest. The band
      // shades its own text and has no entry.
      const line = { left: [0, 0, width, 0], right: [width, 0, 0, 0], top: [0, 0, 0, height] }[edge];
      // The shade starts at about 88% for the user's own picture and 50% for a theme's, where it
      // is gone after three quarters of the way.
      const alphas = isOwn ? ['e0', 'c8', 'a0', '30', '00'] : ['80', '70', '48', '00', '00'];
      wash(pen, line as Parameters<typeof wash>[1], ...alphas.map((alpha) => shade + alpha));
    }
    if (symbol) {
      // Keeps the lowest 6% of the picture free. On a wide picture with the text on the left, the
      // height shrinks from 662.4 to 619.2 pixels.
      const room = { ...figure, height: Math.min(figure.height, height - figure.y - 0.06 * height) };
      const { x, y, width: side } = fittedIn(room, symbol);
      pen.drawImage(symbol, x, y, side, side);
    }
  });
}

/**
 * On a wide picture the band starts at y 432 and is 288 pixels high. It needs no scale or margin,
 * as it can't be moved and casts no shadow.
 */
export function bandOf({ width, height }: Size, theme: Theme, accent: string): Sprite {
  const box = { x: 0, y: height * BAND_TOP, width, height: height * (1 - BAND_TOP) };
  const image = drawn(box, (pen) => {
    wash(pen, [0, 0, 0, box.height], `${theme.ground[0]}eb`, theme.ground[0]);
    pen.fillStyle = accent;
    pen.fillRect(0, 0, width, 5);
  });
  return { image, box, margin: 0 };
}

function castShadow(pen: Pen, blur: number, colour = '#00000070'): void {
  // Canvas shadows ignore the pen's scale.
  const { a: scale } = pen.getTransform();
  Object.assign(pen, { shadowColor: colour, shadowBlur: blur * scale, shadowOffsetY: (blur * scale) / 5 });
}

/**
 * Draws the person standing at the bottom of the zone. Without a share, the whole picture counts
 * as the person.
 */
export function cutoutOf(
  picture: ImageBitmap,
  share: ShareBox | null,
  zone: Rect,
  outline: boolean,
  scale: number,
) {
  const { x, y, w, h } = share ?? { x: 0, y: 0, w: 1, h: 1 };
  const { width, height } = picture;
  const box = fittedIn(zone, { width: w * width, height: h * height }, 1, true);
  // Crops and resizes the person once, for use in all the stamps and the final drawing.
  const person = drawn({ width: box.width * scale, height: box.height * scale }, (pen) =>
    pen.drawImage(
      picture,
      x * width,
      y * height,
      w * width,
      h * height,
      0,
      0,
      pen.canvas.width,
      pen.canvas.height,
    ),
  );
  return spriteOf(box, scale, (pen) => {
    // Stamps the person around a circle, one every 22.5 degrees, which widens the silhouette by 9
    // pixels.
    for (let stamp = 0; outline && stamp < OUTLINE_STAMPS; stamp++) {
      const angle = (2 * Math.PI * stamp) / OUTLINE_STAMPS;
      pen.drawImage(
        person,
        OUTLINE_PX * Math.cos(angle),
        OUTLINE_PX * Math.sin(angle),
        box.width,
        box.height,
      );
    }
    // Recolours only what is already painted, so the stamps become a white silhouette. Without an
    // outline the canvas is still empty and stays so.
    pen.globalCompositeOperation = 'source-in';
    pen.fillStyle = '#ffffff';
    pen.fillRect(-MARGIN, -MARGIN, box.width + 2 * MARGIN, box.height + 2 * MARGIN);
    // Must be reset before the person is drawn, or they would show only inside the silhouette.
    pen.globalCompositeOperation = 'source-over';
    pen.drawImage(person, 0, 0, box.width, box.height);
  });
}

/** Puts a photo that isn't cut out into a white frame. */
export function framedOf(picture: ImageBitmap, zone: Rect, scale: number): Sprite {
  const box = fittedIn(zone, picture, 0.86);
  return spriteOf(box, scale, (pen) => {
    // Limits the shadow to the frame, so that the photo doesn't cast one too.
    pen.save();
    castShadow(pen, 20);
    pen.fillStyle = '#ffffff';
    pen.roundRect(-OUTLINE_PX, -OUTLINE_PX, box.width + 2 * OUTLINE_PX, box.height + 2 * OUTLINE_PX, 22);
    pen.fill();
    pen.restore();
    // Starts a new path, as the clip would otherwise include the frame's shape.
    pen.beginPath();
    pen.roundRect(0, 0, box.width, box.height, 14);
    pen.clip();
    pen.drawImage(picture, 0, 0, box.width, box.height);
  });
}

/**
 * `font` contains the word SIZE where the size is filled in. `width` includes the plate's padding.
 */
interface Row {
  text: string;
  font: string;
  size: number;
  width: number;
  height: number;
  colour: string;
  plate?: string;
}

interface TextLook {
  theme: Theme;
  family: string;
  accent: string;
}

/** From top to bottom: a small line, the title with its last line in the accent colour, the verse and the preacher. */
function textRows(text: ThumbDoc['text'], { theme, family, accent }: TextLook, { text: zone, edge }: Layout) {
  const ruler = new OffscreenCanvas(1, 1).getContext('2d')!;
  // Measures at 100 pixels and divides by 100, which gives the width per pixel of font size that
  // `fitTitle` expects.
  const measure = (font: string) => (line: string) => {
    ruler.font = font.replace('SIZE', '100');
    return ruler.measureText(line).width / 100;
  };
  const [titleFont, smallFont] = [`SIZEpx ${family}`, `700 SIZEpx ${SMALL_FAMILY}`];
  // A wide zone of 704 by 576 gives min(60.6, 40.2), so 40.2 pixels.
  const smallSize = clamp(Math.min(zone.height / 9.5, zone.width / 17.5), 34, 50);
  const small = (line: string, colour: string, plate?: string): Row[] => {
    const units = measure(smallFont)(line) + (plate ? 1.2 : 0);
    // Shrinks a line that is too long: 20 units in a zone of 704 get 35.2 pixels. An empty line
    // would get an unusable size, but yields no row below.
    const size = Math.min(smallSize, zone.width / units);
    const row = { text: line, font: smallFont, size, width: units * size, colour, plate };
    return line ? [{ ...row, height: size * (plate ? 2.2 : 1.6) }] : [];
  };
  const [verse, preacher] = [text.verse.trim(), `${text.name.trim()} ${text.role.trim()}`.trim()];
  const label = text.label.trim();
  const above = theme.badge ? small(label, theme.ground[0], accent) : small(label, accent);
  const lines =
    edge === 'band' || edge === 'top' ? [[verse, preacher].filter(Boolean).join('  |  ')] : [verse, preacher];
  const below = lines.flatMap((line) => small(line, theme.ink));
  // An empty row separates the title from the lines below it.
  if (below[0]) below.unshift({ ...below[0], text: '', width: 0, height: smallSize * 0.3 });

  // The small rows are sized first, and the title gets the height that is left.
  const taken = [...above, ...below].reduce((sum, { height }) => sum + height, 0);
  const largest = Math.min(168, zone.width / 5);
  const title = fitTitle(text.title, { ...zone, height: zone.height - taken }, largest, measure(titleFont));
  const titleRows = title.lines.map((line, index) => ({
    text: line,
    font: titleFont,
    size: title.size,
    width: measure(titleFont)(line) * title.size,
    height: title.size * LINE_HEIGHT,
    colour: index > 0 && index === title.lines.length - 1 ? accent : theme.ink,
  }));
  return [...above, ...titleRows, ...below] as Row[];
}

export function textOf(text: ThumbDoc['text'], look: TextLook, layout: Layout, scale: number): Sprite {
  const rows = textRows(text, look, layout);
  // The 0 covers a text without any rows.
  const width = Math.max(0, ...rows.map((row) => row.width));
  const height = rows.reduce((sum, row) => sum + row.height, 0);
  const { text: zone, align } = layout;
  // Used twice: for the block within its zone and for each row within the block.
  const indent = (room: number, taken: number) => (align === 'center' ? (room - taken) / 2 : 0);
  const box = {
    x: zone.x + indent(zone.width, width),
    y: zone.y + (zone.height - height) / 2,
    width,
    height,
  };
  return spriteOf(box, scale, (pen) => {
    Object.assign(pen, { textAlign: 'center', textBaseline: 'middle' });
    let top = 0;
    for (const row of rows) {
      const left = indent(width, row.width);
      // The plate is 1.7 sizes high, so its middle is at 0.85. The rest of the row's 2.2 sizes is
      // the gap below it.
      const middle = top + (row.plate ? 0.85 * row.size : row.height / 2);
      // A blur of 0 also makes the offset 0, so a row with a plate has no shadow.
      castShadow(pen, row.plate ? 0 : 14, `${look.theme.ground[0]}b0`);
      if (row.plate) {
        pen.fillStyle = row.plate;
        pen.beginPath();
        pen.roundRect(left, top, row.width, 1.7 * row.size, row.size);
        pen.fill();
      }
      pen.font = row.font.replace('SIZE', row.size.toFixed(2));
      pen.fillStyle = row.colour;
      pen.fillText(row.text, left + row.width / 2, middle);
      top += row.height;
    }
  });
}
