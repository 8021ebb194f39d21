import { clamp } from '#shared/numbers.ts';

/** A sound that the clip doesn't have is left out. */
export interface MixVolumes {
  bgmVolume?: number | null;
  narrationVolume?: number | null;
  sourceVolume?: number;
}

/** The film's balance of source, music and narration as volumes of 0 to 1. Each mix of the film halves what it takes. */
export function stageVolumeMix({ bgmVolume, narrationVolume, sourceVolume = 1 }: MixVolumes) {
  const source = Number.isFinite(sourceVolume) ? Math.max(0, sourceVolume) : 1;
  if (bgmVolume == null && narrationVolume == null)
    return { voice: Math.min(1, source), bgm: 0, narration: 0 };
  const underNarration = narrationVolume == null ? 1 : 0.5;
  const voice = source * (bgmVolume == null ? 1 : 0.5) * underNarration;
  const bgm = 0.5 * Math.max(0, bgmVolume ?? 0) * underNarration;
  const narration = 0.5 * clamp(narrationVolume ?? 0, 0, 1);
  const loudest = Math.max(voice, bgm, narration) || 1;
  return { voice: voice / loudest, bgm: bgm / loudest, narration: narration / loudest };
}
