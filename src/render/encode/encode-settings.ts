/** Settings for encoding and for effects on the whole clip. Both are determined once, before the first encode. */
import type { BodySound } from '#audio/audio-graph.ts';
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan, VideoFilterOptions } from '#shared/render/render-types.ts';
import { getSpedUpDuration } from '#timing/playback-speed.ts';

/** Values for ffmpeg's options. The plan file and the response contain the same texts. */
export interface EncodeSettings {
  frameRate: number;
  videoPreset: string;
  videoCrf: string;
  audioBitrate: string;
}

export interface RenderProfile {
  /** A smaller and faster export without a cover picture at the start. */
  preview?: boolean;
  /** Additionally halves the frame rate. */
  fastPreview?: boolean;
}

const settings = (frameRate: number, videoPreset: string, videoCrf: string, audioBitrate: string) => ({
  frameRate,
  videoPreset,
  videoCrf,
  audioBitrate,
});

const isHighFidelity = (payload: RenderPayload, { preview, fastPreview }: RenderProfile) =>
  !preview && !fastPreview && payload.videoFidelity === 'high';

export function encodeSettingsFor(payload: RenderPayload, profile: RenderProfile): EncodeSettings {
  const { preview, fastPreview } = profile;
  if (fastPreview) return settings(15, preview ? 'ultrafast' : 'veryfast', '32', '64k');
  if (preview) return settings(FINAL_FRAME_RATE, 'ultrafast', '28', '96k');
  return isHighFidelity(payload, profile)
    ? settings(FINAL_FRAME_RATE, 'veryfast', '18', '192k')
    : settings(FINAL_FRAME_RATE, 'veryfast', '23', '128k');
}

/**
 * Settings for cover pictures, cards and attached videos. They are short, so their quality may be higher, but they need
 * the same preset to be joined without encoding again.
 */
export function settingsAroundBody(
  payload: RenderPayload,
  profile: RenderProfile,
  body: EncodeSettings,
): EncodeSettings {
  return profile.fastPreview || isHighFidelity(payload, profile)
    ? body
    : { ...body, videoCrf: '20', audioBitrate: '128k' };
}

export type BodyEffects = VideoFilterOptions & BodySound & Required<Pick<BodySound, 'endRest'>>;

interface BodyEffectsInput {
  payload: RenderPayload;
  plan: RenderPlan;
  frameRate: number;
  /** Colour of the title card, from which the clip fades in. */
  coverBackground: string;
  /** Displayed aspect ratio of a source that the user has placed freely. */
  placeAspect?: number;
}

export function bodyEffects({
  payload,
  plan,
  frameRate,
  coverBackground,
  placeAspect,
}: BodyEffectsInput): BodyEffects {
  const covered = plan.introCoverEnabled;
  return {
    durationSeconds: plan.durationSeconds,
    fadeIn: covered,
    ...(covered && coverBackground !== 'black' && { fadeInColor: coverBackground }),
    fadeOut: plan.fadeOutEnabled || plan.endingPayload !== null,
    endRest: getSpedUpDuration(plan.endRestSeconds, plan.playbackSpeed),
    renderSize: plan.renderSize,
    playRes: plan.playRes,
    voiceEnhancement: plan.voiceEnhancement,
    speed: plan.playbackSpeed,
    layout: payload.layout,
    frameRate,
    sourceVolume: payload.sourceVolume,
    videoTone: payload.videoTone,
    dualFrame: payload.dualFrame,
    videoZoom: payload.videoZoom,
    videoAlignX: payload.videoAlignX,
    videoAlignY: payload.videoAlignY,
    videoPlace: payload.videoPlace,
    canvasBackground: payload.canvasBackground,
    videoCard: payload.videoCard,
    ...(placeAspect !== undefined && { placeAspect }),
    brandOverlay: plan.brandOverlay,
    ...(plan.backgroundImage && { backgroundImage: plan.backgroundImage }),
    ...(plan.layers && { layers: plan.layers }),
    ...(plan.brandCaptionFamily && { brandCaptionFamily: plan.brandCaptionFamily }),
    ...(plan.squareRoom && { squareRoom: plan.squareRoom }),
  };
}
