/**
 * Builds the subtitle document of a clip: all text and shapes that are drawn over the video. Film, stills and stage use
 * this document, so all of them look the same. Features that the user didn't choose leave no trace in it.
 */

import {
  boxColor,
  getAssColor,
  getBackgroundAssColor,
  getCanvasBackgroundColor,
  isLightCanvasBackground,
} from '#ass/ass-colour.ts';
import { documentText, layoutResLines, shapeStyleLine, styleLine } from '#ass/ass-lines.ts';
import { escapeAssText, getPlayResScale } from '#ass/ass-text.ts';
import { assEncodingFor, rtlMarkAssEvents } from '#ass/rtl-text.ts';
import { toBoxStyleColor } from '#captions/caption-karaoke/index.ts';
import { hasCaptionLines } from '#captions/segment-captions.ts';
import { squareRoomTextColumn } from '#geometry/backgrounds.ts';
import { videoCardFor, videoCardGeometry } from '#layers/card/video-card.ts';
import { EFFECT_STYLE } from '#layers/effects/effect-drawing.ts';
import { TEXT_STYLE } from '#motion/kit/motion-kit.ts';
import { finiteNumber, looseNumber } from '#shared/numbers.ts';
import type { CaptionEvent, CaptionRenderOptions, RenderCandidate } from '#shared/render/caption-types.ts';
import { buildCaptionEventsForCandidate } from '../events/candidate-events.ts';
import { getCaptionBarEvents } from '../titles/title-events.ts';
import { brandRowLines, emphasisEffectLines } from './brand-lines.ts';
import { canvasInk } from './canvas-ink.ts';
import { drawCaption } from './caption-lines.ts';
import {
  type CaptionSettings,
  captionBottomOf,
  captionLeftOf,
  captionTopOf,
  settleCaptions,
} from './caption-settings.ts';
import type { DocumentContext, DocumentServices } from './context.ts';
import { layerLines } from './layer-lines.ts';
import { buildTitleLines } from './title-lines.ts';
import { settleTitle } from './title-place.ts';
import { settleTranslation, TRANSLATION_STYLE, translationLift } from './translation-lines.ts';
import { highlightLines, planCaptionOverlays, wordBoxLines, wordOverlayLines } from './word-shapes.ts';

/**
 * The two fields are independent. `text` can be null while `blendFiles` still holds documents, so
 * a caller has to handle both.
 */
export interface AssDocument {
  /** Null when there is nothing to draw. */
  text: string | null;
  /** Separate documents for layers that are blended with the video, one for each blend mode. */
  blendFiles: { name: string; text: string }[];
}

/** The length in seconds that is assumed for a clip of unknown length. */
const OPEN_CLIP_SECONDS = 60;
/** How many seconds the hook is shown as a caption, when a clip has none. */
const HOOK_SECONDS = 5;

type Clip = Partial<RenderCandidate>;

/** The part of the clip's body that the document covers. */
function windowOf({ startSeconds, endSeconds }: Clip, durationOverride: unknown) {
  const override = finiteNumber(durationOverride) ?? 0;
  // An override replaces the clip's own times completely: 12 on a clip from 30 to 45 gives 0 to
  // 12. A missing, zero or negative override falls through to those times.
  if (override > 0) return { start: 0, end: override };
  const start = Math.max(0, looseNumber(startSeconds) || 0);
  // An end of 0 counts as unknown, just like a missing one. A clip that starts at 30 then ends at
  // 90.
  const end = looseNumber(endSeconds) || start + OPEN_CLIP_SECONDS;
  // The window is at least one second long, so the duration is never zero or negative. A start of
  // 30 with an end of 20 gives 30 to 31.
  return { start, end: Math.max(start + 1, end) };
}

/**
 * Collects the values that the builders of captions, title, layers and brand row share, so that
 * all of them calculate with the same frame, scale and duration.
 */
function contextOf(
  layout: string,
  options: CaptionRenderOptions,
  duration: number,
  services: DocumentServices,
): DocumentContext {
  // Each side has its own fallback, so a frame with only one usable side keeps that side and takes
  // the other from 1080 × 1920.
  const playRes = {
    x: finiteNumber(options.playRes?.x) ?? 1080,
    y: finiteNumber(options.playRes?.y) ?? 1920,
  };
  const card = videoCardFor(layout, options);
  const frame = { width: playRes.x, height: playRes.y };
  // `lightCanvas` is also a switch: null means that the canvas isn't light, and any other value is
  // its colour as `#RRGGBB`, with which text colours are compared. `cardInset` is 0 when the
  // layout has no card.
  return {
    options,
    layout,
    playRes,
    scale: getPlayResScale(playRes),
    duration,
    lightCanvas: isLightCanvasBackground(options.canvasBackground)
      ? `#${getCanvasBackgroundColor(options.canvasBackground).slice(2).toUpperCase()}`
      : null,
    column: squareRoomTextColumn(options.squareRoom, playRes, layout),
    cardInset: card ? videoCardGeometry(frame, card).margin : 0,
    services,
  };
}

/** The caption for a clip that never had any: its hook. */
function hookEvent({ hook, title }: Clip, duration: number): CaptionEvent | null {
  // An empty hook counts as missing, so the title takes its place. Without either there is no
  // event.
  const text = escapeAssText(hook || title);
  if (!text) return null;
  // A clip of 3 seconds shows the hook until 3, one of 20 seconds until 5. The event has no
  // `karaoke`, so `drawCaption` writes it as plain text without word animation.
  return {
    start: 0,
    end: Math.min(HOOK_SECONDS, duration),
    text,
    captionId: null,
    mergedCaptionIds: null,
    cueFromSeconds: 0,
    cueToSeconds: 0,
    cueIndex: 0,
    cueText: '',
  };
}

/**
 * Raises the captions by the room that their translations need. It returns a changed copy, or the
 * same settings when no room is needed. The title must be placed with the result, since its place
 * depends on the edges of the captions.
 */
function aboveTranslation(
  captions: CaptionSettings,
  events: readonly CaptionEvent[],
  document: DocumentContext,
): CaptionSettings {
  const { scene } = captions;
  const lift = translationLift(events, scene.style, document);
  if (lift === 0) return captions;
  // `marginV` counts from the lower edge for captions at the bottom, so a larger value moves them
  // up. With a frame height of 1920, an outline of 4 and no shadow, a margin of 400 raised by 60
  // moves the edge from `captionBottomOf` from 1524 to 1464.
  return { ...captions, scene: { ...scene, style: { ...scene.style, marginV: scene.style.marginV + lift } } };
}

/** The ASS lines of all captions, grouped in the order in which they are written. */
function captionGroups(
  events: readonly CaptionEvent[],
  captions: CaptionSettings,
  document: DocumentContext,
) {
  const { scene, layers, highlight } = captions;
  const still = document.options.staticFrame === true;
  const translation = settleTranslation(events, scene.style, document);
  // When captions are off this list is empty, and so are all groups of lines below, since each is
  // made from it.
  const drawn = captions.drawn ? events : [];
  // The plan is made once for each event and looked up by the event object. The caption's text and
  // the overlays over its words must use the same plan, or they wouldn't match. Stills have no
  // plans.
  const plans = new Map(drawn.map((event) => [event, still ? null : planCaptionOverlays(event, scene)]));
  return {
    translation,
    effects: emphasisEffectLines(drawn, document),
    wordBoxes: still ? [] : drawn.flatMap((event) => wordBoxLines(event, scene)),
    highlights: highlight ? drawn.flatMap((event) => highlightLines(event, scene, { still })) : [],
    lines: drawn.flatMap((event) => {
      // The caption is drawn first because its translation receives the result, which includes the
      // margin and the height of the lines.
      const caption = drawCaption(event, captions, plans.get(event) ?? null, still);
      return [...caption.events, ...(translation?.eventsFor(event, caption) ?? [])];
    }),
    overlays: drawn.flatMap((event) => wordOverlayLines(event, plans.get(event) ?? null, layers, scene)),
  };
}

/**
 * The finished parts of the document. They must exist before the styles are listed, because some
 * styles depend on whether certain lines were written.
 */
interface DrawnParts {
  document: DocumentContext;
  captions: CaptionSettings;
  title: ReturnType<typeof buildTitleLines>;
  groups: ReturnType<typeof captionGroups>;
  brand: ReturnType<typeof brandRowLines>;
  layers: ReturnType<typeof layerLines>;
}

/** The styles that the lines refer to. */
function usedStyles({ document, captions, title, groups, brand, layers }: DrawnParts): string[] {
  const { options } = document;
  const { flags, scene } = captions;
  const { translation, effects } = groups;
  const { style } = scene;
  const { backgroundStrength } = options;
  // Parts that aren't there leave null, undefined or false in the list, and the filter at the end
  // removes them. `EFFECT_STYLE` can be needed by caption effects and by layers, so it is added
  // here only if the layers don't bring it; otherwise it would be defined twice.
  return [
    styleLine({
      ...flags,
      name: 'Default',
      font: scene.family,
      size: style.fontSize,
      primary: style.primaryColor,
      outlineColour: style.outlineColor,
      backColour: style.backColor,
      spacing: scene.letterSpacing,
      borderStyle: style.borderStyle,
      outline: style.outline,
      shadow: style.shadow,
      alignment: style.alignment,
      marginL: style.marginL,
      marginR: style.marginR,
      marginV: style.marginV,
      encoding: assEncodingFor(options.captionRtl === true),
    }),
    translation?.style,
    ...title.mainStyles,
    title.tagStyle,
    ...title.underStyles,
    ...title.subStyles,
    shapeStyleLine('TitleTopBar', title.barColor ?? getBackgroundAssColor(backgroundStrength)),
    shapeStyleLine(
      'CaptionBar',
      boxColor(options.captionBoxColor, backgroundStrength) ?? getBackgroundAssColor(backgroundStrength),
    ),
    shapeStyleLine('WordBox', toBoxStyleColor(getAssColor(options.captionAnimationColor ?? 'yellow'))),
    groups.highlights.length > 0 && shapeStyleLine('Highlight', '&H00FFFFFF', '&H00000000'),
    effects.length > 0 && !layers.styles.includes(EFFECT_STYLE) && EFFECT_STYLE,
    brand?.style,
    ...layers.styles,
  ].filter((line): line is string => Boolean(line));
}

/** Whether a card in the picture says the whole caption. A short last line may have been joined to it. */
const isOnCard = (
  { captionId, mergedCaptionIds }: CaptionEvent,
  { captionsOnCards = [] }: CaptionRenderOptions,
): boolean => (mergedCaptionIds ?? [captionId]).every((id) => id !== null && captionsOnCards.includes(id));

/**
 * Settles the captions first, because the title is placed around them, then builds the lines and
 * finally the styles for them. All parts work with the length of the window, not with the clip's
 * end.
 */
export function buildAssDocument(
  candidate: Clip,
  durationOverride: number | null | undefined,
  layout: string,
  options: CaptionRenderOptions,
  services: DocumentServices,
): AssDocument {
  const { start, end } = windowOf(candidate, durationOverride);
  const document = contextOf(layout, options, end - start, services);
  const { playRes, duration, lightCanvas } = document;

  const settled = settleCaptions(document);
  // Captions that a card already says are removed here, before translations, bars and lines are
  // built from the list. A joined caption goes only if all its parts are on cards: with parts 4
  // and 5 and only 4 on a card, it stays.
  const events = buildCaptionEventsForCandidate({
    candidate,
    duration,
    clipStart: start,
    clipEnd: end,
    layout,
    emphasisKeywords: settled.scene.textKeywords,
    options,
  }).filter((event) => !isOnCard(event, options));
  // If `filmCaptions` is given, the lift is measured from those events instead of the ones drawn
  // here. The height of the captions then doesn't depend on which of them this document contains.
  const captions = aboveTranslation(settled, options.filmCaptions ?? events, document);
  const title = buildTitleLines(
    settleTitle(
      document,
      captionBottomOf(captions),
      captionLeftOf(captions),
      captionTopOf(captions, options),
    ),
    document,
    lightCanvas === null ? null : canvasInk(lightCanvas),
  );
  const captionBar = getCaptionBarEvents(events, duration, layout, captions.background, playRes);
  const layers = layerLines(document);
  const brand = brandRowLines(document);
  const { blendFiles } = layers;

  // A title or a visible layer is enough to keep the hook away, but a brand row isn't. The row
  // only prevents the null result when there is no hook to show.
  if (events.length === 0 && title.events.length === 0 && !layers.visible) {
    // Captions that the user hid stay hidden. Only a clip that never had captions shows its hook.
    const hook = hasCaptionLines(candidate) ? null : hookEvent(candidate, duration);
    // The hook joins the same list as ordinary captions, so this must happen before
    // `captionGroups` reads it.
    if (hook) events.push(hook);
    else if (!brand) return { text: null, blendFiles };
  }

  const groups = captionGroups(events, captions, document);
  const { translation, effects } = groups;
  // Among lines with the same ASS layer number, later ones are drawn on top. So word boxes and
  // highlights come before the caption's text and overlays after it. The caption bar isn't made
  // from the `drawn` list, so it needs its own check for captions that are off.
  const lines = [
    ...(captions.drawn ? captionBar : []),
    ...effects,
    ...title.events,
    ...groups.wordBoxes,
    ...groups.highlights,
    ...groups.lines,
    ...groups.overlays,
    brand?.event,
    brand?.ctaEvent,
    ...layers.events,
  ].filter((line): line is string => Boolean(line));
  // Captions and translations are marked in separate passes, each with its own style name, because
  // one can run from right to left without the other.
  const marked = options.captionRtl ? rtlMarkAssEvents(lines, 'Default') : lines;

  const styles = usedStyles({ document, captions, title, groups, brand, layers });

  // Shadows and glows of motion graphics and effects must be as wide in a preview as in the film.
  const glows = styles.some((line) => line === EFFECT_STYLE || line.startsWith(`Style: ${TEXT_STYLE},`));

  // `WrapStyle: 2` turns off automatic wrapping, so text breaks only where a line contains `\N`.
  // Lines that are too long must be split before they get here.
  return {
    text: documentText(playRes, {
      info: ['WrapStyle: 2', ...(glows ? layoutResLines(playRes) : [])],
      styles,
      events: translation?.rightToLeft ? rtlMarkAssEvents(marked, TRANSLATION_STYLE) : marked,
      // Both callbacks are optional. The warning is the same for every letter, so it is repeated
      // with each reported one.
      onMissingLetter(letter) {
        options.onCaptionWarning?.('letters-missing');
        options.onMissingLetter?.(letter);
      },
    }),
    blendFiles,
  };
}
