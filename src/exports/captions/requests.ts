import type { RenderPayload } from '#shared/render/render-payload.ts';

export type SubtitleFormat = 'srt' | 'vtt' | 'txt';

/** Both requests reject when the file can't be written or read. */
export interface CaptionFileRequests {
  'qx:shorts:captions:export': (request: {
    format?: SubtitleFormat;
    payload: RenderPayload;
  }) => { ok: true; outputPath: string } | { ok: false; canceled: true };
  'qx:shorts:captions:read-file': () =>
    | { ok: true; text: string; name: string }
    | { ok: false; canceled?: true; reason?: 'unsupported' | 'too-large' };
}
