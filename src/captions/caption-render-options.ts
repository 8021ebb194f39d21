/**
 * Collects the caption and title settings of a payload. Film, still, stage and caption rows use this same record, so
 * that the caption panel shows exactly the cues of the film.
 */
import { rotatedAspect } from '#geometry/turn-mirror.ts';
import type { CaptionedCut, CaptionRenderOptions, TranslationsById } from '#shared/render/caption-types.ts';
import type { PayloadTexts, RenderCut, RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import { buildSegmentBoundaries } from './caption-events.ts';
import { isBottomInfo } from './caption-line-budget.ts';

/** Which of the settings are copied as they are. The others are added by those who build the options. */
const IS_COPIED: Record<keyof PayloadTexts, boolean> = {
  captionStyle: true,
  captionLineMode: true,
  captionLineBalance: true,
  maxLineChars: true,
  captionBackground: true,
  titleBackground: true,
  backgroundStrength: true,
  fontPreset: true,
  captionFontPreset: true,
  titleFontPreset: true,
  captionFontFamily: false,
  translationFontFamily: true,
  textPositionPreset: true,
  captionOffsetY: true,
  captionPositionY: true,
  captionScale: true,
  emphasisKeywords: true,
  emphasisBold: true,
  emphasisEffect: true,
  captionLetterSpacing: true,
  captionLineSpacing: true,
  captionBold: true,
  captionItalic: true,
  captionUnderline: true,
  captionWordTint: true,
  captionAnimation: true,
  captionAnimationColor: true,
  captionColor: true,
  captionBoxColor: true,
  captionAlign: true,
  captionShadow: true,
  captionOutlines: true,
  captionBilingual: true,
  captionRtl: true,
  captionsOnCards: true,
  fillCaptionGaps: false,
  preserveCaptionCues: false,
};

const COPIED_FIELDS = [
  ...(Object.keys(IS_COPIED) as (keyof PayloadTexts)[]).filter((field) => IS_COPIED[field]),
  'canvasBackground',
  'backgroundImage',
  'videoCard',
  'dualFrame',
  'videoPlace',
  'captionOffsetSeconds',
  'precisionWords',
] as const satisfies readonly (keyof RenderPayload & keyof CaptionRenderOptions)[];

/**
 * The translation of each caption by id. It comes from the cuts that the page sent, because the captions in a render
 * plan have no translations.
 */
function translationsOf(cuts: readonly RenderCut[] = []): TranslationsById {
  const translations: TranslationsById = {};
  for (const { captions = [] } of cuts) {
    for (const { id, translation } of captions) if (id && translation) translations[id] = translation;
  }
  return translations;
}

export function buildCaptionRenderOptions(
  sent: RenderPayload,
  extra: CaptionRenderOptions = {},
): CaptionRenderOptions {
  const copied: CaptionRenderOptions = Object.fromEntries(
    COPIED_FIELDS.filter((field) => sent[field] !== undefined).map((field) => [field, sent[field]]),
  );
  const sourceAspectRatio = rotatedAspect(sent.sourceAspectRatio, sent.rotate);
  return {
    ...copied,
    ...(sourceAspectRatio !== undefined && { sourceAspectRatio }),
    translationsById: translationsOf(sent.candidate?.segments),
    ...extra,
  };
}

/** The caption options for film and stage: the payload's settings together with the plan's decisions. */
export function buildFinalCaptionExtras(
  payload: RenderPayload,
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
  const { fillCaptionGaps, preserveCaptionCues } = payload;
  return buildCaptionRenderOptions(payload, {
    ...(options.onCaptionWarning && { onCaptionWarning: options.onCaptionWarning }),
    title: plan.titlePayload,
    preserveCaptionCues,
    brandOverlay: plan.brandOverlay,
    playRes: plan.playRes,
    ...(plan.layers && { layers: plan.layers }),
    ...(plan.squareRoom && { squareRoom: plan.squareRoom }),
    ...(plan.sourceAspect && { sourceAspectRatio: plan.sourceAspect }),
    fillCaptionGaps,
    segmentBoundaries: fillCaptionGaps ? cutBoundaries : [],
    // Needed even when gaps aren't filled, since a line that is held after its speech must end with its cut.
    cutBoundaries,
    ...options.fontOverrideExtra,
  });
}

/**
 * The options as they apply in a layout. Captions at the place `bottom-info` have no box and no style of their own, but
 * can be switched off.
 */
export function captionOptionsIn<
  Options extends Pick<CaptionRenderOptions, 'captionStyle' | 'captionBackground' | 'textPositionPreset'>,
>(layout: string | undefined, options: Options): Options {
  if (!isBottomInfo(layout, options)) return options;
  const captionStyle = options.captionStyle === 'none' ? 'none' : 'outline';
  return { ...options, captionStyle, captionBackground: 'none' };
}
