import type { OkAnswer } from '#shared/answer.ts';
import type { ExportMeta } from '#shared/export-meta.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderResult } from '#shared/render/render-types.ts';
import type { UnmadeClips } from './unmade-clips.ts';

export interface BatchRequest {
  items: RenderPayload[];
  /** Uses the remembered folder. Without it a dialog asks for one. */
  folder?: 'remembered';
  /** The number of each clip in its project, beginning with 1. File names begin with it. */
  numbers?: number[];
  /** Any number, which is repeated in every push of this batch. */
  runKey?: number;
  library?: Partial<ExportMeta>[];
  projectId?: string;
}

export interface BatchResult extends RenderResult {
  aiLabel?: 'added' | 'failed';
  outputUrl: string;
  candidateId?: string;
  title: string;
}

export interface BatchFailure {
  index: number;
  candidateId?: string;
  title?: string;
  reason: 'failed' | 'stopped';
  detail?: string;
}

export type BatchItemEnd =
  | { ok: true; index: number; candidateId?: string; outputPath: string; outputUrl: string }
  | ({ ok: false } & Omit<BatchFailure, 'title'>);

export type BatchAnswer =
  | { canceled: true }
  | {
      canceled: false;
      /** Another batch is running, so nothing was exported. */
      busy?: true;
      outputDirectory?: string;
      outputPaths: string[];
      results: BatchResult[];
      failed: BatchFailure[];
      stopped?: boolean;
    };

export interface MoveFailure {
  from: string;
  /** Why a file wasn't moved. "unknown" wasn't made in this run. */
  reason: 'unknown' | 'failed';
}

type Asked<Fields extends object> = OkAnswer<Fields> | { ok: false; canceled: true };

export interface MovedOutput {
  filePath: string;
  url: string;
  /** The folder's name without its path. */
  folder: string;
  same?: true;
  thumbnail?: 'moved' | 'failed';
  thumbnailPath?: string;
}

interface ChangedFolder {
  folder: string;
  name: string;
  moved: { from: string; to: string; url: string }[];
  failed: MoveFailure[];
}

export interface BatchRequests {
  /** Exports several clips. Rejects with a message for the user when there are none. */
  'qx:shorts:render-batch': (payload: BatchRequest) => BatchAnswer;
  /** Stops the batch after the current clip. */
  'qx:shorts:render-batch:stop': () => { ok: boolean };
  'qx:shorts:unmade-clips:get': () => UnmadeClips | null;
  /** Replaces the stored list of clips; null when all are exported. */
  'qx:shorts:unmade-clips:note': (payload: UnmadeClips | null) => OkAnswer;
  'qx:shorts:export-folder:ensure': () => Asked<{ folder: string; name: string }>;
  'qx:shorts:export-folder:change': (payload: {
    move: string[];
  }) => Asked<ChangedFolder> | { ok: false; busy: true };
  'qx:shorts:move-output': (payload: { filePath: string }) => Asked<MovedOutput>;
}

export interface BatchPushes {
  'qx:shorts:render-batch-item': BatchItemEnd & { count: number; runKey: number | null };
}
