import { createHash } from 'node:crypto';
import { roundTo } from '#shared/numbers.ts';

/** When the method changes, plates get other names, and the old ones are removed after a month. */
const VOICE_SEPARATION_VERSION = 'spleeter-2stems-fp16-v1';
const MP4_CODECS = ['h264', 'hevc', 'av1', 'vp9', 'mpeg4'];

export const VOICE_ONLY_DIR_NAME = 'voice-only';
export const CONTAINERS = ['mp4', 'mkv'] as const;
export const SIDE_SUFFIXES = ['.silence.json', '.levels.json'];
export const KEPT_SUFFIX = '.kept';

/** Matches the plate's key, and inside it the key of the source's voice-only plate. */
export const PRUNABLE_NAME = /^(([0-9a-f]{32})(?:-m\d{1,3})?)\.(?:mp4|mkv)$/;
export const VOICE_PART_NAME = /^([0-9a-f]{32})\.part\.(?:mp4|mkv)$/;
export const MUSIC_LEVEL_PART_NAME = /-m\d+\.part\.(?:mp4|mkv)$/;

export const voiceOnlyKey = (fingerprint: string) =>
  createHash('sha256').update(`${fingerprint}|${VOICE_SEPARATION_VERSION}`).digest('hex').slice(0, 32);

export const musicLevelKey = (fingerprint: string, level: number) =>
  `${voiceOnlyKey(fingerprint)}-m${roundTo(level * 100)}`;

export const containerFor = (videoCodec: unknown) =>
  MP4_CODECS.includes(String(videoCodec).toLowerCase()) ? 'mp4' : 'mkv';
