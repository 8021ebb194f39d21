import { normalizeBgmSelection } from '#render/encode/sound-inputs.ts';
import { clamp } from '#shared/numbers.ts';
import { bgmLevel } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';

/** A sound that the clip doesn't have is left out. */
interface MixVolumes {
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

/** The film's balance, and never louder than the film: a source that was turned down doesn't turn the others up. */
export function stageLevels({ bgm: chosen, narration: spoken, sourceVolume = 1 }: RenderPayload) {
  const selection = normalizeBgmSelection(chosen);
  const [bgmVolume, narrationVolume] = [selection && bgmLevel(selection), spoken?.volume];
  const { voice, bgm, narration } = stageVolumeMix({ bgmVolume, narrationVolume, sourceVolume });
  const ceiling = Math.min(1, Math.max(sourceVolume, bgmVolume ?? 0, narrationVolume ?? 0));
  return { voice: voice * ceiling, bgm: bgm * ceiling, narration: narration * ceiling };
}
