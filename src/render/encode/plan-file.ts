/**
 * A record of the render request and its result, stored beside the captions. Keys exist only for used features and
 * always have the same order, so that two records can be compared as texts.
 */

import { canvasName } from '#ass/ass-colour.ts';
import type { DrawnCard } from '#layers/card/video-card.ts';
import { normalizeFontPreset } from '#media/shorts-font-presets.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import type { BodyEffects, EncodeSettings } from './encode-settings.ts';
import type { BgmSelection } from './sound-inputs.ts';

interface PlanFileInput {
  payload: RenderPayload;
  plan: RenderPlan;
  preview: boolean;
  settings: EncodeSettings;
  effects: Pick<BodyEffects, 'fadeIn' | 'fadeOut'>;
  bgm: (BgmSelection & { label: string }) | null;
  /** The validated card; null when it draws nothing. */
  videoCard: DrawnCard | null;
  /** The kind of cover picture at the start of the file, if one was chosen. */
  thumbnail: 'image' | 'scene' | null;
}

export function segmentCounts({ requestedSegments, segments }: RenderPlan) {
  const requested = requestedSegments.length;
  return { requested, removed: Math.max(0, requested - segments.length) };
}

export function planFileText(input: PlanFileInput): string {
  return JSON.stringify(planFileRecord(input), null, 2);
}

function planFileRecord({
  payload,
  plan,
  preview,
  settings,
  effects,
  bgm,
  videoCard,
  thumbnail,
}: PlanFileInput) {
  const counts = segmentCounts(plan);
  const { captionBilingual, translationFontFamily, backgroundStrength } = payload;
  return {
    preview,
    candidateId: plan.renderCandidate.id ?? null,
    layout: payload.layout ?? null,
    requestedSegmentsCount: counts.requested,
    renderedSegmentsCount: plan.segments.length,
    removedSegmentsCount: counts.removed,
    bgm: bgm && {
      id: bgm.id,
      label: bgm.label,
      volume: bgm.volume,
      ...(bgm.gain !== undefined && { gain: bgm.gain }),
      fade: bgm.fade,
      ducking: bgm.ducking,
    },
    ...(plan.narration && { narration: plan.narration }),
    ...(plan.sfx.length > 0 && { sfx: plan.sfx }),
    title: plan.titlePayload,
    ending: plan.endingPayload,
    effects: { fadeOut: effects.fadeOut, fadeIn: effects.fadeIn },
    audio: { voiceEnhancement: plan.voiceEnhancement, cutFade: payload.audio?.cutFade !== false },
    captionStyle: payload.captionStyle ?? 'outline',
    captionLineMode: payload.captionLineMode ?? 'auto',
    captionScale: payload.captionScale ?? 1,
    textPositionPreset: payload.textPositionPreset ?? 'title-top-caption-bottom',
    captionBackground: payload.captionBackground ?? 'none',
    titleBackground: payload.titleBackground ?? 'none',
    backgroundStrength: typeof backgroundStrength === 'string' ? backgroundStrength : 'normal',
    captionOffsetSeconds: payload.captionOffsetSeconds ?? 0,
    videoTone: payload.videoTone ?? 'original',
    captionOffsetY: payload.captionOffsetY ?? 0,
    canvasBackground: canvasName(payload.canvasBackground),
    fontPreset: normalizeFontPreset(payload.fontPreset),
    captionFontPreset: normalizeFontPreset(payload.captionFontPreset ?? payload.fontPreset),
    titleFontPreset: normalizeFontPreset(payload.titleFontPreset ?? payload.fontPreset),
    silenceTrimMode: plan.silenceTrimMode,
    ...(payload.fillCaptionGaps && { fillCaptionGaps: true }),
    ...(captionBilingual && { captionBilingual }),
    ...(captionBilingual && translationFontFamily && { translationFontFamily }),
    silenceMapIntervals: plan.silenceMap.length,
    ...(plan.precisionCutAdjustments.length > 0 && { precisionCutAdjustments: plan.precisionCutAdjustments }),
    ...(plan.brandOverlay && { brandOverlay: plan.brandOverlay }),
    ...(plan.backgroundImage && { backgroundImage: plan.backgroundImage }),
    ...(videoCard && { videoCard }),
    ...(thumbnail && { thumbnailFirstFrame: thumbnail }),
    ...(plan.layers && { layers: plan.layers }),
    measuredSilenceMapIntervals: plan.measuredSilenceMap.length,
    ...(plan.aspect !== '9:16' && { aspect: plan.aspect }),
    ...(plan.squareRoom && { squareRoom: plan.squareRoom }),
    renderSize: plan.renderSize,
    frameRate: settings.frameRate,
    videoPreset: settings.videoPreset,
    videoCrf: settings.videoCrf,
    audioBitrate: settings.audioBitrate,
    requestedSegments: plan.requestedSegments,
    renderedSegments: plan.segments,
  };
}
