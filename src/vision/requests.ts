import type { OkAnswer } from '#shared/answer.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import type { FaceSummary, PersonSeed, SegmentTracks, SourceCrop } from '#shared/project/project-types.ts';
import type { PersonMaskMeta } from './masks/person-mask.ts';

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
}

interface FaceTrackRecord extends SegmentTracks {
  range: [SourceSeconds, SourceSeconds];
  /** "largest": the chosen person isn't in this cut. */
  follow?: 'picked' | 'largest';
}

export interface PersonSpot extends PersonSeed {
  id: number;
  /** A small picture of the face, as a data URL. */
  thumb?: string;
}

export interface VisionPushes {
  'qx:shorts:faces:progress': { projectId: string; index: number; count: number; ratio: number };
}

export interface VisionRequests {
  'qx:shorts:faces:analyze': (payload: OfFrames & { segments: Cuts }) => OkAnswer<FoundFaces>;
  'qx:shorts:faces:track': (
    payload: OfFrames & TrackWishes & { segments: Cuts },
  ) => OkAnswer<FoundFaces & { tracks: Record<string, FaceTrackRecord>; cancelled: boolean }>;
  'qx:shorts:faces:track-cancel': (payload: { projectId: string }) => OkAnswer;
  'qx:shorts:faces:people': (payload: OfFrames & Stretch) => OkAnswer<{ people: PersonSpot[] }>;
  'qx:shorts:source:bars': (
    payload: OfSource & { from: SourceSeconds; to: SourceSeconds },
  ) => OkAnswer<{ crop: SourceCrop | null }>;
  'qx:shorts:person-mask:status': (
    payload: OfSource & { segments: Cuts },
  ) => OkAnswer<{ ready: Record<string, boolean> }>;
  /** `bytes` is the whole stream of PNGs. */
  'qx:shorts:person-mask:read': (
    payload: OfSource & Stretch,
  ) => OkAnswer<{ meta: PersonMaskMeta; bytes: Uint8Array }>;
}
