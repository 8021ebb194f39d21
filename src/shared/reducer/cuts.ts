import { clamp } from '../numbers.ts';
import { wordsBetween } from '../project/captions/caption-builder.ts';
import { linesFrom, splitHandLines } from '../project/captions/hand-captions.ts';
import { mergeFields, text } from '../project/checks/fields.ts';
import { cleanShots, segmentFields } from '../project/checks/project-normalize.ts';
import { cutLength, joinedLength } from '../project/cuts/cut-times.ts';
import {
  cleanTrackGaps,
  cleanTrackRows,
  cutSegmentTracks,
  type SourceRange,
  withOwnFaces,
} from '../project/cuts/face-rows.ts';
import { buildSegment, partsAround, type WantedCut } from '../project/cuts/segment-builder.ts';
import { shiftForLength } from '../project/cuts/shift-for-length.ts';
import type { CommandType, Patch } from '../project/edit-commands.ts';
import {
  type Caption,
  type Clip,
  clipSpeed,
  cutKept,
  MAX_VIDEO_ZOOM,
  MIN_VIDEO_ZOOM,
  type Project,
  roundSeconds,
  type Segment,
} from '../project/project-types.ts';
import { changeClip, changeSegment, cutRange, moved, type Reducers } from './steps.ts';

type CutCommand =
  | Extract<CommandType, `${string}-segment` | `set-segment-${string}`>
  | 'delete-word-range'
  | 'set-cold-open'
  | 'set-follow-person';

/** Sets single fields of a cut. Null removes a field, and an invalid value changes nothing. */
function setFields(
  project: Project,
  at: { clipId: string; segmentId: string },
  fields: Patch<Segment>,
): Project {
  return changeSegment(project, at, (segment) => mergeFields(segment, fields, segmentFields));
}

/** Sets fields in several cuts. `values` maps cut ids to values. */
function setInEach<Value>(
  project: Project,
  clipId: string,
  values: Record<string, Value>,
  fields: (value: Value, segment: Segment) => Patch<Segment>,
): Project {
  return changeClip(project, clipId, (clip) => ({
    ...clip,
    segments: clip.segments.map((segment) =>
      Object.hasOwn(values ?? {}, segment.id)
        ? mergeFields(segment, fields(values[segment.id]!, segment), segmentFields)
        : segment,
    ),
  }));
}

const rebuilt = (project: Project, wanted: WantedCut, earlier: Segment, isPart = false) =>
  buildSegment(project.transcript, wanted, earlier, { sameWords: true, isPart });

function countWords({ transcript }: Project, [start, end]: SourceRange): number {
  const heard = transcript && wordsBetween(transcript.words, start, end);
  return heard ? heard.to - heard.from + 1 : 0;
}

function isFree(clip: Clip, segmentId: unknown): segmentId is string {
  return text(1)(segmentId) !== null && clip.segments.every((segment) => segment.id !== segmentId);
}

export const cutReducers: Reducers<CutCommand> = {
  'add-segment': (project, { clipId, segmentId, sourceStart, sourceEnd, like, repeat }) =>
    changeClip(project, clipId, (clip) => {
      const range = cutRange(project, sourceStart, sourceEnd);
      if (!range || !isFree(clip, segmentId)) return null;
      const [start, end] = range;
      const wanted = { id: segmentId, sourceStart: start, sourceEnd: end, boundaryEditedByUser: false };
      const example = clip.segments.find((segment) => segment.id === like);
      const segment = buildSegment(project.transcript, wanted, example);
      return { ...clip, segments: [...clip.segments, repeat ? { ...segment, repeat } : segment] };
    }),

  'split-segment': (project, { clipId, segmentId, atSourceSeconds, newSegmentId }) =>
    changeClip(project, clipId, (clip) => {
      const place = clip.segments.findIndex((segment) => segment.id === segmentId);
      const whole = clip.segments[place];
      const at = roundSeconds(atSourceSeconds);
      if (!whole || !isFree(clip, newSegmentId)) return null;
      if (!cutKept(whole.sourceStart, at) || !cutKept(at, whole.sourceEnd)) return null;
      const lines = splitHandLines(clip, whole, at, newSegmentId);
      const part = (id: string, sourceStart: number, sourceEnd: number, captions: Caption[]) =>
        rebuilt(
          project,
          { id, sourceStart, sourceEnd, boundaryEditedByUser: true },
          { ...whole, captions },
          true,
        );
      const parts = [
        part(whole.id, whole.sourceStart, at, lines.head),
        part(newSegmentId, at, whole.sourceEnd, lines.tail),
      ];
      return { ...clip, segments: clip.segments.toSpliced(place, 1, ...parts) };
    }),

  'move-segment': (project, { clipId, segmentId, toIndex }) =>
    changeClip(project, clipId, (clip) => {
      const place = clip.segments.findIndex((segment) => segment.id === segmentId);
      return { ...clip, segments: moved(clip.segments, place, toIndex) };
    }),

  'trim-segment': (project, { clipId, segmentId, sourceStart, sourceEnd, repeat }) =>
    changeSegment(project, { clipId, segmentId }, (segment) => {
      const range = cutRange(project, sourceStart, sourceEnd);
      if (!range) return null;
      const [start, end] = range;
      const marked = repeat ? { ...segment, repeat } : segment;
      if (start === segment.sourceStart && end === segment.sourceEnd) return marked;
      const wanted = { id: segment.id, sourceStart: start, sourceEnd: end, boundaryEditedByUser: true };
      const captions = start > segment.sourceStart ? linesFrom(start, segment.captions) : segment.captions;
      return rebuilt(project, wanted, { ...marked, captions });
    }),

  'remove-segment': (project, { clipId, segmentId }) =>
    changeClip(project, clipId, (clip) => ({
      ...clip,
      segments: clip.segments.filter((segment) => segment.id !== segmentId),
    })),

  'delete-word-range': (project, { clipId, segmentId, fromSourceSeconds, toSourceSeconds, newSegmentId }) =>
    changeClip(project, clipId, (clip) => {
      const place = clip.segments.findIndex((segment) => segment.id === segmentId);
      const whole = clip.segments[place];
      const from = roundSeconds(fromSourceSeconds);
      const to = roundSeconds(toSourceSeconds);
      if (!whole || !(from < to) || from < whole.sourceStart || to > whole.sourceEnd) return null;
      const { head, tail } = partsAround(whole, from, to);
      if (head && tail && !isFree(clip, newSegmentId)) return null;
      const left = [head, tail].reduce((sum, range) => sum + (range ? countWords(project, range) : 0), 0);
      // A removed pause contains no words, so the remaining parts still have all of them.
      const isPart = left === countWords(project, [whole.sourceStart, whole.sourceEnd]);
      const earlier = head || !tail ? whole : { ...whole, captions: linesFrom(tail[0], whole.captions) };
      const part = (id: string, [sourceStart, sourceEnd]: SourceRange) =>
        rebuilt(project, { id, sourceStart, sourceEnd, boundaryEditedByUser: true }, earlier, isPart);
      const parts = [
        ...(head ? [part(whole.id, head)] : []),
        ...(tail ? [part(head ? newSegmentId : whole.id, tail)] : []),
      ];
      return { ...clip, segments: clip.segments.toSpliced(place, 1, ...parts) };
    }),

  /** Layers and narration stay on their scenes, which move by the change in the opening's length. */
  'set-cold-open': (project, { clipId, segmentId, teaser }) =>
    changeClip(project, clipId, (clip) => {
      const place = clip.segments.findIndex((segment) => segment.id === segmentId);
      const chosen = clip.segments[place];
      if (!chosen) return null;
      const { teaser: _, ...rest } = chosen;
      const opening: Segment = { ...rest, coldOpen: true, ...(teaser && { teaser }) };
      // A teaser may have been split into parts, and only the first of them is marked as the cold open.
      const others = clip.segments.filter((cut) => cut !== chosen && !cut.coldOpen && !cut.teaser);
      const opened = { ...clip, segments: [opening, ...others] };
      // A cut at the end was probably just added to become the opening, so the other scenes move by its whole length.
      const isLast = place > 0 && place === clip.segments.length - 1;
      const cameIn = isLast ? cutLength(chosen, clipSpeed(clip)) : 0;
      const removed = joinedLength(clip) - joinedLength(opened);
      return shiftForLength(opened, joinedLength(opened) - cameIn + removed);
    }),

  'set-segment-speed': (project, { speed, ...at }) => setFields(project, at, { speed }),
  'set-segment-layout': (project, { layout, ...at }) => setFields(project, at, { layout }),
  'set-segment-frame': (project, { frame, ...at }) => setFields(project, at, { frame }),
  'set-segment-auto-frames': (project, { clipId, frames }) =>
    setInEach(project, clipId, frames, (autoFrame) => ({ autoFrame })),
  'set-segment-dual-top': (project, { top, ...at }) => setFields(project, at, { dualTop: top }),
  'set-segment-focus': (project, { focus, auto, ...at }) =>
    setFields(project, at, { focus, focusAuto: (focus && auto) || null }),
  'set-segment-person-blur': (project, { personBlur, ...at }) => setFields(project, at, { personBlur }),

  'set-segment-angles': (project, { clipId, angles }) => {
    const known = (id: string | null) => project.angles?.some((angle) => angle.id === id);
    const shown = setInEach(project, clipId, angles, (angle, cut) =>
      angle !== (cut.angle ?? null) && (angle === null || known(angle)) ? { angle, autoFrame: null } : {},
    );
    return changeClip(shown, clipId, (clip) => ({ ...clip, segments: clip.segments.map(withOwnFaces) }));
  },
  'set-segment-faces': (project, { clipId, faces }) =>
    setInEach(project, clipId, faces, (face) => ({ face })),
  'set-follow-person': (project, { clipId, seed }) =>
    changeClip(project, clipId, (clip) => ({
      ...clip,
      segments: clip.segments.map((segment) => mergeFields(segment, { followPick: seed }, segmentFields)),
    })),

  'set-segment-track': (project, command) =>
    changeSegment(project, command, (segment) => {
      const [from, to] = command.range ?? [];
      const given = Number.isFinite(from) && Number.isFinite(to) && to! > from!;
      const start = given ? roundSeconds(from!) : segment.sourceStart;
      const end = given ? roundSeconds(to!) : segment.sourceEnd;
      const { faceTrack, faceTrackGaps, faceTrackPeople, faceTrackPeopleGaps, shots, faceAngle, ...rest } =
        segment;
      const tracks = cutSegmentTracks(
        {
          sourceStart: start,
          sourceEnd: end,
          ...(command.faceTrack && {
            faceTrack: cleanTrackRows(command.faceTrack, start, end),
            faceTrackGaps: cleanTrackGaps(command.faceTrackGaps, start, end),
          }),
          ...(command.faceTrackPeople && {
            faceTrackPeople: cleanTrackRows(command.faceTrackPeople, start, end, true),
            faceTrackPeopleGaps: cleanTrackGaps(command.faceTrackPeopleGaps, start, end, true),
          }),
          ...(command.shots && { shots: cleanShots(command.shots, start, end) }),
        },
        segment.sourceStart,
        segment.sourceEnd,
      );
      const fields: Patch<Segment> = { faceAngle: (command.faceTrack && command.faceAngle) || null };
      if ('followPick' in command) {
        const { followPick } = command;
        fields.followPick = followPick && segmentFields.followPick(followPick);
      }
      if ('faceZoom' in command) {
        const { faceZoom } = command;
        const zoom = typeof faceZoom === 'number' && Number.isFinite(faceZoom);
        fields.faceZoom = zoom ? clamp(faceZoom, MIN_VIDEO_ZOOM, MAX_VIDEO_ZOOM) : null;
      }
      return mergeFields({ ...rest, ...tracks }, fields, segmentFields);
    }),

  /** Without a transition, its length and sound are removed, too. */
  'set-segment-transition': (project, { transition, ...at }) =>
    setFields(project, at, {
      transitionIn: transition,
      ...(!transition && { transitionLength: null, transitionSound: null }),
    }),
  'set-segment-transition-style': (project, { length, ...at }) =>
    changeSegment(project, at, (segment) =>
      segment.transitionIn ? mergeFields(segment, { transitionLength: length }, segmentFields) : null,
    ),
  'set-segment-transition-sound': (project, { sound, ...at }) =>
    changeSegment(project, at, (segment) =>
      segment.transitionIn ? mergeFields(segment, { transitionSound: sound }, segmentFields) : null,
    ),
};
