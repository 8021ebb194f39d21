import type { OkAnswer } from '#shared/answer.ts';
import type { ExportMeta } from '#shared/export-meta.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderResult } from '#shared/render/render-types.ts';
import type { UnmadeClips } from './unmade-clips.ts';

export interface BatchRequest {
  items: RenderPayload[];
  /** Without it a dialog asks for the folder. */
  folder?: 'remembered';
  /** Each clip's place in its project, from 1: its file's name begins with it. */
  numbers?: number[];
  /** Comes back in every push of this batch. */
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
      /** Another batch runs, and nothing was made. */
      busy?: true;
      outputDirectory?: string;
      outputPaths: string[];
      results: BatchResult[];
      failed: BatchFailure[];
      stopped?: boolean;
    };

export interface MoveFailure {
  from: string;
  /** "unknown": not made in this run. "limit": one too many, and not tried. */
  reason: 'unknown' | 'failed' | 'limit';
}

type Asked<Fields extends object> = OkAnswer<Fields> | { ok: false; canceled: true };

export interface MovedOutput {
  filePath: string;
  url: string;
  /** The folder's name alone. */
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
  'qx:shorts:render-batch': (payload: BatchRequest) => BatchAnswer;
  /** The clip that is being made is finished first. */
  'qx:shorts:render-batch:stop': () => { ok: boolean };
  'qx:shorts:unmade-clips:get': () => UnmadeClips | null;
  /** Replaces what was noted; null when nothing is left. */
  'qx:shorts:unmade-clips:note': (payload: UnmadeClips | null) => { ok: true };
  'qx:shorts:export-folder:ensure': () => Asked<{ folder: string; name: string }>;
  'qx:shorts:export-folder:change': (payload: {
    move: string[];
  }) => Asked<ChangedFolder> | { ok: false; busy: true };
  'qx:shorts:move-output': (payload: { filePath: string }) => Asked<MovedOutput>;
}

export interface BatchPushes {
  'qx:shorts:render-batch-item': BatchItemEnd & { count: number; runKey: number | null };
}
