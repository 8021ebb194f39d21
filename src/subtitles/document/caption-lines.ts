/** Writes the ASS lines of one caption: copies for its outlines, the caption itself, and its translation. */

import { getAssOverrideColor } from '#ass/ass-colour.ts';
import { CAPTION_BASE_TAGS, dialogueLine, escapeAssText } from '#ass/ass-text.ts';
import { decorateLayerText } from '#ass/caption-decoration.ts';
import { withoutTags } from '#ass/tag-blocks.ts';
import {
  buildRiseTag,
  formatCueAnimation,
  getCuePrefixFade,
  opensFilm,
  shouldPinCaptionPosition,
  type WordOverlayPlan,
} from '#captions/caption-karaoke/index.ts';
import { getCaptionEventMarginV } from '#captions/caption-line-budget.ts';
import {
  type LinePosition,
  lineAnchors,
  positionTag,
  splitAssLines,
  splitCaptionIntoLines,
} from '#captions/caption-line-split.ts';
import { countCaptionTextLines } from '#captions/caption-lines.ts';
import { figureGapsIn } from '#media/figure-gaps.ts';
import type { CaptionAnimation } from '#shared/project/captions/caption-animations.ts';
import { SLIDE_ANIMATIONS } from '#shared/project/captions/caption-animations.ts';
import type { CaptionEvent, DecorationLayer, KaraokeTiming } from '#shared/render/caption-types.ts';
import { getCaptionAnchor } from '../style/text-style.ts';
import { boxLead, captionBoxTexts, WITHOUT_BOX } from './caption-boxes.ts';
import { CAPTION_LINE_PITCH, type CaptionSettings } from './caption-settings.ts';
import type { CaptionScene } from './word-shapes.ts';

/** A caption's text in parts: tags for the whole cue, and its lines. */
interface CaptionText {
  head: string;
  /**
   * The tags that animate the whole cue. `placedLead` is for lines whose position tag already contains the movement.
   */
  lead: string;
  placedLead: string;
  lines: string[];
  animation: CaptionAnimation;
}

function staticText(text: string): CaptionText {
  const { prefix, lines } = splitCaptionIntoLines(text);
  return { head: prefix, lead: '', placedLead: '', lines, animation: 'none' };
}

function animatedText(
  { start, end }: CaptionEvent,
  { mode, cueText, words }: KaraokeTiming,
  { style, ...scene }: CaptionScene,
  layer: DecorationLayer,
  anchor: LinePosition,
  wordOverlays: WordOverlayPlan | null,
): CaptionText {
  const animated = formatCueAnimation(mode, cueText, words, {
    eventStart: start,
    eventEnd: end,
    anchor,
    emphasisKeywords: scene.textKeywords,
    emphasisTags: scene.emphasisTags,
    baseColor: style.primaryColor,
    activeColor: scene.activeColor,
    outline: style.outline,
    outlineColor: style.outlineColor,
    backColor: style.backColor,
    borderStyle: style.borderStyle,
    outlineLayer: layer.outline,
    layerTags: layer.tags,
    wordOverlays,
    escapeAssText,
    getAssOverrideColor,
  });
  const { lead = '', body = '', motion } = animated;
  const { inMs, outMs } = getCuePrefixFade(animated.mode, start);
  return {
    head: `{\\fad(${inMs},${outMs})${CAPTION_BASE_TAGS}}`,
    lead,
    placedLead: motion === undefined ? lead : motion && `{${motion}}`,
    lines: splitAssLines(body),
    animation: animated.mode,
  };
}

const INK = `\\c${getAssOverrideColor('ink')}`;

/** Removes the outline of dark letters on a highlighter box, since it would be as dark as the letters. */
const bareOnHighlighter = (text: string) => text.replaceAll(INK, INK + WITHOUT_BOX);

/** A box must be a single run of text. The invisible character between figure and syllable keeps them together. */
const withoutFigureGaps = (text: string) => text.replace(/\d/g, '$&\u2060');

export interface DrawnCaption {
  events: string[];
  marginV: number;
  /** The height of all lines with the gaps between them. */
  height: number;
}

/** `still` writes the caption for a single picture, without movement or fades. */
export function drawCaption(
  event: CaptionEvent,
  { scene, layers, highlight }: CaptionSettings,
  plan: WordOverlayPlan | null,
  still: boolean,
): DrawnCaption {
  const { style, playRes, lineGap } = scene;
  const pitch = style.fontSize * CAPTION_LINE_PITCH;
  const marginFor = (text: string) =>
    getCaptionEventMarginV({ ...style, linePitch: style.fontSize }, countCaptionTextLines(text));
  const marginV = marginFor(event.text);
  const anchor = getCaptionAnchor(style, marginV, playRes);

  const shown = opensFilm(event.start) ? event.text.replace(/\\fad\(\d+,/g, '\\fad(0,') : event.text;
  const plain = staticText(still ? event.text.replace(/\\fad\(\d+,\d+\)/g, '') : shown);
  const karaoke = still ? undefined : event.karaoke;
  const texts = layers.map((layer) =>
    karaoke ? animatedText(event, karaoke, scene, layer, anchor, plan) : plain,
  );
  const { head, lead, placedLead, lines, animation } = texts.at(-1)!;
  const slides = SLIDE_ANIMATIONS.has(animation);
  /** With line spacing every line is a separate event, so each needs a position. */
  const places =
    lineGap !== 0 && lines.length > 1
      ? lineAnchors({ ...anchor, count: lines.length, pitch, gap: lineGap })
      : null;
  // The renderer's own boxes are correct only around a single line with one colour, spacing and constant size.
  const isPlain =
    lines.length === 1 && !lines[0]!.includes('{') && figureGapsIn(lines[0]!, scene.family) === 0;
  const ownBoxes = style.borderStyle === 3 && (!isPlain || lead !== boxLead(lead));

  // Without position tags the renderer would push apart events at the same place and time.
  const pinned =
    shouldPinCaptionPosition({ outerLayerCount: layers.length - 1, animation }) || (ownBoxes && !slides);
  const placeOf = (line: number) => {
    const place = places?.[line];
    if (!place) return pinned ? positionTag(anchor) : '';
    return slides ? `{\\an${place.alignment}${buildRiseTag(animation, place)}}` : positionTag(place);
  };
  const write = (layer: DecorationLayer, parts: readonly string[]) =>
    parts.map((part, line) => {
      const text = decorateLayerText(layer, highlight ? bareOnHighlighter(part) : part);
      const { start, end } = event;
      return dialogueLine({ layer: 2, start, end, style: 'Default', marginV, text: placeOf(line) + text });
    });

  const captions = layers.flatMap((layer, index) => {
    const text = texts[index]!;
    const parts = places
      ? text.lines.map((line) => text.head + text.placedLead + line)
      : [text.head + text.lead + text.lines.join('\\N')];
    return write(ownBoxes ? { ...layer, tags: layer.tags + WITHOUT_BOX } : layer, parts);
  });
  const drawBoxes = () =>
    captionBoxTexts({
      lines: plain.lines.map((line) => withoutFigureGaps(withoutTags(line))),
      tops: places?.map(({ y }) => y) ?? null,
      y: anchor.y,
      style,
      playRes,
      lead,
    }).map((text) => head + boxLead(places ? placedLead : lead) + text);
  return {
    events: ownBoxes ? [...write(layers.at(-1)!, drawBoxes()), ...captions] : captions,
    marginV,
    height: lines.length * pitch + (places ? (lines.length - 1) * lineGap : 0),
  };
}
