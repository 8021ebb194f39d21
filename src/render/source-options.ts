/** Options of the filter graph and the subtitle writer that hang on how the source looks and sounds. */
import { normalizeAudioWave } from '#audio/audio-wave.ts';
import { croppedAspect, rotatedAspect } from '#geometry/render-geometry.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { PlanSegment, VideoFilterOptions } from '#shared/render/render-types.ts';

export type SourceOptions = ReturnType<typeof createSourceOptions>;

export function createSourceOptions({
  placeSourceAspect,
  plainPicture,
  waveSourceInfo,
}: Pick<MediaProbe, 'placeSourceAspect' | 'plainPicture' | 'waveSourceInfo'>) {
  /** Crop and turn are the source's own; a second camera is shown as it is. */
  async function aspectOf(payload: RenderPayload, videoPath: string, isAngle: boolean) {
    const aspect = await placeSourceAspect(videoPath);
    return isAngle ? aspect : rotatedAspect(croppedAspect(aspect, payload.sourceCrop), payload.rotate);
  }

  return {
    /** For a source that is interlaced or whose pixels aren't square. */
    async plainPictureOptions(videoPath: string): Promise<Pick<VideoFilterOptions, 'plainPicture'>> {
      const filters = await plainPicture(videoPath);
      return filters.length > 0 ? { plainPicture: filters } : {};
    },

    /** For a video that the user placed freely. */
    async videoPlaceSourceOptions(
      payload: RenderPayload,
      videoPath: string,
      isAngle = false,
    ): Promise<Pick<VideoFilterOptions, 'placeAspect'>> {
      const placeAspect = payload.videoPlace ? await aspectOf(payload, videoPath, isAngle) : null;
      return placeAspect ? { placeAspect } : {};
    },

    /** For a cut of a two-frame clip that one person fills alone. */
    async focusSourceOptions(
      payload: RenderPayload,
      { focus }: Pick<PlanSegment, 'focus'>,
      videoPath: string,
      isAngle = false,
    ): Promise<Pick<VideoFilterOptions, 'segmentFocus' | 'focusAspect'>> {
      if (isAngle || !payload.dualFrame || !focus) return {};
      const focusAspect = await aspectOf(payload, videoPath, isAngle);
      return focusAspect ? { segmentFocus: focus, focusAspect } : {};
    },

    /** For the waveform, which a source without sound doesn't have. */
    async audioWaveOptions(
      payload: RenderPayload,
      videoPath: string,
    ): Promise<Pick<VideoFilterOptions, 'audioWave' | 'sourceAspect' | 'waveCaptionY' | 'waveCaptionScale'>> {
      const audioWave = normalizeAudioWave(payload.audioWave);
      if (!audioWave) return {};
      const { hasAudio, aspect: sourceAspect } = await waveSourceInfo(videoPath);
      if (!hasAudio) return {};
      const { captionPositionY: waveCaptionY, captionScale: waveCaptionScale } = payload;
      return {
        audioWave,
        sourceAspect,
        ...(waveCaptionY !== undefined && { waveCaptionY }),
        ...(waveCaptionScale !== undefined && { waveCaptionScale }),
      };
    },
  };
}
