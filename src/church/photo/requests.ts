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

/** Why a look, a save or a frame set came to nothing. */
export type PhotoFailure =
  | { ok: false; reason: 'busy' | 'canceled' | 'fonts' }
  /** With the picked paths of what is gone. */
  | { ok: false; reason: 'missing'; missing: string[] }
  /** A cause is told where the user can act on it: the disk is full, or a window of the bake has died. */
  | { ok: false; reason: 'failed'; cause?: 'disk-full' | 'window-gone' };

type JobAnswer<Fields> = ({ ok: true } & Fields) | PhotoFailure;

export interface RecipeRow {
  projectId: string;
  templateId: string;
  /** ISO 8601. */
  savedAt: string;
  /** A data address. */
  cover: string | null;
}

export interface ChurchPhotoRequests {
  'church:photo-pick': (payload?: {
    clips?: boolean;
  }) => { ok: true; files: string[] } | { ok: false; canceled?: true; reason?: string };
  /** Of 1 to 100 files. Without `runId` it ends the open run and begins a new one. */
  'church:photo-look': (payload: {
    files: string[];
    runId?: string;
    clips?: boolean;
  }) => JobAnswer<{ runId: string; photos: PageLook[]; refused: Refusal[] }>;
  /** The second at which the track's silent head ends; null when it could not be measured. */
  'church:photo-beat': (payload: { bgmId: string }) => { ok: true; first: number | null };
  /** Stops the running job. The next may start when the stopped one has answered. */
  'church:photo-cancel': () => { ok: true };
  'church:photo-close': (payload: { runId: string }) => { ok: true; closed: boolean };

  /** While `musicBaked` is false, the music is the project's to add. */
  'church:photo-render': (payload: {
    runId: string;
    plan: StagePlan;
    music?: string | null;
  }) => JobAnswer<{ video: QxVideoFile; musicBaked: boolean; dropToken?: string }>;
  /** Prepares a span for the save, which finds it when the size is `frameSizeOf` its cell. */
  'church:photo-clip-frames': (
    payload: { runId: string; id: string } & ClipSpan & Size,
  ) => JobAnswer<{ count: number }>;
  'church:photo-render-drop': (payload: { token: string }) => OkAnswer<{ dropped: boolean }>;

  /** The text is `{ templateId, content }` as JSON. The cover is taken from the open run. */
  'church:photo-recipe-save': (payload: { projectId: string; json: string }) => OkAnswer;
  'church:photo-recipes': () => OkAnswer<{ recipes: RecipeRow[] }>;
  'church:photo-recipe-load': (payload: { projectId: string }) => OkAnswer<{ json: string }>;
}

/** `look` counts files, `scene` the bake in hundredths, and `join` the sound's mix as 0 and 1 of 1. */
export interface PhotoProgress {
  stage: 'look' | 'scene' | 'join';
  done: number;
  total: number;
}

export interface ChurchPhotoPushes {
  'church:photo-progress': PhotoProgress;
}
