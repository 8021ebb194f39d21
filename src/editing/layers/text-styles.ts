// Manages the looks of text layers: the shipped looks, the user's own, and one font for all of them.
import { searchKey } from '#shared/letters.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Design, TextLayer } from '#shared/project/project-types.ts';
import { initialsOf, isInitials } from '../script/hangul.ts';

const STYLE_FIELDS = [
  'color',
  'box',
  'outline',
  'shadow',
  'bold',
  'italic',
  'fontPreset',
  'fontFamily',
  'size',
] as const;

export type TextLook = Pick<TextLayer, (typeof STYLE_FIELDS)[number]>;
export type TextPreset = TextLook & Pick<TextLayer, 'x' | 'y' | 'anim'>;

const PRESETS = {
  variety: { size: 68, color: 'yellow', outline: { color: 'ink', width: 10 }, bold: true, anim: 'slide-up' },
  hook: { size: 60, color: 'white', box: '#e53935', bold: true, anim: 'slide-up' },
  friendly: { size: 56, color: 'white', shadow: { color: 'ink', depth: 6 }, bold: true, anim: 'fade' },
  info: { size: 50, color: 'ink', box: 'white', anim: 'slide-left' },
  cinematic: {
    size: 54,
    color: 'white',
    shadow: { color: 'ink', depth: 4 },
    italic: true,
    fontPreset: 'pretendard-light',
    anim: 'fade',
  },
} as const satisfies Record<string, Partial<TextPreset>>;

export type TextPresetLook = keyof typeof PRESETS;
export const TEXT_PRESET_LOOKS = Object.keys(PRESETS) as TextPresetLook[];

export function textLookPreset(look: string): TextPreset {
  return { x: 0.5, y: 0.26, ...PRESETS[TEXT_PRESET_LOOKS.find((known) => known === look) ?? 'variety'] };
}

/** A new text is centred and written in the font of the captions. */
export function newTextDefaults({ captionFontPreset, captionFontFamily }: Design): Partial<TextLayer> {
  return {
    align: 'center',
    ...(captionFontPreset && { fontPreset: captionFontPreset }),
    ...(captionFontFamily && { fontFamily: captionFontFamily }),
  };
}

/** A font family wins over a font preset, so a look that names only a preset removes the layer's family. */
export function withTextLook(layer: TextLayer, look: Partial<TextLayer> = {}): TextLayer {
  const dressed = { ...layer, ...look };
  if (look.fontPreset && !look.fontFamily) delete dressed.fontFamily;
  return dressed;
}

export function textStyleOf(layer: TextLayer): TextLook & { color: string } {
  const set = STYLE_FIELDS.flatMap((field) => (layer[field] ? [[field, structuredClone(layer[field])]] : []));
  return { color: 'white', ...Object.fromEntries(set) };
}

/** Gives a layer exactly this look. Properties that the look doesn't name are reset. */
export const textLookPatch = (look: TextLook) =>
  Object.fromEntries(STYLE_FIELDS.map((field) => [field, look[field] ?? null]));

export function unifyTextFonts(clip: Clip, layerId: string): EditCommand[] {
  const texts = (clip.design.layers ?? []).filter((layer) => layer.kind === 'text');
  const model = texts.find(({ id }) => id === layerId);
  if (!model) return [];
  const fontKey = ({ fontFamily, fontPreset = clip.design.captionFontPreset }: TextLayer) =>
    fontFamily ? `family:${fontFamily}` : fontPreset;
  return texts
    .filter((other) => fontKey(other) !== fontKey(model))
    .map((other) => ({
      type: 'update-layer',
      clipId: clip.id,
      layerId: other.id,
      patch: { fontFamily: model.fontFamily, fontPreset: (model.fontFamily ? other : model).fontPreset },
    }));
}

/** Returns the ids of the styles whose names match, the best match first. */
export function searchTextStyles(styles: readonly { id: string; name: string }[], query: string): string[] {
  const wanted = searchKey(query);
  const rankOf = (name: string) => {
    const initials = isInitials(wanted) ? initialsOf(name) : '';
    if (name.startsWith(wanted) || initials.startsWith(wanted)) return 0;
    if (name.includes(wanted)) return 1;
    return initials.includes(wanted) ? 2 : null;
  };
  const ranks = styles.map(({ name }) => rankOf(searchKey(name)));
  return [0, 1, 2].flatMap((rank) => styles.filter((_, at) => ranks[at] === rank).map(({ id }) => id));
}
