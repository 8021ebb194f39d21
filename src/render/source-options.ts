/** Options for filter graph and subtitles that depend on the source's picture and sound. */
import { croppedAspect, rotatedAspect } from '#geometry/render-geometry.ts';
import { placesHidden } from '#layers/model/hidden-places.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { PlanSegment, VideoFilterOptions } from '#shared/render/render-types.ts';
import type { CutRecording } from './cameras/cut-recording.ts';
import type { DrawnSpan } from './cuts/cut-picture.ts';

export type SourceOptions = ReturnType<typeof createSourceOptions>;

/** Stands for a source that tells nothing about itself. */
const USUAL_PICTURE = { width: 1920, height: 1080, isDeep: false, colours: { fullRange: false } };

export function createSourceOptions({
  placeSourceAspect,
  plainPicture,
  waveSourceInfo,
  decodedPicture,
}: Pick<MediaProbe, 'placeSourceAspect' | 'plainPicture' | 'waveSourceInfo' | 'decodedPicture'>) {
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

    /** Options for what mosaics hide in these pictures. */
    async hiddenOptions(
      { layers }: Pick<RenderPayload, 'layers'>,
      segment: Pick<
        PlanSegment,
        'startSeconds' | 'endSeconds' | 'originalStartSeconds' | 'originalEndSeconds'
      >,
      { path, isAngle }: Pick<CutRecording, 'path' | 'isAngle'>,
      { from, to, since }: DrawnSpan,
    ): Promise<Pick<VideoFilterOptions, 'hidden'>> {
      // Mosaics know the cut as it was before its edges moved to the silence around it.
      const start = Math.max(segment.startSeconds, segment.originalStartSeconds ?? 0);
      const end = Math.min(segment.endSeconds, segment.originalEndSeconds ?? Infinity);
      const boxes = placesHidden(layers, { start, end, ...(isAngle && { angle: path }) }).filter(
        (box) => box.from <= to && box.to >= from,
      );
      if (boxes.length === 0) return {};
      const { width, height, isDeep, colours } = (await decodedPicture(path)) ?? USUAL_PICTURE;
      return { hidden: { boxes, since, width, height, isDeep, fullRange: colours.fullRange } };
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
    ): Promise<Pick<VideoFilterOptions, 'segmentFocus' | 'focusAspect'>> {
      if (!payload.dualFrame || !focus) return {};
      const focusAspect = await aspectOf(payload, videoPath, false);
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
