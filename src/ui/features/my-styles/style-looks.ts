import { type MyStyle, STYLE_KEYS, type StyleKind } from '#projects/keep-rules.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Design } from '#shared/project/project-types.ts';
import { MY_STYLE_TEXTS } from './ko-my-styles.ts';

type Look = MyStyle['look'];

/** The core doesn't store an empty look, so an unchanged one is saved with its default values. */
const UNTOUCHED: Record<StyleKind, Look> = {
  title: { line1Color: 'white' },
  caption: { captionStyle: 'outline' },
};

export function lookOf(kind: StyleKind, design: Design): Look {
  const fields: Look = { ...(kind === 'title' ? design.title : design) };
  const said = STYLE_KEYS[kind].filter((key) => fields[key] !== undefined);
  return { ...UNTOUCHED[kind], ...Object.fromEntries(said.map((key) => [key, fields[key]])) };
}

/** Fields that the style doesn't set are removed. */
export function stylePatch(kind: StyleKind, look: Look): Look {
  return Object.fromEntries(STYLE_KEYS[kind].map((key) => [key, look[key] ?? null]));
}

export function activeStyleId(styles: readonly MyStyle[], look: Look): string | null {
  return styles.find((style) => same(style.look, look))?.id ?? null;
}

export function nextStyleName(styles: readonly MyStyle[]): string {
  const numbers = styles.map(({ name }) => Number(/\d+$/.exec(name)?.[0] ?? 0));
  return MY_STYLE_TEXTS.name(Math.max(0, ...numbers) + 1);
}
