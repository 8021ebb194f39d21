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
  /** `detail` tells what ffmpeg or the system said when the reason is "failed". */
  'qx:shorts:media:prepare-timeline': (payload: {
    projectId: string;
    videoPath: string;
    fingerprint: string;
    /** Without them the whole source. */
    ranges?: TimelineRange[];
  }) =>
    | { ok: true; timeline: MediaTimeline; urls: { sprites: string[] }; waveform: Waveform }
    | { ok: false; reason: string; detail?: string };

  // Quick looks into a source that is named by the address it is played from. They wait for no render.
  'qx:shorts:media:waveform': (payload: {
    url: string;
    ranges: TimelineRange[];
  }) => OkAnswer<{ parts: WaveformPart[] }>;
  /** The picture of a video at a moment, upright and in square pixels. A see-through one is a PNG. */
  'qx:shorts:media:still': (payload: {
    url: string;
    at: SourceSeconds;
    /** Of its longer side. */
    mostPixels: number;
    /** The picture stays on the disk for the next time, and may be larger. */
    keep?: boolean;
    /** Fails at once when there is no such picture yet. */
    onlyKept?: boolean;
  }) => OkAnswer<{ jpeg: Uint8Array }>;
  'qx:shorts:media:has-sound': (payload: { url: string }) => boolean;

  /** Without an id the first sample. */
  'qx:shorts:sample:open': (payload: { id?: SampleId }) => OkAnswer<{
    id: SampleId;
    file: QxVideoFile;
    transcript: Transcript;
    /** Proposals of clips that came with the sample, as they were stored, or `{ pending: true }`. */
    session: unknown;
  }>;

  /** Rejects when the video can't be copied, with a sentence for the user where there is one. */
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
