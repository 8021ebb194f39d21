/** Options for filter graph and subtitles that depend on the source's picture and sound. */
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
  /** Crop and rotation apply only to the source, not to second cameras. */
  async function aspectOf(payload: RenderPayload, videoPath: string, isAngle: boolean) {
    const aspect = await placeSourceAspect(videoPath);
    return isAngle ? aspect : rotatedAspect(croppedAspect(aspect, payload.sourceCrop), payload.rotate);
  }

  return {
    async plainPictureOptions(videoPath: string): Promise<Pick<VideoFilterOptions, 'plainPicture'>> {
      const filters = await plainPicture(videoPath);
      return filters.length > 0 ? { plainPicture: filters } : {};
    },

    async videoPlaceSourceOptions(
      payload: RenderPayload,
      videoPath: string,
      isAngle = false,
    ): Promise<Pick<VideoFilterOptions, 'placeAspect'>> {
      const placeAspect = payload.videoPlace ? await aspectOf(payload, videoPath, isAngle) : null;
      return placeAspect ? { placeAspect } : {};
    },

    /** Options for a cut that one person fills alone, in a clip with two frames. */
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

    /** Options for the sound wave. A source without sound has none. */
    async audioWaveOptions(
      payload: RenderPayload,
      videoPath: string,
    ): Promise<Pick<VideoFilterOptions, 'audioWave' | 'sourceAspect' | 'waveCaptionY' | 'waveCaptionScale'>> {
      const { audioWave } = payload;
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
