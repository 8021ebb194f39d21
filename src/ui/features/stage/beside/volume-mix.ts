// How loud the stage plays each sound of a clip at a moment, balanced as in the export.
import { musicLevel, NARRATED } from '#audio/audio-graph.ts';
import type { AudioLevels } from '#audio/level-curve.ts';
import { duckingGain, fadeGain, isMusicAlone, voiceLift } from '#audio/music-level.ts';
import { bgmSelection } from '#render/encode/sound-inputs.ts';
import type { PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { type StageFades, veilAt } from '../picture/stage-plan.ts';

/** Sounds that the clip doesn't have are undefined. */
interface MixVolumes {
  bgmVolume?: number | null;
  narrationVolume?: number | null;
  sourceVolume?: number;
  /** How much the export's voice enhancement amplifies the source. */
  lift?: number;
}

export type StageVolumes = ReturnType<typeof stageVolumeMix>;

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

interface SourceSound {
  hasAudio: boolean;
  /** Null while it is being measured. */
  levels: AudioLevels | null;
}

export function volumesOf(payload: RenderPayload, { hasAudio, levels }: SourceSound): StageVolumes {
  const isEvened = payload.audio?.voiceEnhancement !== 'off';
  const cuts = payload.candidate?.segments ?? [];
  const isAlone = isMusicAlone(payload, { hasAudio, levels });
  const selection = bgmSelection(payload.bgm);
  return stageVolumeMix({
    bgmVolume: selection && musicLevel({ ...selection, isAlone }),
    narrationVolume: payload.narration?.volume,
    sourceVolume: payload.sourceVolume,
    lift: isEvened && levels ? voiceLift(levels, cuts) : 1,
  });
}

export interface HeardMoment {
  seconds: PlayedSeconds;
  /** Source and music fade together with the picture. */
  fades: StageFades;
  /** The loudness of the narration; null without one, or while it is being measured. */
  narrated: AudioLevels | null;
}

/** Returns the share of its volume that the source keeps under the narration. */
const underNarration = ({ narration }: RenderPayload, { seconds, narrated }: HeardMoment) =>
  narration && narrated ? duckingGain(narrated, seconds - narration.from, narration.volume, NARRATED) : 1;

/** Returns the source's volume at a moment. A narration lowers it as in the export. */
export const voiceAt = (payload: RenderPayload, { voice }: StageVolumes, moment: HeardMoment): number =>
  voice * underNarration(payload, moment) * (1 - veilAt(moment.fades, moment.seconds));

interface MusicMoment extends HeardMoment {
  sourceSeconds: SourceSeconds;
  filmSeconds: PlayedSeconds;
  /** The loudness of the source; null while it is being measured. */
  spoken: AudioLevels | null;
}

/**
 * Returns the music's volume at a moment. It has fades of its own, and is lowered under speech as in the export, less so
 * where a narration lowers that speech.
 */
export function musicAt(
  payload: RenderPayload,
  { bgm, voiceGain }: StageVolumes,
  moment: MusicMoment,
): number {
  const { seconds, fades, sourceSeconds, filmSeconds, spoken } = moment;
  const { fade = false, ducking } = bgmSelection(payload.bgm) ?? {};
  const voice = voiceGain * underNarration(payload, moment);
  const lowered = ducking && spoken ? duckingGain(spoken, sourceSeconds, voice) : 1;
  return bgm * lowered * fadeGain(seconds, filmSeconds, fade) * (1 - veilAt(fades, seconds));
}
