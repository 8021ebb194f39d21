import {
  FONT_PRESET_ORDER,
  getShortsFontConfig,
  getTranslationFontFamily,
  toDisplayFontPreset,
} from '#media/shorts-font-presets.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import type { Brand, Clip, Design, Project, TitleBlock } from '#shared/project/project-types.ts';

/** The value of a font picker: the preset of a built-in font, or the family of a user's font. */
export type FontValue = `preset:${string}` | `user:${string}`;

/** When both are set, the family is used. */
export function fontValueOf(preset: string | undefined, family?: string): FontValue {
  return family ? `user:${family}` : `preset:${toDisplayFontPreset(preset ?? 'pretendard-bold')}`;
}

export const familyOf = (value: string) => (value.startsWith('user:') ? value.slice('user:'.length) : null);
export const presetOf = (value: string) =>
  value.startsWith('preset:') ? value.slice('preset:'.length) : null;

/** The channel's name stores only a family. Without one, it uses the captions' font. */
export function nameFontValueOf({ brand, captionFontPreset, captionFontFamily }: Design): FontValue {
  const family = brand?.nameFont;
  if (!family) return fontValueOf(captionFontPreset, captionFontFamily);
  const preset = FONT_PRESET_ORDER.find((each) => getShortsFontConfig(each).family === family);
  return preset ? `preset:${preset}` : `user:${family}`;
}

export function nameFontPatch(value: FontValue, design: Design): Patch<Brand> {
  const isLikeCaptions = value === fontValueOf(design.captionFontPreset, design.captionFontFamily);
  return {
    nameFont: isLikeCaptions ? null : (familyOf(value) ?? getShortsFontConfig(presetOf(value)).family),
  };
}

/** The font fields of a text layer. The preset is kept as a fallback, in case the user's font is removed. */
export function textFontPatch(value: FontValue): { fontPreset?: string; fontFamily: string | null } {
  const fontPreset = presetOf(value);
  return fontPreset ? { fontPreset, fontFamily: null } : { fontFamily: familyOf(value) };
}

export function titleFontPatch(value: FontValue): Patch<TitleBlock> {
  return { ...textFontPatch(value), line1FontPreset: null, line2FontPreset: null, line3FontPreset: null };
}

export function captionFontPatch(value: FontValue): Patch<Design> {
  const { fontPreset, fontFamily } = textFontPatch(value);
  return { ...(fontPreset && { captionFontPreset: fontPreset }), captionFontFamily: fontFamily };
}

const textLayersOf = ({ layers = [] }: Design) =>
  layers as { id: string; fontFamily?: string; fontPreset?: string }[];
const captionsOf = ({ segments }: Clip) => segments.flatMap(({ captions }) => captions);

function fontsOfClip(clip: Clip): (string | undefined)[] {
  const { title, emphasis = [], brand, ...design } = clip.design;
  return [
    title?.fontFamily,
    title?.fontPreset,
    title?.line1FontPreset,
    title?.line2FontPreset,
    title?.line3FontPreset,
    design.captionFontFamily,
    design.captionFontPreset,
    design.translationFontFamily,
    brand?.nameFont,
    ...emphasis.map(({ fontPreset }) => fontPreset),
    ...textLayersOf(design).flatMap(({ fontFamily, fontPreset }) => [fontFamily, fontPreset]),
    ...captionsOf(clip).flatMap(({ translation }) =>
      translation ? `translation:${translation.language}` : [],
    ),
  ];
}

/** Changes when the project may need fonts that the stage hasn't loaded. */
export function fontsUsedKey({ clips }: Pick<Project, 'clips'>): string {
  return [...new Set(clips.flatMap(fontsOfClip))].filter(Boolean).sort().join('|');
}

export function fontResetCommands(clips: readonly Clip[], family: string | null | undefined): EditCommand[] {
  if (!family) return [];
  const commands: EditCommand[] = [];
  for (const { id: clipId, design } of clips) {
    const fields = (['captionFontFamily', 'translationFontFamily'] as const).filter(
      (field) => design[field] === family,
    );
    if (fields.length > 0) {
      commands.push({
        type: 'set-design',
        clipId,
        design: Object.fromEntries(fields.map((field) => [field, null])),
      });
    }
    if (design.title?.fontFamily === family)
      commands.push({ type: 'set-title', clipId, title: { fontFamily: null } });
    if (design.brand?.nameFont === family)
      commands.push({ type: 'set-brand', clipId, brand: { nameFont: null } });
    for (const { id: layerId } of textLayersOf(design).filter(({ fontFamily }) => fontFamily === family)) {
      commands.push({ type: 'update-layer', clipId, layerId, patch: { fontFamily: null } });
    }
  }
  return commands;
}

const hasTranslationFont = (language: string) =>
  getTranslationFontFamily(language) !== getTranslationFontFamily('ko');

/** All texts that the caption font has to draw. */
export function captionFontText(clip: Clip): string {
  const captions = captionsOf(clip);
  const isOnlyTranslated = clip.design.captionBilingual === 'only';
  const language = captions.find(({ translation }) => translation)?.translation?.language;
  if (isOnlyTranslated && (clip.design.translationFontFamily || (language && hasTranslationFont(language))))
    return '';
  return captions
    .filter(({ excluded, hidden }) => !excluded && !hidden)
    .map(({ text, translation }) => (isOnlyTranslated && text.trim() && translation?.text) || text)
    .join(' ');
}
