/** Which moment of a clip a still shows, what it says there, and by what its picture is known again. */

import { normalizeCaptionOffsetSeconds } from '#ass/ass-text.ts';
import { normalizeCaptionText } from '#captions/caption-lines.ts';
import { buildFinalCaptionExtras, shouldDrawCaptions } from '#captions/caption-render-options.ts';
import { getRenderableSegmentCaptions } from '#captions/segment-captions.ts';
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
  /** 720×1280 when absent; the plan makes the real size of it. */
  renderSize?: Size;
  /** PNG when absent. */
  format?: 'jpg';
  /** Anything but "cover" and "ending" is a moment of the clip. */
  frameKind?: unknown;
  /** The first picture of the cut instead of its first caption. */
  frameSecond?: 'segment-start';
  atSourceSecond?: SourceSeconds;
  /** With `atSourceSecond`: carries the line that is shown there. */
  frameCaption?: boolean;
  /** With `atSourceSecond`: where no line is shown, the clip's usual moment is drawn instead. */
  captionOrBack?: boolean;
  /** No captions, no titles and no brand name. */
  withoutText?: boolean;
  /** Neither hook nor title stands in for a missing caption. */
  noFallbackText?: boolean;
}

/** A picture of one moment, small and with its caption, for the choice between layouts. */
export const lookAtSceneOptions = (atSourceSecond: SourceSeconds): FrameOptions => ({
  renderSize: FAST_PREVIEW_RENDER_SIZE,
  format: 'jpg',
  atSourceSecond,
  frameCaption: true,
  captionOrBack: true,
});

// ---- The moment -------------------------------------------------------------------------------------------

/** So much of a caption has passed when it is shown, if it is long enough: it has come in by then. */
const INTO_CAPTION_SECONDS = 0.45;
const MIN_INTO_CAPTION_SECONDS = 0.12;
const WITHOUT_CAPTION_SECONDS = 0.8;
/** Distance from both ends of the cut. */
const EDGE_SECONDS = 0.05;

const drawnCaptions = (cut: PlanSegment) =>
  getRenderableSegmentCaptions(cut).filter(({ text }) => normalizeCaptionText(text) !== '');

/** The captions of the film, each with the seconds of the body at which it is shown. */
export function filmCaptions(
  plan: RenderPlan,
  payload: RenderPayload,
  fontOverrideExtra: CaptionRenderOptions,
): CaptionEvent[] {
  if (!shouldDrawCaptions(payload.captionStyle)) return [];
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

/** Empty between captions. */
function shownAt({ segments, captions }: FilmedClip, segment: PlanSegment, second: SegmentSeconds) {
  const before = segments.slice(0, segments.indexOf(segment));
  const onBody: JoinedSeconds =
    before.reduce((sum, { durationSeconds }) => sum + durationSeconds, 0) + second;
  const event = captions.find(({ start, end }) => start <= onBody && onBody < end);
  return event ? textOf(event) : { captionText: '' };
}

/** The moment that stands for a clip: its first caption, as it is on the screen. */
export function getRepresentativeFrame(
  clip: FilmedClip,
  /** As the payload holds it. */
  captionOffsetSeconds: unknown,
): FrameScene | null {
  const segment = clip.segments[0];
  if (!segment) return null;
  const [caption] = drawnCaptions(segment);
  const latest = Math.max(EDGE_SECONDS, segment.durationSeconds - EDGE_SECONDS);
  let relativeSecond: SegmentSeconds = WITHOUT_CAPTION_SECONDS;
  if (caption) {
    const half = (caption.endSeconds - caption.startSeconds) / 2;
    const into = clamp(half, MIN_INTO_CAPTION_SECONDS, INTO_CAPTION_SECONDS);
    const shift = normalizeCaptionOffsetSeconds(captionOffsetSeconds);
    relativeSecond = Math.max(EDGE_SECONDS, caption.startSeconds + shift + into);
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

/** The first cut that holds the second, and what it says there; null between and outside the cuts. */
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

/** Null for a clip without a cut. */
export function chooseScene(
  clip: FilmedClip,
  options: FrameOptions,
  captionOffsetSeconds: unknown,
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

/** What is drawn: a card that the clip doesn't have is a moment of the clip instead. */
export function frameKindOf(
  { titlePayload, endingPayload }: Pick<RenderPlan, 'titlePayload' | 'endingPayload'>,
  { frameKind, withoutText }: FrameOptions,
): FrameKind {
  if (withoutText) return 'body';
  if (frameKind === 'ending' && endingPayload) return 'ending';
  return frameKind === 'cover' && titlePayload ? 'cover' : 'body';
}

/** What the subtitle writer draws a still from: one cut that lasts as long as the still and says one thing. */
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
    // The body's pauses lie on another clock: a caption would wait for one to pass.
    speechGaps: [],
  };
}

/**
 * Ends a graph for the picture's format. JPEG holds the full range of brightness: overlays that were mixed in the
 * film's range come out dark unless the whole picture is turned into a film's first. PNG holds other numbers for its
 * colours, and ffmpeg's quick way to them misses some by three levels.
 */
export function frameGraphFor(filter: string, format: unknown): { filter: string; map: string } {
  return format === 'jpg'
    ? { filter: `${filter};[v]format=yuv420p[vj]`, map: '[vj]' }
    : {
        filter: `${filter};[v]scale=flags=bicubic+accurate_rnd+full_chroma_int,format=rgb24[vp]`,
        map: '[vp]',
      };
}

interface FrameFingerprint {
  path: string;
  size: number | null;
  mtimeMs: number | null;
}

/** All that a still depends on, as the text whose hash names its file. */
export function frameKeyText(frame: {
  rendererVersion: string;
  frameKind: FrameKind;
  options: FrameOptions;
  sourceFingerprint: FrameFingerprint;
  scene: FrameScene;
  payload: RenderPayload;
  plan: Pick<RenderPlan, 'renderSize' | 'aspect'> & Partial<Pick<RenderPlan, 'layers'>>;
  /** File name of the person mask that is used. */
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
    // A layer's file may go and come back while the payload stays the same.
    ...(plan.layers && { layers: plan.layers }),
    ...(personMask && { personMasks: [personMask] }),
  });
}
