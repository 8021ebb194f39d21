import type { MusicGenre } from './bgm-genres.ts';
import type { BgmCopyResult, MusicTrack } from './types.ts';

export interface MusicRequests {
  'qx:shorts:list-bgm-tracks': () => MusicTrack[];
  'qx:shorts:list-bgm-genres': () => MusicGenre[];
  /** An answer without a reason means that the file doesn't exist or is too large to be sent. */
  'qx:shorts:bgm:read': (payload: {
    id: string;
    preview?: boolean;
  }) => { ok: true; mime: string; audioBase64: string } | { ok: false; reason?: string };
  'qx:shorts:bgm:fetch': (payload: { id: string }) => { ok: true } | { ok: false; reason: string };
  'qx:shorts:add-bgm-tracks': () =>
    | { canceled: true; added: 0 }
    | { canceled: false; added: number; failed: BgmCopyResult['failed']; tracks: MusicTrack[] };
  'qx:shorts:open-bgm-folder': () => { path: string };
}

export interface MusicPushes {
  'qx:shorts:bgm:progress': { id: string; ratio: number };
}
