/** Writes a finished title as styles and events of the document. */

import { getAssColor } from '#ass/ass-colour.ts';
import { type AssStyle, styleLine } from '#ass/ass-lines.ts';
import { escapeAssText } from '#ass/ass-text.ts';
import { lightBox } from '#ass/light-ink.ts';
import { TITLE_LINES, type TitleLine } from '#shared/project/project-types.ts';
import {
  getTitleAnchorX,
  getTitleBackgroundEvents,
  getTitleEvents,
  getTitlePositionOverride,
  TITLE_STYLE_NAMES,
  type TitleLineExtra,
  wholeClip,
} from '../titles/title-events.ts';
import { lineWidth } from '../titles/title-fit.ts';
import { titleUnderLayers, titleUnderStyleLines } from '../titles/title-layers.ts';
import { titleTagsAss, titleTagsMaxWidth } from '../titles/title-tags.ts';
import { type CanvasInk, canvasInk } from './canvas-ink.ts';
import { WITHOUT_BOX } from './caption-boxes.ts';
import type { DocumentContext } from './context.ts';
import { drawnBoxLines, titleBoxEvents } from './title-boxes.ts';
import { isBareTitleLine, titleTagExtra } from './title-look.ts';
import type { SettledTitle } from './title-place.ts';

interface TitleLines {
  /** The styles `TitleMain` and `TitleAccent`, which every document has. */
  mainStyles: string[];
  tagStyle: string | null;
  underStyles: string[];
  /** The style `TitleSub` and those of the copies under it. */
  subStyles: string[];
  /** The colour of the bar behind the title, when the user chose one. */
  barColor: string | null;
  events: string[];
}

function lineStyle(line: TitleLine, settled: SettledTitle): AssStyle {
  const { style, look, fonts, colours, margin } = settled;
  const { titleFamily, titleBold } = fonts[line];
  const { outlineColour, borderStyle, outline, shadow } = look.lines[line];
  return {
    name: TITLE_STYLE_NAMES[line],
    font: titleFamily,
    size: style[`${line}Size`] ?? 0,
    primary: getAssColor(colours.lines[line]),
    outlineColour,
    backColour: look.base.backColour,
    bold: titleBold,
    italic: look.decor.italic,
    underline: look.decor.underline,
    spacing: look.decor.spacing,
    borderStyle,
    outline,
    shadow,
    alignment: style.alignment || 8,
    marginL: margin,
    marginR: margin,
    marginV: style[`${line}MarginV`] ?? 0,
  };
}

function extraOf(
  line: TitleLine,
  { look, emphasisTags }: SettledTitle,
  ink: CanvasInk | null,
  hasDrawnBox: boolean,
): TitleLineExtra {
  const { borderStyle, outlineColour } = look.lines[line];
  const boxed = borderStyle === 3;
  // A word is read against its box or outline.
  const ground = boxed || look.decor.outlineColor ? outlineColour : look.barColor;
  const light = ground && lightBox(ground);
  const onCanvas = isBareTitleLine(look, line) ? ink : null;
  const { spacing } = look.decor;
  // libass accepts negative letter spacing only in a tag, not in a style.
  const tight = spacing < 0 ? `\\fsp${spacing}` : '';
  return {
    tags: (hasDrawnBox ? WITHOUT_BOX : '') + tight,
    under: titleUnderLayers(TITLE_STYLE_NAMES[line], look.lines[line]).map(({ style, tags }) => ({
      style,
      tags: tags + tight,
    })),
    clash: boxed ? (look.plan || look.boxFill ? outlineColour : null) : look.barColor,
    ink: (light ? canvasInk(light) : onCanvas)?.keywords,
    edge: look.edges[line],
    emphasisTags: emphasisTags[line],
  };
}

function tagLines(settled: SettledTitle, document: DocumentContext, ink: CanvasInk | null) {
  const { style, look, on, drawn, fonts, colours, margin, tagWords } = settled;
  const { playRes, scale, duration, column, services } = document;
  const { titleFamily, titleBold } = fonts[drawn.at(-1) ?? 'line1'];
  const metrics = services.fonts.metricsOf(titleFamily);
  const advance = metrics && services.fonts.advancesOf(titleFamily);
  // When the title has no outline, its hashtags have none either.
  const bare = look.onCanvas && look.base.plainOutline === 0;
  return titleTagsAss({
    color: colours.tag && bare && ink ? ink.color(colours.tag) : colours.tag,
    words: tagWords,
    style,
    lines: on,
    scale,
    extra: titleTagExtra(look, drawn),
    font: titleFamily,
    bold: titleBold,
    outlineColour: look.tagOutlineColour,
    backColour: look.base.backColour,
    outline: look.base.plainOutline,
    shadow: look.base.shadow,
    margin,
    maxWidth: titleTagsMaxWidth({
      alignment: style.alignment,
      x: getTitleAnchorX(style, playRes) - (column?.x ?? 0),
      playResX: column?.width ?? playRes.x,
      margin,
    }),
    measure: advance && ((text, size) => lineWidth({ ...metrics, text, measure: advance }, size, 0)),
    ...wholeClip(duration),
    position: (top) => getTitlePositionOverride(style, top, playRes),
    escape: escapeAssText,
  });
}

export function buildTitleLines(
  settled: SettledTitle,
  document: DocumentContext,
  ink: CanvasInk | null,
): TitleLines {
  const { title, style, look } = settled;
  const { layout, options, playRes, duration } = document;
  const styles = (line: TitleLine) => {
    const own = lineStyle(line, settled);
    return { main: styleLine(own), under: titleUnderStyleLines(own.name, look.lines[line], own) };
  };
  const [first, second, third] = TITLE_LINES.map(styles);
  const tags = tagLines(settled, document, ink);
  const boxed = drawnBoxLines(settled);
  const extras = Object.fromEntries(
    TITLE_LINES.map((line) => [line, extraOf(line, settled, ink, boxed.includes(line))]),
  );
  return {
    mainStyles: [first!.main, second!.main],
    tagStyle: tags?.style ?? null,
    underStyles: [...first!.under, ...second!.under],
    subStyles: settled.on.line3 ? [third!.main, ...third!.under] : [],
    barColor: look.barColor,
    events: [
      ...getTitleBackgroundEvents(
        title,
        duration,
        layout,
        style,
        options.titleBackground,
        playRes,
        options.squareRoom,
      ),
      ...titleBoxEvents(boxed, settled, document),
      ...getTitleEvents(title, duration, style, playRes, extras),
      ...(tags ? [tags.event] : []),
    ],
  };
}
