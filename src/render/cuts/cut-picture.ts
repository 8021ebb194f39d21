/** How the picture of one cut is framed and coloured. Exports and stills share this. */

import { withDualTop } from '#geometry/render-geometry.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { alignXFor, dualFrameFor } from '#shared/orientation.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type {
  FaceFraming,
  PlanSegment,
  RenderPlan,
  VideoFilterOptions,
} from '#shared/render/render-types.ts';
import { angleFaceFraming } from '../cameras/angle-framing.ts';
import type { CutRecording } from '../cameras/cut-recording.ts';
import type { SourceOptions } from '../source-options.ts';

/** Which pictures of a recording are drawn, in seconds of the source. */
export interface DrawnSpan {
  from: SourceSeconds;
  to: SourceSeconds;
  /** Where the graph's times begin. */
  since: SourceSeconds;
}

export async function cutPictureOptions(
  sourceOptions: SourceOptions,
  payload: RenderPayload,
  plan: Pick<RenderPlan, 'videoPath' | 'renderSize' | 'playRes' | 'backgroundImage' | 'squareRoom'>,
  cut: PlanSegment,
  { path, isAngle }: CutRecording,
  framing: FaceFraming | null,
  span: DrawnSpan,
): Promise<VideoFilterOptions> {
  const { videoPath, renderSize, playRes, backgroundImage, squareRoom } = plan;
  const { videoTone, videoZoom, videoAlignY, videoPlace, canvasBackground, videoCard } = payload;
  // Crop, rotation, mirroring and two frames apply only to the source, not to second cameras.
  const mirrored = !isAngle && cut.mirror === true;
  const clipMirrored = payload.mirror === true;
  const dual = payload.dualFrame && dualFrameFor(payload.dualFrame, clipMirrored, mirrored);
  return {
    renderSize,
    playRes,
    backgroundImage,
    squareRoom,
    videoTone,
    videoZoom,
    videoAlignY,
    videoPlace,
    canvasBackground,
    videoCard,
    dualFrame: isAngle ? undefined : withDualTop(dual, cut.dualTop),
    videoAlignX: alignXFor(payload.videoAlignX, clipMirrored, mirrored),
    faceFraming: payload.faceFollow ? angleFaceFraming(cut, isAngle, framing) : null,
    // Where the camera changes in a cut, the framing is that of its own shots.
    segmentFrame: (cut.frame?.shots && framing) || cut.frame,
    ...(await sourceOptions.audioWaveOptions(payload, videoPath)),
    ...(await sourceOptions.videoPlaceSourceOptions(payload, path, isAngle)),
    ...(await sourceOptions.plainPictureOptions(path)),
    ...(await sourceOptions.hiddenOptions(payload, cut, { path, isAngle }, span)),
    ...(!isAngle && {
      sourceCrop: payload.sourceCrop,
      mirror: mirrored,
      rotate: payload.rotate,
      ...(await sourceOptions.focusSourceOptions(payload, cut, videoPath)),
    }),
  };
}
