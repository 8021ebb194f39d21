/**
 * From the cuts that the page sent to those that are rendered: cleaned, inside the source, their edges moved into
 * the pauses, each passage once, and a cut with removed lines split into one piece for each kept line.
 */

import {
  expandSegmentByIncludedCaptions,
  markExcludedCaptions,
  normalizeSegmentCaptions,
} from '#captions/segment-captions.ts';
import { isSfxSound } from '#media/sfx-catalog.ts';
import { PREVIEW_MAX_BODY_SECONDS } from '#shared/limits.ts';
import { clamp, finiteNumber, positiveOr } from '#shared/numbers.ts';
import { segmentMirrored } from '#shared/orientation.ts';
import { cutKept, type Layout } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { CutCaption } from '#shared/render/caption-types.ts';
import type { SegmentAngle } from '#shared/render/render-payload.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { normalizeShortsSpeed } from '#timing/playback-speed.ts';
import { normalizeSegmentTransition, normalizeTransitionLength } from '#timing/segment-transitions.ts';
import {
  type ExpandLimits,
  easeCaptionsIntoSpeech,
  getAudibleCaptions,
  getCaptionTrimOffsets,
  getNeighborExpandLimits,
  shiftCaptionWords,
} from '#timing/segment-trim.ts';
import type { SilenceMap } from '#timing/silence-map.ts';
import { normalizeFaceSummary, normalizeFaceTrackFields, normalizeSegmentFrame } from './cut-framing.ts';
import { dedupeParentSegments } from './render-segment-dedupe.ts';

/** A cut trimmed shorter than this would flash by before its words are heard. */
const MIN_TRIMMED_SECONDS = 1;
const MIN_CAPTION_SECONDS = 0.25;
const MIN_PREVIEW_SECONDS = 0.35;
const UNMOVED_SECONDS = 0.001;
/** Of a cut whose edges the user chose: beyond them lies what they took out. */
const NEVER_WIDER: ExpandLimits = { maxExpandStartSeconds: 0, maxExpandEndSeconds: 0 };

export interface CutOptions {
  /** Of the source; without it cuts may end anywhere. */
  mediaDurationSeconds?: number | null;
  trimMode?: unknown;
  silenceMap?: SilenceMap;
  clipMirror?: unknown;
  /** Finds the file of a second camera. */
  normalizeSegmentAngle(value: unknown): SegmentAngle | null;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/** `candidate` is taken as the page sent it. */
export function getCandidateSegments(candidate: unknown, options: CutOptions): PlanSegment[] {
  const { trimMode = 'off', silenceMap = [] } = options;
  const clip = asRecord(candidate) ?? {};
  const sent = Array.isArray(clip.segments) ? clip.segments : [];
  const length = positiveOr(finiteNumber(options.mediaDurationSeconds), Number.POSITIVE_INFINITY);

  const cuts = sent.flatMap((cut, index) => readCut(asRecord(cut) ?? {}, index, length, options) ?? []);
  const limits = expandLimitsOf(cuts);
  const trimmed = cuts.map((cut, index) =>
    trimSegmentByCaptions(cut, trimMode, silenceMap, {
      maxDurationSeconds: length,
      expandLimits: limits[index],
    }),
  );
  // Doubles are looked for among whole cuts: pieces of one cut lie as close together as doubles do.
  const pieces = dedupeParentSegments(trimmed).flatMap((cut) =>
    expandSegmentByIncludedCaptions(cut, silenceMap),
  );
  // A clip whose lines were all removed stays empty: its flat range would bring that speech back.
  if (pieces.length > 0 || sent.length > 0) return pieces;
  const whole = readFlatClip(clip, length);
  return whole ? [trimSegmentByCaptions(whole, trimMode, silenceMap, { maxDurationSeconds: length })] : [];
}

/** Cuts that were moved apart still share the gap between them in the source, or they would play each other's sound. */
function expandLimitsOf(cuts: readonly PlanSegment[]): ExpandLimits[] {
  const showsAgain = ({ coldOpen, repeat }: PlanSegment) => coldOpen === true || repeat === true;
  const inSource = cuts
    .filter((cut) => !showsAgain(cut))
    .sort((one, other) => one.startSeconds - other.startSeconds);
  const places = new Map(inSource.map((cut, place) => [cut, place]));
  return cuts.map((cut, index) => {
    if (cut.boundaryEditedByUser) return NEVER_WIDER;
    const place = places.get(cut);
    const [row, at] = place === undefined ? [cuts, index] : [inSource, place];
    return getNeighborExpandLimits(cut.startSeconds, cut.endSeconds, row[at - 1], row[at + 1]);
  });
}

/** The order of the keys is that of the plan file. */
function readCut(
  cut: Record<string, unknown>,
  index: number,
  sourceLength: number,
  { clipMirror, normalizeSegmentAngle }: CutOptions,
): PlanSegment | null {
  const startSeconds = Math.max(0, finiteNumber(cut.sourceStartSeconds) ?? 0);
  const endSeconds = Math.min(sourceLength, finiteNumber(cut.sourceEndSeconds) ?? 0);
  if (!cutKept(startSeconds, endSeconds)) return null;
  const durationSeconds = endSeconds - startSeconds;

  const face = normalizeFaceSummary(cut.face);
  const frame = normalizeSegmentFrame(cut.frame);
  const dualTop = normalizeSegmentFrame(cut.dualTop);
  const speed = finiteNumber(cut.speed);
  const angle = normalizeSegmentAngle(cut.angle);
  const transitionIn = normalizeSegmentTransition(cut.transitionIn);
  const transitionLength = transitionIn && normalizeTransitionLength(cut.transitionLength);
  const captions = Array.isArray(cut.captions) ? cut.captions : [];
  const excluded = Array.isArray(cut.excludedCaptionIndexes) ? cut.excludedCaptionIndexes : [];

  return {
    id: textOf(cut.id) || `segment-${index + 1}`,
    startSeconds,
    endSeconds,
    durationSeconds,
    originalStartSeconds: startSeconds,
    originalEndSeconds: endSeconds,
    ...(cut.boundaryEditedByUser ? { boundaryEditedByUser: true } : {}),
    ...(cut.coldOpen === true && { coldOpen: true }),
    ...(cut.repeat === true && { repeat: true }),
    ...(textOf(cut.layout) && { layout: cut.layout as Layout }),
    ...(face && { face }),
    ...(frame && { frame }),
    ...(segmentMirrored(cut.mirror, clipMirror) && { mirror: true }),
    ...('personBlur' in cut && { personBlur: cut.personBlur as PlanSegment['personBlur'] }),
    ...((cut.focus === 'top' || cut.focus === 'bottom') && { focus: cut.focus }),
    ...(dualTop && { dualTop }),
    ...normalizeFaceTrackFields(cut),
    ...(speed !== null && speed > 0 && { speed: normalizeShortsSpeed(speed) }),
    ...(angle && { angle }),
    ...(angle && cut.faceInAngle === true && { faceInAngle: true }),
    ...(transitionIn && { transitionIn }),
    ...(transitionLength && { transitionLength }),
    ...(transitionIn && isSfxSound(cut.transitionSound) && { transitionSound: cut.transitionSound }),
    text: textOf(cut.text),
    purpose: textOf(cut.purpose),
    captions: markExcludedCaptions(normalizeSegmentCaptions(captions, durationSeconds), excluded),
    captionsExcludedMarked: true,
    excludedCaptionIndexes: excluded,
  };
}

/** A candidate that never got a list of cuts, as older projects hold them. */
function readFlatClip(clip: Record<string, unknown>, sourceLength: number): PlanSegment | null {
  const startSeconds = Math.max(0, finiteNumber(clip.startSeconds) ?? 0);
  const wantedEnd = Math.max(startSeconds + 1, finiteNumber(clip.endSeconds) ?? 0);
  const endSeconds = Math.min(sourceLength, wantedEnd);
  if (!cutKept(startSeconds, endSeconds)) return null;
  const durationSeconds = endSeconds - startSeconds;
  return {
    id: 'segment-1',
    startSeconds,
    endSeconds,
    durationSeconds,
    text: textOf(clip.hook),
    purpose: textOf(clip.reason),
    captions: normalizeSegmentCaptions(Array.isArray(clip.captions) ? clip.captions : [], durationSeconds),
  };
}

/**
 * Moves the edges of a cut to its speech, but never into a line that the user placed. A trim that can't be made safely
 * leaves the cut as it was.
 */
function trimSegmentByCaptions(
  segment: PlanSegment,
  trimMode: unknown,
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
  // The edges would move while the captions stay behind.
  if (captions.length === 0) return segment;
  return {
    ...segment,
    startSeconds: startSeconds + head,
    endSeconds: endSeconds - tail,
    durationSeconds: duration,
    captions,
  };
}

/** The first seconds of a clip, counted in the source: each cut's own speed comes later. */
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
