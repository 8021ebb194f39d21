import type { OkAnswer } from '#shared/answer.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import type { FaceSummary, PersonSeed, SegmentTracks } from '#shared/project/project-types.ts';

interface OfSource {
  projectId: string;
  videoPath: string;
}

interface Stretch {
  start: SourceSeconds;
  end: SourceSeconds;
}

type Cuts = (Stretch & { id: string })[];

/** Frames are read upright. */
interface OfFrames extends OfSource {
  rotate?: number;
}

interface FoundFaces {
  /** By cut id. */
  faces: Record<string, FaceSummary | null>;
  /** The two people of a talk, the left one first. */
  people: FaceSummary[] | null;
}

export interface TrackWishes {
  follow?: PersonSeed;
  pair?: PersonSeed[];
  /** Measures how much each mouth moves, which tells who speaks. */
  mouth?: boolean;
  /** For a wide shot of many small faces. */
  crowd?: boolean;
}

export interface FaceTrackRecord extends Pick<SegmentTracks, 'faceTrack' | 'faceTrackGaps' | 'shots'> {
  /** Both are null without two people. With mouth scores a row is [t, cx, cy, h, person, mouth, head]. */
  faceTrackPeople: number[][] | null;
  faceTrackPeopleGaps: number[][] | null;
  /** 2 when the samples came from a careful search or one for crowds. */
  pass: 1 | 2;
  passWidth: number;
  complete: boolean;
  /** "largest": the chosen person isn't in this cut. */
  follow?: 'picked' | 'largest';
  /** Only of a crowd. */
  people?: (PersonSeed & { seen: number })[];
  /** As it was asked for: the cut may have been trimmed since. */
  range: [SourceSeconds, SourceSeconds];
}

export interface TrackedFaces extends FoundFaces {
  tracks: Record<string, FaceTrackRecord>;
  /** Several faces were seen at once in some cut. */
  many: boolean;
  cancelled: boolean;
  /** Nobody stopped it, yet some cut is missing or unfinished. */
  partial: boolean;
  elapsedMs: number;
}

export interface PersonSpot extends PersonSeed {
  /** From 0, left to right. */
  id: number;
  /** In how many frames. */
  seen: number;
  firstAt: SourceSeconds;
  /** When the face was nearest to its usual place. */
  at: SourceSeconds;
  mouth?: number;
  /** A small picture of the face, as a data URL. */
  thumb?: string;
}

/** At how many of `total` moments the source, turned this way, showed a face. */
export interface UprightCounts {
  counts: Record<0 | 90 | 180 | 270, number>;
  total: number;
}

export interface FaceProgress {
  projectId: string;
  index: number;
  count: number;
  pass: 1 | 2;
  ratio: number;
}

export interface VisionPushes {
  'qx:shorts:faces:progress': FaceProgress;
}

export interface VisionRequests {
  /** `givesWay`: nobody waits for it, so it answers with what it has as soon as another finder wants its turn. */
  'qx:shorts:faces:analyze': (
    payload: OfFrames & { segments: Cuts; waitMs?: number; givesWay?: boolean },
  ) => OkAnswer<FoundFaces>;
  'qx:shorts:faces:track': (payload: OfFrames & TrackWishes & { segments: Cuts }) => OkAnswer<TrackedFaces>;
  'qx:shorts:faces:track-cancel': (payload: { projectId: string }) => OkAnswer;
  'qx:shorts:faces:people': (
    payload: OfFrames & Stretch & { crowd?: boolean; thumbs?: boolean },
  ) => OkAnswer<{ people: PersonSpot[] }>;
  'qx:shorts:faces:upright': (payload: OfSource & { durationSeconds: number }) => OkAnswer<UprightCounts>;
}
