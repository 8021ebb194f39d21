import { readParts } from '#kit/read-parts.ts';
import {
  ANIM_FPS,
  ANIM_MAX_SIDE,
  type AnimatedMeta,
  normalizeAnimated,
} from '#shared/project/layers/animated-picture.ts';
import { isPng } from './picture-heads.ts';

const HEAD_BYTES = 64 * 1024;
const DELAY_TOLERANCE_MS = 0.01;

interface ApngInfo {
  animated: boolean;
  frames: number;
  /** Delays of the frames that begin within the given bytes. */
  delaysMs: number[];
  width: number;
  height: number;
}

/** Returns null when the file is no PNG. */
export function apngInfo(png: Buffer): ApngInfo | null {
  if (!isPng(png)) return null;
  const info: ApngInfo = { animated: false, frames: 1, delaysMs: [], width: 0, height: 0 };
  for (let at = 8; at + 8 <= png.length; at += 12 + png.readUInt32BE(at)) {
    const type = png.toString('latin1', at + 4, at + 8);
    const body = png.subarray(at + 8, at + 8 + png.readUInt32BE(at));
    if (type === 'IEND' || (type === 'IDAT' && !info.animated)) break;
    if (type === 'IHDR' && body.length >= 8) {
      info.width = body.readUInt32BE(0);
      info.height = body.readUInt32BE(4);
    } else if (type === 'acTL' && body.length >= 4 && !info.animated) {
      info.frames = body.readUInt32BE(0);
      info.animated = info.frames >= 1;
    } else if (type === 'fcTL' && body.length >= 24) {
      info.delaysMs.push((body.readUInt16BE(20) * 1000) / (body.readUInt16BE(22) || 100));
    }
  }
  return info;
}

/** Returns null unless the bytes are an APNG in the only form that film and stage can play. */
export function apngMeta(png: Buffer): AnimatedMeta | null {
  const info = apngInfo(png);
  if (!info?.animated || info.delaysMs.length === 0) return null;
  const isSteady = info.delaysMs.every((delay) => Math.abs(delay - 1000 / ANIM_FPS) <= DELAY_TOLERANCE_MS);
  const fits = Math.max(info.width, info.height) <= ANIM_MAX_SIDE;
  return isSteady && fits ? normalizeAnimated({ frames: info.frames, fps: ANIM_FPS }) : null;
}

/** Reads only the beginning of a stored file, whatever its length. */
export const readAnimatedMeta = (path: string): AnimatedMeta | null =>
  readParts(path, (read) => apngMeta(read(0, HEAD_BYTES)));
