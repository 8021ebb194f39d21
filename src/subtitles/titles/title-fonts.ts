/** The font of each title line. Cards with their own titles follow the same rules. */
import { presentFamily } from '#media/font-coverage.ts';
import { type AssBold, getShortsFontConfig } from '#media/shorts-font-presets.ts';
import type { TitleLine } from '#shared/project/project-types.ts';
import type { TitlePayload } from '#shared/render/caption-types.ts';

/** The families that are used for bold text when a light family can't be made bold. */
const TITLE_BOLDER_FAMILY: Readonly<Record<string, string>> = { 'Pretendard Light': 'Pretendard' };

export interface TitleFont {
  readonly titleFamily: string;
  readonly titleBold: AssBold;
}

type TitleFontChoices = Pick<
  TitlePayload,
  'fontFamily' | 'bold' | 'line1FontPreset' | 'line2FontPreset' | 'line3FontPreset'
>;

/** Applies the title's own font family and its bold setting to a preset's font. */
export function titleFontConfigFor<Font extends TitleFont>(
  base: Font,
  { fontFamily, bold }: Pick<TitleFontChoices, 'fontFamily' | 'bold'>,
): Font {
  const family = presentFamily(fontFamily);
  const font = family ? { ...base, titleFamily: family, titleBold: 0 as const } : base;
  if (!bold) return font;
  return { ...font, titleFamily: TITLE_BOLDER_FAMILY[font.titleFamily] ?? font.titleFamily, titleBold: -1 };
}

/** The fonts of all lines. A line with its own preset keeps that font, whatever family the title has. */
export function titleFonts(
  title: TitleFontChoices,
  preset: string | undefined,
): Record<TitleLine, TitleFont> {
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
