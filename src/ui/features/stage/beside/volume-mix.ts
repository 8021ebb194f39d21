import { musicLevel, NARRATED } from '#audio/audio-graph.ts';
import { duckingGain, isMusicAlone, voiceLift } from '#audio/music-level.ts';
import { bgmSelection } from '#render/encode/sound-inputs.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { levelsOf, narrationLevels } from './source-levels.ts';

/** Sounds that the clip doesn't have are undefined. */
interface MixVolumes {
  bgmVolume?: number | null;
  narrationVolume?: number | null;
  sourceVolume?: number;
  /** How much the export's voice enhancement amplifies the source. */
  lift?: number;
}

/**
 * Balances source, music, narration and sound effects as in the export. The page can't play a sound at a volume above
 * 1, so if one would need that, all are reduced equally.
 */
export function stageVolumeMix({ bgmVolume, narrationVolume, sourceVolume = 1, lift = 1 }: MixVolumes) {
  const voice = (Number.isFinite(sourceVolume) ? Math.max(0, sourceVolume) : 1) * lift;
  const bgm = Math.max(0, bgmVolume ?? 0);
  const narration = clamp(narrationVolume ?? 0, 0, 1);
  const loudest = Math.max(1, voice, bgm);
  return {
    voice: voice / loudest,
    bgm: bgm / loudest,
    narration: narration / loudest,
    effects: 1 / loudest,
    /** The volume that the export applies to the source. */
    voiceGain: voice,
  };
}

let last: { payload: RenderPayload; levels: unknown; mix: ReturnType<typeof stageVolumeMix> } | null = null;

/** Cached, because this is called about twenty times per second during playback. */
export function stageLevels(payload: RenderPayload): ReturnType<typeof stageVolumeMix> {
  const levels = levelsOf(payload.videoPath);
  if (last?.payload === payload && last.levels === levels) return last.mix;
  const isEvened = payload.audio?.voiceEnhancement !== 'off';
  const cuts = payload.candidate?.segments ?? [];
  const isAlone = isMusicAlone(payload, { hasAudio: !editor.get().project.source?.silent, levels });
  const selection = bgmSelection(payload.bgm);
  const mix = stageVolumeMix({
    bgmVolume: selection && musicLevel({ ...selection, isAlone }),
    narrationVolume: payload.narration?.volume,
    sourceVolume: payload.sourceVolume,
    lift: isEvened && levels ? voiceLift(levels, cuts) : 1,
  });
  last = { payload, levels, mix };
  return mix;
}

/** Returns the source's volume at a moment. A narration lowers it as in the export. */
export function stageVoice(payload: RenderPayload, seconds: PlayedSeconds): number {
  const { voice } = stageLevels(payload);
  const { narration } = payload;
  const { levels } = narrationLevels.get();
  if (!narration || !levels) return voice;
  return voice * duckingGain(levels, seconds - narration.from, narration.volume, NARRATED);
}
