/** The font of each title line. Cards with a title of their own follow the same rules. */
import { type AssBold, getShortsFontConfig, sanitizeFontFamily } from '#media/shorts-font-presets.ts';
import type { TitleLine } from '#shared/project/project-types.ts';

/** What "bold" takes when a family is too light to be thickened. */
const TITLE_BOLDER_FAMILY: Readonly<Record<string, string>> = { 'Pretendard Light': 'Pretendard' };

export interface TitleFont {
  readonly titleFamily: string;
  readonly titleBold: AssBold;
}

interface TitleFontChoices {
  fontFamily?: unknown;
  bold?: unknown;
  line1FontPreset?: string;
  line2FontPreset?: string;
  line3FontPreset?: string;
}

/** Lays a title's own family and its bold switch over a preset. */
export function titleFontConfigFor<Font extends TitleFont>(
  base: Font,
  { fontFamily, bold }: Pick<TitleFontChoices, 'fontFamily' | 'bold'>,
): Font {
  const chosen = sanitizeFontFamily(fontFamily);
  const font = chosen ? { ...base, titleFamily: chosen, titleBold: 0 as const } : base;
  if (bold !== true) return font;
  return { ...font, titleFamily: TITLE_BOLDER_FAMILY[font.titleFamily] ?? font.titleFamily, titleBold: -1 };
}

/** A line with a preset of its own keeps to it, whatever family the title has. */
export function titleFonts(title: TitleFontChoices, preset: unknown): Record<TitleLine, TitleFont> {
  const common = titleFontConfigFor(getShortsFontConfig(preset), title);
  const own = (linePreset: string | undefined, otherwise: TitleFont) =>
    linePreset ? titleFontConfigFor(getShortsFontConfig(linePreset), { bold: title.bold }) : otherwise;
  const line2 = own(title.line2FontPreset, common);
  return {
    line1: own(title.line1FontPreset, common),
    line2,
    line3: own(title.line3FontPreset, line2),
  };
}
