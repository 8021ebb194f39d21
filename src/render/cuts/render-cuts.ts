/**
 * Turns the page's cuts into those that are rendered: validated, inside the source, with edges moved into pauses,
 * without duplicates, and split where lines were removed.
 */

import {
  expandSegmentByIncludedCaptions,
  linesWithin,
  markExcludedCaptions,
} from '#captions/segment-captions.ts';
import { isSfxSound } from '#media/sfx-catalog.ts';
import { PREVIEW_MAX_BODY_SECONDS } from '#shared/limits.ts';
import { clamp, positiveOr } from '#shared/numbers.ts';
import { segmentMirrored } from '#shared/orientation.ts';
import { cutKept, type SilenceTrimMode } from '#shared/project/project-types.ts';
import type { CutCaption } from '#shared/render/caption-types.ts';
import type { PayloadCandidate, RenderCut, SegmentAngle } from '#shared/render/render-payload.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import {
  type ExpandLimits,
  easeCaptionsIntoSpeech,
  getAudibleCaptions,
  getCaptionTrimOffsets,
  getNeighborExpandLimits,
  shiftCaptionWords,
} from '#timing/segment-trim.ts';
import type { SilenceMap } from '#timing/silence-map.ts';
import { faceTrackFields } from './cut-framing.ts';
import { dedupeParentSegments } from './render-segment-dedupe.ts';

/** A cut isn't trimmed to less than this, because it would end before its words can be understood. */
const MIN_TRIMMED_SECONDS = 1;
const MIN_CAPTION_SECONDS = 0.25;
const MIN_PREVIEW_SECONDS = 0.35;
const UNMOVED_SECONDS = 0.001;
/** For cuts whose edges the user has chosen, because the user has removed what lies beyond them. */
const NEVER_WIDER: ExpandLimits = { maxExpandStartSeconds: 0, maxExpandEndSeconds: 0 };

export interface CutOptions {
  /** Length of the source. Without it, cuts may end anywhere. */
  mediaDurationSeconds?: number | null;
  trimMode?: SilenceTrimMode;
  silenceMap?: SilenceMap;
  clipMirror?: boolean;
  /** Finds the file of a second camera. */
  angleFile(angle: SegmentAngle): SegmentAngle | null;
  /** The lengths of second cameras in seconds, by path. */
  angleSeconds?: ReadonlyMap<string, number>;
}

export function getCandidateSegments(clip: PayloadCandidate, options: CutOptions): PlanSegment[] {
  const { trimMode = 'off', silenceMap = [] } = options;
  const { segments: sent = [] } = clip;
  const length = positiveOr(options.mediaDurationSeconds, Number.POSITIVE_INFINITY);

  const cuts = sent.flatMap((cut, index) => planCut(cut, index, length, options) ?? []);
  const limits = expandLimitsOf(cuts, options.angleSeconds);
  const trimmed = cuts.map((cut, index) =>
    trimSegmentByCaptions(cut, trimMode, silenceMap, {
      maxDurationSeconds: length,
      expandLimits: limits[index],
    }),
  );
  // Duplicates are removed before cuts are split, because the pieces of one cut are as close together as duplicates.
  const pieces = dedupeParentSegments(trimmed).flatMap((cut) =>
    expandSegmentByIncludedCaptions(cut, silenceMap),
  );
  // When all lines of a clip were removed, the result stays empty. Using the clip's overall range would restore the
  // removed speech.
  if (pieces.length > 0 || sent.length > 0) return pieces;
  const whole = planFlatClip(clip, length);
  return whole ? [trimSegmentByCaptions(whole, trimMode, silenceMap, { maxDurationSeconds: length })] : [];
}

/**
 * Limits how far cuts can be extended. Cuts that are neighbours in the source divide the gap between them, because they
 * would otherwise contain each other's sound. A cut from a second camera stays inside that recording.
 */
function expandLimitsOf(
  cuts: readonly PlanSegment[],
  angleSeconds: CutOptions['angleSeconds'],
): ExpandLimits[] {
  const showsAgain = ({ coldOpen, repeat }: PlanSegment) => coldOpen === true || repeat === true;
  const inSource = cuts
    .filter((cut) => !showsAgain(cut))
    .sort((one, other) => one.startSeconds - other.startSeconds);
  const places = new Map(inSource.map((cut, place) => [cut, place]));
  return cuts.map((cut, index) => {
    if (cut.boundaryEditedByUser) return NEVER_WIDER;
    const place = places.get(cut);
    const [row, at] = place === undefined ? [cuts, index] : [inSource, place];
    const limits = getNeighborExpandLimits(cut.startSeconds, cut.endSeconds, row[at - 1], row[at + 1]);
    const length = cut.angle && angleSeconds?.get(cut.angle.path);
    if (!cut.angle || !length) return limits;
    const { maxExpandStartSeconds: before = Infinity, maxExpandEndSeconds: after = Infinity } = limits;
    const start = cut.startSeconds + cut.angle.offset;
    return {
      maxExpandStartSeconds: Math.min(before, start),
      maxExpandEndSeconds: Math.min(after, length - start - cut.durationSeconds),
    };
  });
}

/** The order of the keys determines their order in the plan file. */
function planCut(
  cut: RenderCut,
  index: number,
  sourceLength: number,
  { clipMirror, angleFile }: CutOptions,
): PlanSegment | null {
  const startSeconds = Math.max(0, cut.sourceStartSeconds);
  const endSeconds = Math.min(sourceLength, cut.sourceEndSeconds);
  if (!cutKept(startSeconds, endSeconds)) return null;
  const durationSeconds = endSeconds - startSeconds;

  const { layout, face, frame, personBlur, focus, dualTop, speed } = cut;
  const { transitionIn, transitionLength, transitionSound, captions, excludedCaptionIndexes = [] } = cut;
  const angle = cut.angle && angleFile(cut.angle);

  return {
    id: cut.id ?? `segment-${index + 1}`,
    startSeconds,
    endSeconds,
    durationSeconds,
    originalStartSeconds: startSeconds,
    originalEndSeconds: endSeconds,
    ...(cut.boundaryEditedByUser && { boundaryEditedByUser: true }),
    ...(cut.coldOpen && { coldOpen: true }),
    ...(cut.repeat && { repeat: true }),
    ...(layout && { layout }),
    ...(face && { face }),
    ...(frame && { frame }),
    ...(segmentMirrored(cut.mirror, clipMirror) && { mirror: true }),
    ...(personBlur !== undefined && { personBlur }),
    ...(focus && { focus }),
    ...(dualTop && { dualTop }),
    ...faceTrackFields(cut),
    ...(speed && { speed }),
    ...(angle && { angle }),
    ...(angle && cut.faceInAngle && { faceInAngle: true }),
    ...(transitionIn && { transitionIn }),
    ...(transitionIn && transitionLength && { transitionLength }),
    ...(transitionIn && isSfxSound(transitionSound) && { transitionSound }),
    text: cut.text ?? '',
    purpose: cut.purpose ?? '',
    captions: markExcludedCaptions(linesWithin(captions, durationSeconds), excludedCaptionIndexes),
    captionsExcludedMarked: true,
    excludedCaptionIndexes,
  };
}

/** Plans a clip without a list of cuts, as stored in older projects. */
function planFlatClip(clip: PayloadCandidate, sourceLength: number): PlanSegment | null {
  const startSeconds = Math.max(0, clip.startSeconds ?? 0);
  const wantedEnd = Math.max(startSeconds + 1, clip.endSeconds ?? 0);
  const endSeconds = Math.min(sourceLength, wantedEnd);
  if (!cutKept(startSeconds, endSeconds)) return null;
  const durationSeconds = endSeconds - startSeconds;
  return {
    id: 'segment-1',
    startSeconds,
    endSeconds,
    durationSeconds,
    text: clip.hook ?? '',
    purpose: clip.reason ?? '',
    captions: linesWithin(clip.captions, durationSeconds),
  };
}

/**
 * Moves a cut's edges close to its speech, but never into a line that the user has placed. If that isn't possible, the
 * cut stays unchanged.
 */
function trimSegmentByCaptions(
  segment: PlanSegment,
  trimMode: SilenceTrimMode,
  silenceMap: SilenceMap,
  { maxDurationSeconds, expandLimits }: { maxDurationSeconds?: number; expandLimits?: ExpandLimits } = {},
): PlanSegment {
  const { startSeconds, endSeconds, durationSeconds } = segment;
  const offsets = getCaptionTrimOffsets(segment, trimMode, silenceMap, expandLimits);
  const placed = segment.captions.filter(({ hand }) => hand);
  const headRoom = placed.map((caption) => caption.startSeconds);
  const tailRoom = placed.map((caption) => durationSeconds - caption.endSeconds);
  const head = Math.max(0 - startSeconds, Math.min(offsets.trimStartSeconds, ...headRoom));
  const sourceLength = positiveOr(maxDurationSeconds, Number.POSITIVE_INFINITY);
  const tail = Math.max(endSeconds - sourceLength, Math.min(offsets.trimEndSeconds, ...tailRoom));
  const moved = Math.abs(head) >= UNMOVED_SECONDS || Math.abs(tail) >= UNMOVED_SECONDS;
  if (silenceMap.length === 0 && !moved) return segment;

  const duration = durationSeconds - head - tail;
  if (duration < MIN_TRIMMED_SECONDS) return segment;
  const audible = getAudibleCaptions(segment.captions, startSeconds, silenceMap);
  const captions = easeCaptionsIntoSpeech(audible, startSeconds, silenceMap).flatMap((caption) => {
    const wantedStart = caption.startSeconds - head;
    const start = Math.max(0, wantedStart);
    const end = Math.min(duration, caption.endSeconds - head);
    if (end <= start + MIN_CAPTION_SECONDS) return [];
    return { ...shiftCaptionWords(caption, start - wantedStart), startSeconds: start, endSeconds: end };
  });
  // Trimming would remove all captions, so the cut stays unchanged.
  if (captions.length === 0) return segment;
  return {
    ...segment,
    startSeconds: startSeconds + head,
    endSeconds: endSeconds - tail,
    durationSeconds: duration,
    captions,
  };
}

/** Returns the first seconds of a clip, measured in the source, before the speed of each cut is applied. */
export function limitSegmentsForPreview(
  segments: PlanSegment[],
  maxDurationSeconds: number = PREVIEW_MAX_BODY_SECONDS,
): PlanSegment[] {
  let left = Math.max(1, maxDurationSeconds || PREVIEW_MAX_BODY_SECONDS);
  const taken: PlanSegment[] = [];
  for (const segment of segments) {
    const length = Math.min(segment.durationSeconds, left);
    if (length <= MIN_PREVIEW_SECONDS) break;
    const captions = segment.captions.flatMap((caption) => captionWithin(caption, length) ?? []);
    taken.push({
      ...segment,
      endSeconds: segment.startSeconds + length,
      durationSeconds: length,
      captions: captions.length > 0 ? captions : segment.captions,
    });
    left -= length;
  }
  return taken.length > 0 ? taken : segments;
}

function captionWithin(caption: CutCaption, length: number): CutCaption | null {
  const startSeconds = clamp(caption.startSeconds || 0, 0, length);
  const wantedEnd = caption.endSeconds || startSeconds + 1;
  const endSeconds = Math.min(length, Math.max(startSeconds + MIN_PREVIEW_SECONDS, wantedEnd));
  return endSeconds <= startSeconds + MIN_CAPTION_SECONDS ? null : { ...caption, startSeconds, endSeconds };
}
