import type { OkAnswer } from '#shared/answer.ts';

interface PlateAsk {
  projectId: string;
  videoPath: string;
  /** Without a level, the plate has no music at all. */
  level?: number;
}

export interface PlateProgress {
  videoPath: string;
  phase: 'model' | 'separate' | 'level';
  ratio: number;
}

export interface PlateFailure {
  ok: false;
  /** "unsupported" means that no model runs on this machine. */
  reason: 'invalid' | 'busy' | 'unsupported' | 'model' | 'no-audio' | 'failed';
  detail?: string;
}

export interface Pruned {
  removed: number;
  bytes: number;
}

export interface PlateRequests {
  'qx:shorts:voice:status': (
    payload: PlateAsk,
  ) => OkAnswer<{ ready: true; path: string; url: string } | { ready: false }>;
  'qx:shorts:voice:separate': (payload: PlateAsk) => { ok: true; path: string; url: string } | PlateFailure;
  'qx:shorts:voice-only:clear': () => OkAnswer<Pruned>;
}

export interface PlatePushes {
  'qx:shorts:voice:progress': PlateProgress;
}
