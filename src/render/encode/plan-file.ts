/**
 * A record of the render request and its result, stored beside the captions. Keys exist only for used features and
 * always have the same order, so that two records can be compared as texts.
 */

import { normalizeBackgroundStrength, normalizeCanvasBackground } from '#ass/ass-colour.ts';
import { normalizeCaptionOffsetSeconds } from '#ass/ass-text.ts';
import {
  normalizeCaptionLineMode,
  normalizeCaptionScale,
  normalizeCaptionStyle,
  normalizeTextPositionPreset,
} from '#captions/caption-chunks.ts';
import type { DrawnCard } from '#layers/card/video-card.ts';
import { normalizeFontPreset } from '#media/shorts-font-presets.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import {
  normalizeCaptionBackground,
  normalizeOffsetPercent,
  normalizeTitleBackground,
  normalizeVideoTone,
} from '#subtitles/style/text-style.ts';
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
  const { captionBilingual, translationFontFamily } = payload;
  const bilingual = captionBilingual === 'above' || captionBilingual === 'below';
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
    captionStyle: normalizeCaptionStyle(payload.captionStyle),
    captionLineMode: normalizeCaptionLineMode(payload.captionLineMode),
    captionScale: normalizeCaptionScale(payload.captionScale),
    textPositionPreset: normalizeTextPositionPreset(payload.textPositionPreset),
    captionBackground: normalizeCaptionBackground(payload.captionBackground),
    titleBackground: normalizeTitleBackground(payload.titleBackground),
    backgroundStrength: normalizeBackgroundStrength(payload.backgroundStrength),
    captionOffsetSeconds: normalizeCaptionOffsetSeconds(payload.captionOffsetSeconds),
    videoTone: normalizeVideoTone(payload.videoTone),
    captionOffsetY: normalizeOffsetPercent(payload.captionOffsetY, 50),
    canvasBackground: normalizeCanvasBackground(payload.canvasBackground),
    fontPreset: normalizeFontPreset(payload.fontPreset),
    captionFontPreset: normalizeFontPreset(payload.captionFontPreset ?? payload.fontPreset),
    titleFontPreset: normalizeFontPreset(payload.titleFontPreset ?? payload.fontPreset),
    silenceTrimMode: plan.silenceTrimMode,
    ...(payload.fillCaptionGaps === true && { fillCaptionGaps: true }),
    ...(bilingual && { captionBilingual }),
    ...(bilingual &&
      typeof translationFontFamily === 'string' &&
      translationFontFamily.trim() && { translationFontFamily: translationFontFamily.trim() }),
    silenceMapIntervals: plan.silenceMap.length,
    ...(plan.precisionCutAdjustments.length > 0 && { precisionCutAdjustments: plan.precisionCutAdjustments }),
    ...(plan.brandOverlay && { brandOverlay: plan.brandOverlay }),
    ...(plan.backgroundImage && { backgroundImage: plan.backgroundImage }),
    ...(videoCard && { videoCard }),
    ...(thumbnail && { thumbnailFirstFrame: thumbnail }),
    ...(plan.layers && { layers: plan.layers }),
    measuredSilenceMapIntervals: plan.measuredSilenceMap.length,
    ...(plan.aspect !== '9:16' && { aspect: plan.aspect }),
    ...(plan.squareRoom && { squareRoom: true }),
    renderSize: plan.renderSize,
    frameRate: settings.frameRate,
    videoPreset: settings.videoPreset,
    videoCrf: settings.videoCrf,
    audioBitrate: settings.audioBitrate,
    requestedSegments: plan.requestedSegments,
    renderedSegments: plan.segments,
  };
}
