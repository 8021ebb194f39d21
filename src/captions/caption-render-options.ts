/**
 * Collects the caption and title settings of a payload. Film, still, stage and caption rows use this same record, so
 * that the caption panel shows exactly the cues of the film. Values are copied unchecked, and cleaned by their
 * normalisers where they are used.
 */
import { rotatedAspect } from '#geometry/turn-mirror.ts';
import { asRecord } from '#shared/record.ts';
import type {
  CaptionEventOptions,
  CaptionedCut,
  CaptionRenderOptions,
  TextPositionPreset,
  TranslationsById,
} from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import { normalizeCaptionStyle, normalizeTextPositionPreset } from './caption-chunks.ts';
import { buildSegmentBoundaries } from './caption-events.ts';

const COPIED_FIELDS = [
  'captionScale',
  'captionStyle',
  'captionLineMode',
  'maxLineChars',
  'captionBackground',
  'titleBackground',
  'backgroundStrength',
  'fontPreset',
  'captionFontPreset',
  'titleFontPreset',
  'textPositionPreset',
  'captionOffsetY',
  'captionPositionY',
  'canvasBackground',
  'videoCard',
  'dualFrame',
  'videoPlace',
  'captionOffsetSeconds',
  'emphasisKeywords',
  'captionLetterSpacing',
  'captionLineSpacing',
  'captionAnimation',
  'captionAnimationColor',
  'captionColor',
  'captionBoxColor',
  'captionAlign',
  'emphasisBold',
  'emphasisEffect',
  'captionShadow',
  'captionOutlines',
  'captionBilingual',
  'translationFontFamily',
] as const satisfies readonly (keyof RenderPayload & keyof CaptionRenderOptions)[];

/** Whether captions are drawn. Titles and cards don't depend on it. */
export function shouldDrawCaptions(captionStyle: unknown): boolean {
  return normalizeCaptionStyle(captionStyle) !== 'none';
}

/**
 * The translation of each caption by id. It comes from the cuts that the page sent, because the captions in a render
 * plan have no translations.
 */
export function buildCaptionTranslationsById(segments: unknown): TranslationsById {
  const translations = new Map<string, TranslationsById[string]>();
  for (const segment of Array.isArray(segments) ? segments : []) {
    const captions = asRecord(segment)?.captions;
    for (const caption of Array.isArray(captions) ? captions : []) {
      const id = asRecord(caption)?.id ?? null;
      const translation = asRecord(asRecord(caption)?.translation);
      if (id === null || typeof translation?.text !== 'string' || translation.text.trim() === '') continue;
      translations.set(String(id), { language: String(translation.language ?? ''), text: translation.text });
    }
  }
  return Object.fromEntries(translations);
}

export function buildCaptionRenderOptions(
  payload: RenderPayload | null | undefined,
  extra: CaptionRenderOptions = {},
): CaptionRenderOptions {
  const sent = payload ?? {};
  const copied: CaptionRenderOptions = Object.fromEntries(
    COPIED_FIELDS.filter((field) => sent[field] !== undefined).map((field) => [field, sent[field]]),
  );
  const sourceAspectRatio = rotatedAspect(sent.sourceAspectRatio, sent.rotate);
  return {
    ...copied,
    ...(sent.captionLineBalance === true && { captionLineBalance: true }),
    ...(sourceAspectRatio !== undefined && { sourceAspectRatio }),
    captionBold: sent.captionBold === true,
    captionItalic: sent.captionItalic === true,
    captionUnderline: sent.captionUnderline === true,
    captionWordTint: sent.captionWordTint === true,
    captionRtl: sent.captionRtl === true,
    precisionWords: Array.isArray(sent.precisionWords) ? sent.precisionWords : null,
    translationsById: buildCaptionTranslationsById(sent.candidate?.segments),
    ...extra,
  };
}

/** The caption options for film and stage: the payload's settings together with the plan's decisions. */
export function buildFinalCaptionExtras(
  payload: RenderPayload | null | undefined,
  plan: Pick<
    RenderPlan,
    'titlePayload' | 'brandOverlay' | 'playRes' | 'layers' | 'segments' | 'squareRoom' | 'sourceAspect'
  >,
  options: {
    /** The drawn cuts, when they differ from the plan's. */
    segments?: readonly CaptionedCut[];
    onCaptionWarning?: (code: string) => void;
    fontOverrideExtra?: CaptionRenderOptions;
  } = {},
): CaptionRenderOptions {
  const cutBoundaries = buildSegmentBoundaries(options.segments ?? plan.segments);
  const fillCaptionGaps = payload?.fillCaptionGaps === true;
  return buildCaptionRenderOptions(payload, {
    ...(options.onCaptionWarning && { onCaptionWarning: options.onCaptionWarning }),
    title: plan.titlePayload,
    preserveCaptionCues: payload?.preserveCaptionCues === true,
    brandOverlay: plan.brandOverlay,
    playRes: plan.playRes,
    ...(plan.layers && { layers: plan.layers }),
    ...(plan.squareRoom && { squareRoom: true }),
    ...(plan.sourceAspect && { sourceAspectRatio: plan.sourceAspect }),
    fillCaptionGaps,
    segmentBoundaries: fillCaptionGaps ? cutBoundaries : [],
    // Needed even when gaps aren't filled, since a line that is held after its speech must end with its cut.
    cutBoundaries,
    ...options.fontOverrideExtra,
  });
}

/**
 * The options that decide which captions appear when. Captions at the place `bottom-info` have no box and no style of
 * their own, but can be switched off.
 */
export function getCaptionEventOptions(
  layout: unknown,
  options: CaptionRenderOptions = {},
): {
  textPositionPreset: TextPositionPreset;
  captionStyleValue: unknown;
  captionBackgroundValue: unknown;
  eventOptions: CaptionEventOptions;
} {
  const textPositionPreset = normalizeTextPositionPreset(options.textPositionPreset);
  const bottomInfo = layout === 'bottom-info' || textPositionPreset === 'bottom-info';
  const captionStyleValue =
    bottomInfo && shouldDrawCaptions(options.captionStyle) ? 'outline' : options.captionStyle;
  const captionBackgroundValue = bottomInfo ? 'none' : options.captionBackground;
  return {
    textPositionPreset,
    captionStyleValue,
    captionBackgroundValue,
    eventOptions: {
      captionOffsetSeconds: options.captionOffsetSeconds,
      preserveCaptionCues: options.preserveCaptionCues === true,
      captionScale: options.captionScale,
      captionStyle: captionStyleValue,
      captionBackground: captionBackgroundValue,
      captionLineMode: options.captionLineMode,
      ...(options.captionLineBalance === true && { captionLineBalance: true }),
      maxLineChars: options.maxLineChars,
      captionFontPreset: options.captionFontPreset,
      fontPreset: options.fontPreset,
      captionFontFamily: options.captionFontFamily,
      ...(options.playRes && { playRes: options.playRes }),
      textPositionPreset,
      precisionWords: options.precisionWords ?? null,
      captionAnimation: options.captionAnimation,
      fillCaptionGaps: options.fillCaptionGaps === true,
      segmentBoundaries: options.segmentBoundaries ?? [],
      cutBoundaries: options.cutBoundaries ?? [],
      translationsById: options.translationsById ?? null,
    },
  };
}
