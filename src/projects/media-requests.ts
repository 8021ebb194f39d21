import type {
  MediaTimeline,
  TimelineProgress,
  Waveform,
  WaveformPart,
} from '#media/timeline/media-timeline.ts';
import type { TimelineRange } from '#media/timeline/timeline-ranges.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import type { CameraAngle, Transcript } from '#shared/project/project-types.ts';
import type { SampleId } from './sample-list.ts';
import type { QxVideoFile } from './sources/video-file.ts';

export interface SourceMediaRequests {
  /**
   * Prepares thumbnails and waveform. When the reason is "failed", `detail` contains the error from ffmpeg or the
   * system.
   */
  'qx:shorts:media:prepare-timeline': (payload: {
    projectId: string;
    videoPath: string;
    fingerprint: string;
    /** The ranges to prepare. Without them it is the whole source. */
    ranges?: TimelineRange[];
  }) =>
    | { ok: true; timeline: MediaTimeline; urls: { sprites: string[] }; waveform: Waveform }
    | { ok: false; reason: string; detail?: string };

  // Quick requests about a source, which is named by its playback address. They don't wait for renders.
  'qx:shorts:media:waveform': (payload: {
    url: string;
    ranges: TimelineRange[];
  }) => OkAnswer<{ parts: WaveformPart[] }>;
  /**
   * The picture of a video at a moment, rotated upright and with square pixels. A picture with transparency is a PNG,
   * others are JPEGs.
   */
  'qx:shorts:media:still': (payload: {
    url: string;
    at: SourceSeconds;
    /** The largest length of the picture's longer side. */
    mostPixels: number;
    /** Stores the picture on the disk for the next time. It may then be larger than requested. */
    keep?: boolean;
    /** Fails immediately when the picture isn't stored yet. */
    onlyKept?: boolean;
  }) => OkAnswer<{ jpeg: Uint8Array }>;
  'qx:shorts:media:has-sound': (payload: { url: string }) => boolean;

  /** Opens a sample video. Without an id it is the first one. */
  'qx:shorts:sample:open': (payload: { id?: SampleId }) => OkAnswer<{
    id: SampleId;
    file: QxVideoFile;
    transcript: Transcript;
    /** The stored proposals of clips that come with the sample, or `{ pending: true }`. */
    session: unknown;
  }>;

  /** Adds a camera's video. Rejects when it can't be copied, with a message for the user if there is one. */
  'qx:shorts:angles:add': (payload: {
    projectId: string;
  }) =>
    | { canceled: true }
    | { ok: true; synced: boolean; unsure?: true; angle: CameraAngle }
    | { ok: false; reason: string };
}

export interface SourceMediaPushes {
  'qx:shorts:media:state': TimelineProgress & { projectId: string };
}
