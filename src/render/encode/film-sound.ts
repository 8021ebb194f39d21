/** Chooses what is heard in a film, and builds the graph that mixes it. */
import { type BodySound, buildAudioFilterChain } from '#audio/audio-graph.ts';
import { LEVEL_STEP_SECONDS } from '#audio/level-curve.ts';
import { isMusicAlone, startPause, voiceLift } from '#audio/music-level.ts';
import { buildSfxInputArgs, mixSfxIntoChain } from '#audio/sfx-mix.ts';
import type { SoundMeasures } from '#audio/sound-measures.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { loopedMusic, loopSeconds } from '#media/music/music-loop.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import { getSpedUpDuration } from '#timing/playback-speed.ts';
import type { BodyRequest } from './body-encode.ts';
import type { BodyEffects } from './encode-settings.ts';
import { type BgmSelection, bgmSelection } from './sound-inputs.ts';

const BGM_FETCH_FAILED_TEXT = '배경음을 받지 못했어요';
const BGM_GONE_TEXT = '선택한 BGM 파일을 찾지 못했습니다. BGM을 다시 선택해 주세요.';

interface BgmTrack {
  id: string;
  label: string;
  path: string;
}

interface Music {
  selection: BgmSelection;
  track: BgmTrack;
}

export interface FilmSoundServices {
  probe: MediaProbe;
  ensureAudioLevels: SoundMeasures['ensureAudioLevels'];
  /** Downloads an online track first, if necessary. */
  resolveBgmTrackReady: (id: string) => Promise<{ track: BgmTrack | null; failed: boolean }>;
  getSfxFilePath(sound: string): string;
}

export function createFilmSound(services: FilmSoundServices) {
  async function soundIn({ videoPath }: Pick<RenderPayload, 'videoPath'>) {
    const { hasAudio } = await services.probe.waveSourceInfo(videoPath);
    const levels = hasAudio ? await services.ensureAudioLevels(videoPath) : [];
    return { hasAudio, levels: { step: LEVEL_STEP_SECONDS, levels } };
  }

  /** The stage amplifies the source by the same factor. */
  async function liftOf({ videoPath, segments }: RenderPlan): Promise<BodySound['lift']> {
    const { levels } = await soundIn({ videoPath });
    const cuts = segments.map(({ startSeconds, endSeconds }) => ({
      sourceStartSeconds: startSeconds,
      sourceEndSeconds: endSeconds,
    }));
    if (levels.levels.length === 0) return undefined;
    return { gain: voiceLift(levels, cuts), pauseDecibels: startPause(levels, cuts) };
  }

  return {
    async chooseMusic(payload: RenderPayload): Promise<Music | null> {
      const selection = bgmSelection(payload.bgm);
      if (!selection) return null;
      const answer = await services.resolveBgmTrackReady(selection.id);
      if (answer.failed) throw new Error(BGM_FETCH_FAILED_TEXT);
      if (!answer.track) throw new Error(BGM_GONE_TEXT);
      return {
        selection: { ...selection, isAlone: isMusicAlone(payload, await soundIn(payload)) },
        track: answer.track,
      };
    },

    async graphOf(
      plan: RenderPlan,
      effects: BodyEffects,
      music: Music | null,
    ): Promise<BodyRequest['sound']> {
      const { narration, sfx, durationSeconds, playbackSpeed } = plan;
      const { selection = null, track = null } = music ?? {};
      const narrationIndex = track ? 2 : 1;
      const firstEffect = narrationIndex + (narration ? 1 : 0);
      const playedSeconds = getSpedUpDuration(durationSeconds, playbackSpeed);
      const looped = track && loopedMusic(track.path, loopSeconds(track.id, playedSeconds));
      const bgm = selection && { ...selection, loop: looped?.filters };
      const sound = { ...effects, lift: await liftOf(plan) };
      const mix = buildAudioFilterChain(durationSeconds, bgm, track, narration, narrationIndex, sound);
      return {
        inputs: [
          ...(looped?.input ?? []),
          ...(narration ? ['-i', narration.path] : []),
          ...buildSfxInputArgs(sfx, services.getSfxFilePath),
        ],
        graph: mixSfxIntoChain(mix, sfx, firstEffect, playedSeconds),
      };
    },
  };
}
