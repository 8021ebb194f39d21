// Frames a clip in which somebody holds up a product: the product alone, or above the speaker.
import { croppedAspect } from '#geometry/crop-framing.ts';
import { rotatedAspect, rotatedBox, shownFace } from '#geometry/turn-mirror.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { alignFor, dualFrameFor, segmentMirrored } from '#shared/orientation.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import type {
  Clip,
  Design,
  FaceSummary,
  FramePart,
  Rotation,
  SourceCrop,
} from '#shared/project/project-types.ts';
import type { FaceFraming, Size } from '#shared/render/render-types.ts';
import type { ProductBox, Span } from '#vision/finders/requests.ts';
import { alignPercent } from '#vision/framing/face-framing.ts';
import { autoFocus, cutPieces } from './cut-pieces.ts';
import { PRODUCT_NOTES } from './ko-place.ts';
import { personInCell } from './place-layouts.ts';

const PRODUCT_TARGET_SHARE = 0.7;
const PRODUCT_MAX_ZOOM = 2.5;
const PRODUCT_FACE_MARGIN = 0.03;
const SPAN_MERGE_GAP = 1;

interface FocusSpan extends Span {
  focus: 'top' | 'bottom';
}

/** `top` is null where the clip's own upper frame already shows the product. */
interface ProductPlace extends Span {
  top: FramePart | null;
}

interface ProductLayout {
  design?: Patch<Design>;
  note: string;
  spans: FocusSpan[];
  places: ProductPlace[];
}

interface ProductFindings {
  /** Boxes in the coordinates of the stored source, like the face. */
  found: {
    product: ProductBox | null;
    away: readonly Span[];
    places: readonly (Span & ProductBox)[];
    reason?: string | null;
  };
  face?: FaceSummary | null;
  sourceAspect: number;
  crop?: SourceCrop | null;
  size: Size;
  rotate?: Rotation;
  /** True when the clip is mirrored. */
  mirror?: boolean;
}

/**
 * Returns the framing that shows the product's box. When a face is given, the window moves as far away from it as the
 * box allows.
 */
export function framingForBox(
  box: ProductBox,
  frameAspect: number,
  sourceAspect: number,
  face?: Pick<FaceSummary, 'cx'> | null,
): FaceFraming {
  const [across, down] = [Math.min(1, frameAspect / sourceAspect), Math.min(1, sourceAspect / frameAspect)];
  const room = Math.min(across / Math.max(0.01, box.w), down / Math.max(0.01, box.h));
  const zoom = clamp(PRODUCT_TARGET_SHARE * room, 1, PRODUCT_MAX_ZOOM);
  const width = across / zoom;
  const reach = box.w / 2 + PRODUCT_FACE_MARGIN;
  const leftmost = clamp(box.cx + reach - width, 0, 1 - width);
  const rightmost = clamp(box.cx - reach, 0, 1 - width);
  const centre =
    face && leftmost <= rightmost ? (face.cx > box.cx ? leftmost : rightmost) + width / 2 : box.cx;
  return {
    zoom: roundTo(zoom, 2),
    alignX: alignPercent(centre, width),
    alignY: alignPercent(box.cy, down / zoom),
  };
}

function shownBox({ cx, cy, w, h }: ProductBox, { crop, rotate }: ProductFindings): ProductBox {
  const kept = crop ?? { x: 0, y: 0, w: 1, h: 1 };
  const cropped = {
    x: (cx - w / 2 - kept.x) / kept.w,
    y: (cy - h / 2 - kept.y) / kept.h,
    w: w / kept.w,
    h: h / kept.h,
  };
  const box = rotatedBox(cropped, rotate);
  return { cx: box.x + box.w / 2, cy: box.y + box.h / 2, w: box.w, h: box.h };
}

export function productLayout(findings: ProductFindings): ProductLayout {
  const { found, crop, size, rotate, mirror = false } = findings;
  const { product } = found;
  if (!product || found.reason) return { note: PRODUCT_NOTES.none, spans: [], places: [] };
  const sourceAspect = rotatedAspect(croppedAspect(findings.sourceAspect, crop), rotate);
  const face = shownFace(findings.face, { crop, rotate });
  const frameAspect = size.width / size.height;
  const cleared = {
    dualFrame: null,
    videoZoom: null,
    videoAlignX: null,
    videoAlignY: null,
    faceFollow: null,
  };

  if (!face) {
    const framing = framingForBox(shownBox(product, findings), frameAspect, sourceAspect);
    const { zoom, alignX, alignY } = alignFor(framing, false, mirror);
    return {
      design: {
        ...cleared,
        layout: 'top-gradient',
        videoZoom: zoom,
        videoAlignX: alignX,
        videoAlignY: alignY,
      },
      note: PRODUCT_NOTES.only,
      spans: [],
      places: [],
    };
  }

  const onTop = (box: ProductBox) =>
    framingForBox(shownBox(box, findings), 2 * frameAspect, sourceAspect, face);
  const places: ProductPlace[] = (found.places.length > 1 ? found.places : []).map(
    ({ from, to, ...box }) => ({
      from,
      to,
      top: onTop({ ...box, w: Math.max(box.w, product.w), h: Math.max(box.h, product.h) }),
    }),
  );
  const [longest] = places.toSorted((one, other) => other.to - other.from - (one.to - one.from));
  const cells = { split: 0.5, top: longest?.top ?? onTop(product), bottom: personInCell(face, size) };
  if (longest) longest.top = null;
  const away = found.away.length > 0 ? [PRODUCT_NOTES.away(found.away.length)] : [];
  return {
    design: { ...cleared, dualFrame: dualFrameFor(cells, false, mirror) },
    note: [PRODUCT_NOTES.found, ...away].join(' · '),
    spans: focusSpans([], found.away),
    places,
  };
}

/** Where both frames want the whole picture, the upper frame gets it. */
export function focusSpans(top: readonly Span[], bottom: readonly Span[]): FocusSpan[] {
  const isFree = ({ from, to }: Span) => !top.some((other) => from < other.to && to > other.from);
  const wanted = [
    ...top.map(({ from, to }): FocusSpan => ({ from, to, focus: 'top' })),
    ...bottom.filter(isFree).map(({ from, to }): FocusSpan => ({ from, to, focus: 'bottom' })),
  ].filter(({ from, to }) => Number.isFinite(to - from) && to > from);
  const spans: FocusSpan[] = [];
  for (const span of wanted.sort((one, other) => one.from - other.from)) {
    const last = spans.at(-1);
    if (last?.focus === span.focus && span.from - last.to < SPAN_MERGE_GAP)
      last.to = Math.max(last.to, span.to);
    else spans.push(span);
  }
  return spans;
}

/**
 * Splits the cuts where the focus or the product's place changes. Each piece takes the values that hold at its middle.
 */
export function spanFocusCommands(
  clip: Clip,
  spans: readonly FocusSpan[],
  newId: () => string,
  found: readonly ProductPlace[] = [],
): EditCommand[] {
  const { id: clipId, design } = clip;
  const places = found.length > 1 ? found : [];
  const edges = [...spans.flatMap(({ from, to }) => [from, to]), ...places.slice(1).map(({ from }) => from)];
  const { splits, pieces } = cutPieces(clip, edges, newId);
  const looks: EditCommand[] = [];
  for (const { cut, segmentId, middle } of pieces) {
    const covers = ({ from, to }: Span) => from <= middle && middle < to;
    const focus = spans.find(covers)?.focus;
    if (focus !== cut.focus && (focus || cut.focusAuto)) looks.push(autoFocus(clipId, segmentId, focus));
    const place = places.find(covers);
    if (!place) continue;
    const top = place.top && alignFor(place.top, false, segmentMirrored(cut.mirror, design.mirror));
    looks.push({ type: 'set-segment-dual-top', clipId, segmentId, top });
  }
  return [...splits, ...looks];
}
