import type { BgmMix } from '#audio/audio-graph.ts';
import { DEFAULT_BGM_VOLUME } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';

export interface BgmSelection extends BgmMix {
  id: string;
}

/** The clip's music with the defaults for all that the user didn't choose; null for none. */
export function bgmSelection(bgm: RenderPayload['bgm']): BgmSelection | null {
  if (!bgm) return null;
  const { id, volume = DEFAULT_BGM_VOLUME, fade = true, ducking = true, gain } = bgm;
  return { id, volume, fade, ducking, ...(gain && { gain }) };
}
