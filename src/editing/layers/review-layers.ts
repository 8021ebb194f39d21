// Makes the texts that a review adds to a clip for its points and chapters, and keeps them on their scenes when cuts
// change.
import type { JoinedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { cutSpans, joinedLength, outputTimeAt } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { MIN_LAYER_SECONDS, NEW_LAYER_SECONDS } from '#shared/project/editor-limits.ts';
import { type Clip, roundSeconds, type TextLayer } from '#shared/project/project-types.ts';
import { newTextDefaults, type TextLook, withTextLook } from './text-styles.ts';

const PLACEMENTS = {
  point: { x: 0.5, y: 0.2, size: 64, anim: 'slide-up', color: 'yellow' },
  chapter: { x: 0.5, y: 0.08, size: 72, anim: 'fade', color: 'white' },
} as const satisfies Record<string, Partial<TextLayer>>;

/** The texts stand on a bar of their own, so that they can be read on a slide and aren't taken for captions. */
const PLAIN_LOOK: Partial<TextLayer> = { box: 'ink', bold: true };

type ReviewKind = keyof typeof PLACEMENTS;

export interface ReviewText {
  kind: ReviewKind;
  at: SourceSeconds;
  text: string;
  /** Seconds on the screen. */
  show?: number;
}

const SKIP_KEY = /^(point|chapter):(\d+\.\d\d)-\d+\.\d\d$/;
/** Seconds. Review keys round times to hundredths, so closer times are the same moment. */
const SAME_MOMENT = 0.02;

/** Returns null when no cut shows the moment. A teaser only repeats what has its own place later. */
function shownAt(clip: Clip, time: SourceSeconds): JoinedSeconds | null {
  const { segments } = clip;
  const shown = segments.filter(({ sourceStart, sourceEnd }) => sourceStart <= time && time < sourceEnd);
  if (!shown[0]) return null;
  const at = segments.indexOf(shown.find(({ teaser }) => !teaser) ?? shown[0]);
  const before = joinedLength({ ...clip, segments: segments.slice(0, at) });
  return roundSeconds(before + outputTimeAt(time, cutSpans(clip).slice(at)));
}

function spanFrom(clip: Clip, time: SourceSeconds, seconds: number) {
  const from = shownAt(clip, time);
  if (from === null) return null;
  const to = roundSeconds(Math.min(joinedLength(clip), from + seconds));
  return roundSeconds(to - from) < MIN_LAYER_SECONDS ? null : { from, to };
}

/** `style` is the look that the user saved for texts of this kind. */
export function reviewPointLayer(
  item: ReviewText,
  clip: Clip,
  newId: () => string,
  style?: TextLook,
): EditCommand | null {
  const span = spanFrom(clip, item.at, item.show ?? NEW_LAYER_SECONDS);
  if (!span) return null;
  const plain: TextLayer = { id: newId(), kind: 'text', text: item.text, ...span, ...PLACEMENTS[item.kind] };
  return {
    type: 'add-layer',
    clipId: clip.id,
    layer: withTextLook({ ...plain, ...newTextDefaults(clip.design) }, style ?? PLAIN_LOOK),
  };
}

/** A chapter whose first second was cut away begins with the next cut. */
function chapterMoment({ segments }: Clip, time: SourceSeconds): SourceSeconds {
  const starts = segments.filter(({ sourceEnd }) => sourceEnd > time).map(({ sourceStart }) => sourceStart);
  return Math.max(time, Math.min(...starts));
}

export function reviewLayerShifts(before: Clip, after: Clip): EditCommand[] {
  const items = (before.reviewSkip ?? []).flatMap((key) => {
    const [, kind, first] = SKIP_KEY.exec(key) ?? [];
    if (!kind) return [];
    const moment = kind === 'chapter' ? chapterMoment(before, Number(first)) : Number(first);
    return { anim: PLACEMENTS[kind as ReviewKind].anim, moment, from: shownAt(before, moment) };
  });
  return (before.design.layers ?? []).flatMap((layer) => {
    if (layer.kind !== 'text') return [];
    // The entrance animation identifies the kind of text, because styles change its colour and size, and the user may
    // move it.
    const item = items.find(
      ({ anim, from }) => anim === layer.anim && from !== null && Math.abs(from - layer.from) <= SAME_MOMENT,
    );
    const span = item && spanFrom(after, item.moment, layer.to - layer.from);
    if (!span || Math.abs(span.from - layer.from) <= 0.001) return [];
    return { type: 'update-layer', clipId: after.id, layerId: layer.id, patch: span };
  });
}
