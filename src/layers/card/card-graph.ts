/**
 * The video card in an ffmpeg filter graph. Corners, border, soft edge and frame are painted once, on the first
 * picture, and then repeated to save work.
 */

import {
  buildBackgroundImageBase,
  buildBlurBackgroundBase,
  getPadForegroundGeometry,
  type PadForeground,
} from '#geometry/render-geometry.ts';
import type { PlacedChain } from '#geometry/video-place.ts';
import { fixedText } from '#shared/numbers.ts';
import type { TextRoom } from '#shared/render/render-types.ts';
import {
  borderRgb,
  colorRgb,
  type DrawnCard,
  GLASS,
  PHONE,
  type Rgb,
  roundedDistance,
  signedDistance,
  softAlphaExpr,
  type VideoCardGeometry,
  videoCardApplies,
  videoCardGeometry,
} from './video-card.ts';

interface CardComposition extends Omit<PlacedChain, 'rect'> {
  card: DrawnCard;
  canvasLight: boolean;
  room: TextRoom;
}

/** Without the plain `scale`, the still's pixel format would also apply to the video and turn it grey. */
const FIRST_PICTURE = 'trim=end_frame=1,scale';

const paint = ([r, g, b]: readonly (string | number)[], alpha: string) =>
  `format=gbrap,geq=r=${r}:g=${g}:b=${b}:a='255*${alpha}'`;

const outsideOf = (distance: string) => `clip(${distance}+0.5,0,1)`;
const insideOf = (distance: string) => `clip(0.5-${distance},0,1)`;
const fromBorderOut = ({ radius, border }: VideoCardGeometry) =>
  outsideOf(`${signedDistance(radius)}+${border}`);

/** Draws the frame on a picture that is `pad` pixels larger than the card on every side. */
function frameDeco({ frame, radius, pad = 0 }: VideoCardGeometry): string {
  const outer = signedDistance(radius + pad);
  const ring = `${insideOf(outer)}*${outsideOf(signedDistance(radius, pad))}`;
  const rim = (width: number) => `clip(${outer}+${width + 0.5},0,1)`;
  if (frame === 'glass') {
    const more = fixedText(GLASS.rimAlpha - GLASS.alpha, 2);
    return paint([255, 255, 255], `${ring}*(${GLASS.alpha}+${more}*${rim(GLASS.rim)})`);
  }
  const { bezel, rimColour, notch } = PHONE;
  const width = `(W-2*${pad})*${notch.width}`;
  const height = `max(${pad}*${notch.leastHeight},(W-2*${pad})*${notch.height})`;
  const pill = roundedDistance(
    `(abs(X+0.5-W/2)-(${width}/2-${height}/2))`,
    `abs(Y+0.5-(${pad}+${height}/2))`,
    `${height}/2`,
  );
  const colour = bezel.map((level, at) => `'${level}+${rimColour[at]! - level}*${rim(PHONE.rim)}'`);
  return paint(colour, `max(${ring},${insideOf(pill)})`);
}

/** A fixed position is moved by the frame's width. An expression centres the larger picture by itself. */
const frameAt = (place: string, pad: number) => (/^\d+$/.test(place) ? String(Number(place) - pad) : place);

/** Continues a chain without a label and overlays the frame, which is painted on the first picture of `[vcf]`. */
function withFrame(
  chain: string,
  geometry: VideoCardGeometry,
  { overlayX, overlayY }: PadForeground,
): string {
  const { pad } = geometry;
  if (!pad) return chain;
  const widened = `pad=iw+${2 * pad}:ih+${2 * pad}:${pad}:${pad}:color=black@0`;
  return [
    `${chain}[vcc]`,
    `[vcf]${FIRST_PICTURE},${widened},${frameDeco(geometry)}[vcfr]`,
    `[vcc][vcfr]overlay=${frameAt(overlayX, pad)}:${frameAt(overlayY, pad)}`,
  ].join(';');
}

/** Labels the video `[vc0]`, and adds a copy for its edge and one for its frame. */
const copies = (video: string, { frame }: VideoCardGeometry) =>
  frame ? `${video},split=3[vc0][vc1][vcf]` : `${video},split=2[vc0][vc1]`;

/** Draws the card with transparent corners, for placing it on a picture. */
function buildCardAlpha(video: string, geometry: VideoCardGeometry, border: Rgb | null): string {
  const shape = geometry.soft ? softAlphaExpr(geometry) : insideOf(signedDistance(geometry.radius));
  const mask = `format=gray,geq=lum='255*${shape}'`;
  const edge = border
    ? [
        `[vc1]${FIRST_PICTURE},split=2[vt0][vt1]`,
        `[vt0]${paint(border, fromBorderOut(geometry))}[vcr]`,
        `[vt1]${mask}[vcm]`,
        '[vc0][vcr]overlay=0:0[vcb]',
        '[vcb][vcm]alphamerge',
      ]
    : [`[vc1]${FIRST_PICTURE},${mask}[vcm]`, '[vc0][vcm]alphamerge'];
  return [copies(video, geometry), ...edge].join(';');
}

/** On a plain colour the corners are painted over, which is faster than making them transparent. */
function coverOn(canvas: Rgb, geometry: VideoCardGeometry, border: Rgb | null): string {
  if (geometry.soft) return paint(canvas, `(1-${softAlphaExpr(geometry)})`);
  const outside = outsideOf(signedDistance(geometry.radius));
  if (!border) return paint(canvas, outside);
  const blended = border.map((level, at) => `'${level}+(${canvas[at]}-${level})*${outside}'`);
  return paint(blended, fromBorderOut(geometry));
}

/** Draws the card on its background, without a label at the end. Returns null when the layout has no card. */
export function buildVideoCardComposition(
  layout: string | undefined,
  params: CardComposition,
): string | null {
  const { source, renderSize, fillFraming, colourFilter = '', toneFilter, canvasColor, card, room } = params;
  if (!videoCardApplies(layout, {})) return null;
  const geometry = videoCardGeometry(renderSize, card);
  const isBlurred = layout === 'blur-background';
  const fitsAs = isBlurred ? 'original-fit' : layout;
  const place = getPadForegroundGeometry(fitsAs, renderSize, fillFraming, geometry.margin, { room });
  if (!place) return null;
  const video = `${source},${place.scaleFilter}${colourFilter}`;
  const overlay = `overlay=${place.overlayX}:${place.overlayY}`;

  const { backgroundImage, escapePath } = params;
  const picture = isBlurred
    ? buildBlurBackgroundBase(source, renderSize, colourFilter)
    : backgroundImage && buildBackgroundImageBase(backgroundImage, renderSize, escapePath);
  if (picture) {
    const cutOut = buildCardAlpha(video + toneFilter, geometry, borderRgb(card));
    return withFrame(`${picture};${cutOut}[fg];[bg][fg]${overlay}`, geometry, place);
  }

  // The colour correction is applied to the same part as in this layout without a card.
  const [videoTone, frameTone] = layout === 'bottom-info' ? [toneFilter, ''] : ['', toneFilter];
  const border = borderRgb(card, { lightCanvas: params.canvasLight });
  const onColour = [
    copies(video + videoTone, geometry),
    `[vc1]${FIRST_PICTURE},${coverOn(colorRgb(canvasColor) ?? [0, 0, 0], geometry, border)}[vcd]`,
    `[vc0]pad=${renderSize.width}:${renderSize.height}:${place.padX}:${place.padY}:color=${canvasColor}[vcp]`,
    `[vcp][vcd]${overlay}`,
  ].join(';');
  return withFrame(onColour, geometry, place) + frameTone;
}
