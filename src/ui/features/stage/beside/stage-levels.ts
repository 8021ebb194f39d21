import type { RenderPayload } from '#shared/render/render-payload.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { levelsOf, narrationLevels } from './source-levels.ts';
import { type HeardMoment, type StageVolumes, voiceAt, volumesOf } from './volume-mix.ts';

let last: { payload: RenderPayload; levels: unknown; mix: StageVolumes } | null = null;

/** The volumes of the open clip. Cached, because this is called about twenty times per second during playback. */
export function stageLevels(payload: RenderPayload): StageVolumes {
  const levels = levelsOf(payload.videoPath);
  if (last?.payload === payload && last.levels === levels) return last.mix;
  const mix = volumesOf(payload, { hasAudio: !editor.get().project.source?.silent, levels });
  last = { payload, levels, mix };
  return mix;
}

export const stageVoice = (payload: RenderPayload, moment: Omit<HeardMoment, 'narrated'>): number =>
  voiceAt(payload, stageLevels(payload), { ...moment, narrated: narrationLevels.get().levels });
