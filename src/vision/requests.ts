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

/** Frames are turned upright before they are searched. */
interface OfFrames extends OfSource {
  rotate?: number;
}

/** The people in one shot of a cut. */
export interface ShotPeople {
  start: SourceSeconds;
  face: FaceSummary | null;
  pair: FaceSummary[] | null;
}

interface FoundFaces {
  /** Keyed by the cut's id. */
  faces: Record<string, FaceSummary | null>;
  /** The faces of photos. A track has none. */
  inPhotos?: Record<string, FaceSummary | null>;
  /** The two people of a conversation, the left one first. */
  people: FaceSummary[] | null;
}

export interface TrackWishes {
  follow?: PersonSeed;
  pair?: PersonSeed[];
  /** Also measures how much each mouth moves, which tells who speaks. */
  mouth?: boolean;
  /** For a wide shot with many small faces. */
  crowd?: boolean;
}

export interface FaceTrackRecord extends Pick<SegmentTracks, 'faceTrack' | 'faceTrackGaps' | 'shots'> {
  /** Both fields are null without two people. With mouth measurements, a row is [t, cx, cy, h, person, mouth, head]. */
  faceTrackPeople: number[][] | null;
  faceTrackPeopleGaps: number[][] | null;
  /** 2 when the samples are from a careful search or from one for crowds. */
  pass: 1 | 2;
  passWidth: number;
  complete: boolean;
  /** "largest" means that the chosen person isn't in this cut. */
  follow?: 'picked' | 'largest';
  /** Only for a crowd. */
  people?: (PersonSeed & { seen: number })[];
  /** The range as requested. The cut may have been trimmed since. */
  range: [SourceSeconds, SourceSeconds];
}

export interface TrackedFaces extends FoundFaces {
  tracks: Record<string, FaceTrackRecord>;
  /** True when several faces were visible at once in some cut. */
  many: boolean;
  cancelled: boolean;
  /** True when a cut is missing or incomplete although the search wasn't stopped. */
  partial: boolean;
  elapsedMs: number;
}

export interface PersonSpot extends PersonSeed {
  /** Counted from 0, from left to right. */
  id: number;
  /** Number of frames that show the person. */
  seen: number;
  firstAt: SourceSeconds;
  /** Time at which the face was closest to its usual place. */
  at: SourceSeconds;
  mouth?: number;
  /** A small picture of the face as a data URL. */
  thumb?: string;
}

/** For each rotation of the source, at how many of `total` moments a face was detected. */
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
  /**
   * With `givesWay`, the request returns its results so far as soon as another detection is waiting. With `cutEnd`, it
   * also tells who is in each shot until then; nothing for a cut in which the camera doesn't change.
   */
  'qx:shorts:faces:analyze': (
    payload: OfFrames & {
      segments: (Cuts[number] & { cutEnd?: SourceSeconds })[];
      waitMs?: number;
      givesWay?: boolean;
    },
  ) => OkAnswer<FoundFaces & { shots?: Record<string, ShotPeople[]> }>;
  'qx:shorts:faces:track': (payload: OfFrames & TrackWishes & { segments: Cuts }) => OkAnswer<TrackedFaces>;
  'qx:shorts:faces:track-cancel': (payload: { projectId: string }) => OkAnswer;
  'qx:shorts:faces:people': (
    payload: OfFrames & Stretch & { crowd?: boolean; thumbs?: boolean },
  ) => OkAnswer<{ people: PersonSpot[] }>;
  'qx:shorts:faces:upright': (payload: OfSource & { durationSeconds: number }) => OkAnswer<UprightCounts>;
}
