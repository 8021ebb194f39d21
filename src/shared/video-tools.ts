/** The tools that change a single video, and the options of each. */
export const TOOLS = ['compress', 'convert', 'trim', 'crop', 'audio'] as const;
export const COMPRESS_LEVELS = ['small', 'medium'] as const;
export const CONVERT_FORMATS = ['mp4', 'mov', 'gif'] as const;
export const CROP_ASPECTS = ['9:16', '1:1', '4:5', '16:9'] as const;
export const AUDIO_FORMATS = ['mp3', 'm4a', 'wav'] as const;

export const GIF_MAX_SECONDS = 20;
export const TRIM_MIN_SECONDS = 0.1;

export type Tool = (typeof TOOLS)[number];

export interface ToolOptions {
  compress: { level: (typeof COMPRESS_LEVELS)[number] };
  convert: { format: (typeof CONVERT_FORMATS)[number] };
  trim: { start: number; end: number };
  /** `place` says which part is kept, from 0 for the left or upper end to 1. Without it, faces decide. */
  crop: { aspect: (typeof CROP_ASPECTS)[number]; place?: number };
  audio: { format: (typeof AUDIO_FORMATS)[number] };
}

/** Why a tool can't be used on a file; null when it can. */
export function toolLacks(tool: Tool, file: { width: number | null; hasAudio: boolean }) {
  if (tool === 'audio') return file.hasAudio ? null : 'no-audio';
  return file.width ? null : 'no-video';
}
