import type { QxVideoFile } from '#projects/sources/video-file.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { PageLook } from '../photo-stage/plan/photo-look.ts';
import type { ClipSpan, StagePlan } from '../photo-stage/plan/stage-plan.ts';

export type RefusalReason = 'kind' | 'heic' | 'unreadable' | 'too-big' | 'hevc-broken';

export interface Refusal {
  file: string;
  reason: RefusalReason;
}

/** Reasons why examining photos, saving or making frames failed. */
export type PhotoFailure =
  | { ok: false; reason: 'busy' | 'canceled' | 'fonts' }
  /** `missing` holds the picked paths of files that no longer exist. */
  | { ok: false; reason: 'missing'; missing: string[] }
  /**
   * The cause is given when the user can do something about it: the disk is full, or a window of the bake has crashed.
   */
  | { ok: false; reason: 'failed'; cause?: 'disk-full' | 'window-gone' };

type JobAnswer<Fields> = ({ ok: true } & Fields) | PhotoFailure;

export interface RecipeRow {
  projectId: string;
  templateId: string;
  /** ISO 8601 time. */
  savedAt: string;
  /** Picture as a data address. */
  cover: string | null;
}

export interface ChurchPhotoRequests {
  'church:photo-pick': (payload?: {
    clips?: boolean;
  }) => { ok: true; files: string[] } | { ok: false; canceled?: true; reason?: string };
  /** Examines 1 to 100 files. Without `runId`, it closes the open run and begins a new one. */
  'church:photo-look': (payload: {
    files: string[];
    runId?: string;
    clips?: boolean;
  }) => JobAnswer<{ runId: string; photos: PageLook[]; refused: Refusal[] }>;
  /** Returns the second at which the track's silent beginning ends, or null when it couldn't be measured. */
  'church:photo-beat': (payload: { bgmId: string }) => { ok: true; first: number | null };
  /** Stops the running job. The next one can start after the stopped job has answered. */
  'church:photo-cancel': () => { ok: true };
  'church:photo-close': (payload: { runId: string }) => { ok: true; closed: boolean };

  /** While `musicBaked` is false, the project must add the music. */
  'church:photo-render': (payload: {
    runId: string;
    plan: StagePlan;
    music?: string | null;
  }) => JobAnswer<{ video: QxVideoFile; musicBaked: boolean; dropToken?: string }>;
  /** Prepares the frames of a clip for saving. They are only used when their size is `frameSizeOf` the clip's cell. */
  'church:photo-clip-frames': (
    payload: { runId: string; id: string } & ClipSpan & Size,
  ) => JobAnswer<{ count: number }>;
  'church:photo-render-drop': (payload: { token: string }) => OkAnswer<{ dropped: boolean }>;

  /** `json` contains `{ templateId, content }`. The cover is taken from the open run. */
  'church:photo-recipe-save': (payload: { projectId: string; json: string }) => OkAnswer;
  'church:photo-recipes': () => OkAnswer<{ recipes: RecipeRow[] }>;
  'church:photo-recipe-load': (payload: { projectId: string }) => OkAnswer<{ json: string }>;
}

/** `look` counts files, `scene` is the bake's progress in percent, and `join` is 0 or 1 for mixing the sound. */
export interface PhotoProgress {
  stage: 'look' | 'scene' | 'join';
  done: number;
  total: number;
}

export interface ChurchPhotoPushes {
  'church:photo-progress': PhotoProgress;
}
