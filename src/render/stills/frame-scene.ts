/** Chooses the moment of a clip and the caption that a still shows, and builds the key for its cached picture. */

import { normalizeCaptionText } from '#captions/caption-lines.ts';
import { buildFinalCaptionExtras } from '#captions/caption-render-options.ts';
import { getRenderableSegmentCaptions } from '#captions/segment-captions.ts';
import { PNG_COLOURS } from '#media/ffmpeg/picture-colours.ts';
import type { JoinedSeconds, SegmentSeconds, SourceSeconds } from '#shared/clocks.ts';
import { FAST_PREVIEW_RENDER_SIZE } from '#shared/limits.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { CaptionEvent, CaptionRenderOptions, RenderCandidate } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { FrameScene, PlanSegment, RenderPlan, Size } from '#shared/render/render-types.ts';
import { buildCaptionEventsForCandidate } from '#subtitles/events/candidate-events.ts';
import { rateOf } from '#timing/segment-speed.ts';

export type FrameKind = 'body' | 'cover' | 'ending';

export interface FrameOptions {
  /** 720×1280 if undefined. The plan computes the actual size from it. */
  renderSize?: Size;
  /** PNG if undefined. */
  format?: 'jpg';
  /** "cover" or "ending" for a card. Any other value is a moment of the clip. */
  frameKind?: unknown;
  /** Shows the cut's first picture instead of its first caption. */
  frameSecond?: 'segment-start';
  atSourceSecond?: SourceSeconds;
  /** Together with `atSourceSecond`: includes the caption at that moment. */
  frameCaption?: boolean;
  /** Together with `atSourceSecond`: if there is no caption at that moment, the clip's default moment is used. */
  captionOrBack?: boolean;
  withoutText?: boolean;
  /** Shows neither opening sentence nor title when there is no caption. */
  noFallbackText?: boolean;
}

/** Options for a small picture of one moment with its caption, for choosing a layout. */
export const lookAtSceneOptions = (atSourceSecond: SourceSeconds): FrameOptions => ({
  renderSize: FAST_PREVIEW_RENDER_SIZE,
  format: 'jpg',
  atSourceSecond,
  frameCaption: true,
  captionOrBack: true,
});

// ---- The moment -------------------------------------------------------------------------------------------

/**
 * Seconds after a caption's start at which it is shown, because its entrance animation has ended by then. Short
 * captions are shown earlier.
 */
const INTO_CAPTION_SECONDS = 0.45;
const MIN_INTO_CAPTION_SECONDS = 0.12;
const WITHOUT_CAPTION_SECONDS = 0.8;
/** Minimum distance from both ends of the cut, in seconds. */
const EDGE_SECONDS = 0.05;

const drawnCaptions = (cut: PlanSegment) =>
  getRenderableSegmentCaptions(cut).filter(({ text }) => normalizeCaptionText(text) !== '');

/** Returns the export's captions with their times in the clip. */
export function filmCaptions(
  plan: RenderPlan,
  payload: RenderPayload,
  fontOverrideExtra: CaptionRenderOptions,
): CaptionEvent[] {
  if (payload.captionStyle === 'none') return [];
  const { renderCandidate: candidate, durationSeconds: duration } = plan;
  const options = buildFinalCaptionExtras(payload, plan, { fontOverrideExtra });
  const clip = { duration, clipStart: 0, clipEnd: duration, layout: payload.layout };
  return buildCaptionEventsForCandidate({ candidate, options, ...clip });
}

const textOf = ({ cueText, captionId, mergedCaptionIds }: CaptionEvent) => ({
  captionText: cueText,
  captionIds: mergedCaptionIds ?? (captionId === null ? [] : [captionId]),
});

interface FilmedClip extends Pick<RenderPlan, 'segments' | 'renderCandidate'> {
  captions: readonly CaptionEvent[];
}

/** Returns the caption at a moment. Between captions its text is empty. */
function shownAt({ segments, captions }: FilmedClip, segment: PlanSegment, second: SegmentSeconds) {
  const before = segments.slice(0, segments.indexOf(segment));
  const onBody: JoinedSeconds =
    before.reduce((sum, { durationSeconds }) => sum + durationSeconds, 0) + second;
  const event = captions.find(({ start, end }) => start <= onBody && onBody < end);
  return event ? textOf(event) : { captionText: '' };
}

/** Returns the default moment of a clip, which shows its first caption. */
export function getRepresentativeFrame(clip: FilmedClip, captionOffsetSeconds = 0): FrameScene | null {
  const segment = clip.segments[0];
  if (!segment) return null;
  const [caption] = drawnCaptions(segment);
  const latest = Math.max(EDGE_SECONDS, segment.durationSeconds - EDGE_SECONDS);
  let relativeSecond: SegmentSeconds = WITHOUT_CAPTION_SECONDS;
  if (caption) {
    const half = (caption.endSeconds - caption.startSeconds) / 2;
    const into = clamp(half, MIN_INTO_CAPTION_SECONDS, INTO_CAPTION_SECONDS);
    relativeSecond = Math.max(EDGE_SECONDS, caption.startSeconds + captionOffsetSeconds + into);
  }
  relativeSecond = Math.min(latest, relativeSecond);
  const shown = shownAt(clip, segment, relativeSecond);
  return {
    segment,
    relativeSecond,
    sourceSecond: segment.startSeconds + relativeSecond * rateOf(segment),
    ...shown,
    captionText:
      shown.captionText ||
      normalizeCaptionText(caption?.text) ||
      normalizeCaptionText(segment.text) ||
      normalizeCaptionText(clip.renderCandidate.hook),
  };
}

/** Returns the first cut that contains the second, with its caption at that time; null when no cut does. */
export function frameAtSourceSecond(
  clip: FilmedClip,
  sourceSecond: SourceSeconds,
  { frameCaption }: Pick<FrameOptions, 'frameCaption'>,
): FrameScene | null {
  const segment = clip.segments.find(
    ({ startSeconds, endSeconds }) => startSeconds <= sourceSecond && endSeconds > sourceSecond,
  );
  if (!segment) return null;
  const relativeSecond: SegmentSeconds = (sourceSecond - segment.startSeconds) / rateOf(segment);
  const shown = frameCaption === true ? shownAt(clip, segment, relativeSecond) : { captionText: '' };
  return { segment, relativeSecond, sourceSecond, ...shown };
}

function pickAtScene(
  scene: FrameScene | null,
  fallback: FrameScene | null,
  captionOrBack: boolean | undefined,
): FrameScene | null {
  return scene === null || (captionOrBack === true && scene.captionText === '') ? fallback : scene;
}

/** Returns null for a clip without a cut. */
export function chooseScene(
  clip: FilmedClip,
  options: FrameOptions,
  captionOffsetSeconds?: number,
): FrameScene | null {
  let usual = getRepresentativeFrame(clip, captionOffsetSeconds);
  if (usual && options.frameSecond === 'segment-start') {
    usual = { ...usual, relativeSecond: 0, sourceSecond: usual.segment.startSeconds };
  }
  const { atSourceSecond, captionOrBack } = options;
  if (atSourceSecond === undefined || !Number.isFinite(atSourceSecond)) return usual;
  const asked = frameAtSourceSecond(clip, atSourceSecond, options);
  return pickAtScene(asked, usual, captionOrBack);
}

// ---- The picture ------------------------------------------------------------------------------------------

/** Returns what to draw. If the clip doesn't have the requested card, a moment of the clip is drawn instead. */
export function frameKindOf(
  { titlePayload, endingPayload }: Pick<RenderPlan, 'titlePayload' | 'endingPayload'>,
  { frameKind, withoutText }: FrameOptions,
): FrameKind {
  if (withoutText) return 'body';
  if (frameKind === 'ending' && endingPayload) return 'ending';
  return frameKind === 'cover' && titlePayload ? 'cover' : 'body';
}

/** Returns a clip with one cut that is as long as the still and has one caption, for the subtitle document. */
export function buildFrameCandidate(
  { renderCandidate }: Pick<RenderPlan, 'renderCandidate'>,
  { segment, captionText: text, captionIds = [] }: FrameScene,
  durationSeconds: number,
  { noFallbackText }: Pick<FrameOptions, 'noFallbackText'>,
): RenderCandidate {
  const { startSeconds: sourceStartSeconds, endSeconds: sourceEndSeconds, captions } = segment;
  const caption = {
    id: captionIds[0],
    ...(captionIds.length > 1 && { mergedCaptionIds: captionIds }),
    startSeconds: 0,
    endSeconds: durationSeconds,
    text,
    cues: [text],
  };
  return {
    ...renderCandidate,
    ...(noFallbackText && { hook: '', title: '' }),
    segments: [{ sourceStartSeconds, sourceEndSeconds, captions }],
    startSeconds: 0,
    endSeconds: durationSeconds,
    durationSeconds,
    captions: text ? [caption] : [],
    // The clip's pauses use another clock, and would delay the caption.
    speechGaps: [],
  };
}

/**
 * Ends a graph for the picture's file format. JPEG uses the full brightness range, so the whole picture is first
 * converted to a video's range; otherwise overlays would be too dark. PNG uses RGB, for which ffmpeg's fast conversion
 * is off by up to three levels.
 */
export function frameGraphFor(filter: string, format: unknown): { filter: string; map: string } {
  return format === 'jpg'
    ? { filter: `${filter};[v]format=yuv420p[vj]`, map: '[vj]' }
    : {
        filter: `${filter};[v]scale=flags=bicubic+accurate_rnd+full_chroma_int,format=rgb24,${PNG_COLOURS}[vp]`,
        map: '[vp]',
      };
}

interface FrameFingerprint {
  path: string;
  size: number | null;
  mtimeMs: number | null;
}

/** Returns a text of everything that affects a still. Its hash is the file's name. */
export function frameKeyText(frame: {
  rendererVersion: string;
  frameKind: FrameKind;
  options: FrameOptions;
  sourceFingerprint: FrameFingerprint;
  scene: FrameScene;
  payload: RenderPayload;
  plan: Pick<RenderPlan, 'renderSize' | 'aspect'> & Partial<Pick<RenderPlan, 'layers'>>;
  /** File name of the person mask, if one is used. */
  personMask: string | null;
}): string {
  const { options, plan, personMask } = frame;
  const { bypassFrameCache: _, ...payload } = frame.payload;
  return JSON.stringify({
    rendererVersion: frame.rendererVersion,
    frameKind: frame.frameKind,
    ...(options.withoutText && { withoutText: true }),
    ...(options.format === 'jpg' && { format: 'jpg' }),
    ...(typeof options.atSourceSecond === 'number' && { atSourceSecond: options.atSourceSecond }),
    ...(options.frameCaption === true && { frameCaption: true }),
    ...(options.captionOrBack === true && { captionOrBack: true }),
    ...(options.noFallbackText && { noFallbackText: true }),
    sourceFingerprint: frame.sourceFingerprint,
    sourceSecond: roundTo(frame.scene.sourceSecond, 3),
    payload,
    renderSize: plan.renderSize,
    aspect: plan.aspect,
    // A layer's file may disappear and return while the payload stays the same.
    ...(plan.layers && { layers: plan.layers }),
    ...(personMask && { personMasks: [personMask] }),
  });
}
