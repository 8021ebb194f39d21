import { familyOf } from './font-use.ts';
import { FONT_TEXTS } from './ko-fonts.ts';

/** The value when several clips or lines have different fonts. */
const MIXED_FONTS = 'mixed';

export interface FontOption {
  key: string;
  value: string;
  label: string;
}

interface FontPickOptions {
  /** The current font, if no group contains it. */
  extra: FontOption | null;
  recent: FontOption[];
  presets: FontOption[];
  mine: FontOption[];
}

export function fontPickOptions(
  current: string,
  builtIn: readonly { value: string; label: string }[],
  userFonts: readonly { file: string; family: string | null; label: string }[],
  recentValues: readonly string[],
): FontPickOptions {
  const presets = builtIn.map(({ value, label }) => ({ key: value, value: `preset:${value}`, label }));
  const mine = userFonts.flatMap(({ file, family, label }) =>
    family ? { key: file, value: `user:${family}`, label } : [],
  );
  const find = (value: string) => [...presets, ...mine].find((option) => option.value === value);
  const recent = [...new Set(recentValues)].flatMap((value) => find(value) ?? []);
  const label = current === MIXED_FONTS ? FONT_TEXTS.mixed : (familyOf(current) ?? presets[0]?.label ?? '');
  return { extra: find(current) ? null : { key: current, value: current, label }, recent, presets, mine };
}

/** Compares without spaces and letter case. */
export function isFontFound(typed: string, ...names: (string | null)[]): boolean {
  const plain = (text: string) => text.toLowerCase().replace(/\s/g, '');
  return names.some((name) => name !== null && plain(name).includes(plain(typed)));
}
