// The values that a motion layer may have. The motion catalogue offers them, too.

export const MAX_MOTION_LINES = 6;
/** The longest line of text in a motion graphic, in code points like the two limits below. */
export const MAX_MOTION_LINE = 40;
export const MAX_MOTION_LONG_LINE = 120;
export const MAX_SET_KICKER = 24;

/** Templates that wrap long lines inside a card or a speech bubble. */
const LONG_TEXT_TEMPLATES: readonly string[] = ['comment', 'chat'];

export function motionLineLimit(template: unknown): number {
  return LONG_TEXT_TEMPLATES.includes(template as string) ? MAX_MOTION_LONG_LINE : MAX_MOTION_LINE;
}

function oneLine(value: unknown, limit: number): string {
  if (typeof value !== 'string') return '';
  return [...value.replace(/\s+/g, ' ').trim()].slice(0, limit).join('');
}

/** Cleans the lines of a motion layer. An empty line before others is a field that the user left empty. */
export function normalizeMotionLines(value: unknown, template: unknown): string[] {
  if (!Array.isArray(value)) return [];
  const limit = motionLineLimit(template);
  const texts = value.filter((line) => typeof line === 'string').slice(0, MAX_MOTION_LINES);
  const lines = texts.map((line) => oneLine(line, limit));
  return lines.slice(0, lines.findLastIndex(Boolean) + 1);
}

/** The small line that the user wrote above a set's title; empty when there is none. */
export function normalizeSetKicker(value: unknown): string {
  return oneLine(value, MAX_SET_KICKER);
}

/** Splits a text of ids at white space. */
export const idList = (ids: string): readonly string[] => Object.freeze(ids.trim().split(/\s+/));

export const SET_THEMES = [
  'clean',
  'noir',
  'neon',
  'film',
  'notebook',
  'chalk',
  'magazine',
  'news',
  'pixel',
  'pastel',
  'nature',
  'travel',
  'recipe',
  'planner',
  'credits',
] as const;
export const SET_KINDS = ['intro', 'outro', 'chapter', 'board'] as const;
export type SetTheme = (typeof SET_THEMES)[number];
export type SetKind = (typeof SET_KINDS)[number];

const SETS = new Map<unknown, { kind: SetKind; themeId: SetTheme }>(
  SET_THEMES.flatMap((themeId) =>
    SET_KINDS.map((kind) => [`${kind}-${themeId}`, { kind, themeId }] as const),
  ),
);
export const SET_TEMPLATES = Object.freeze([...SETS.keys()] as string[]);

export function parseSetTemplate(template: unknown): { kind: SetKind; themeId: SetTheme } | null {
  return SETS.get(template) ?? null;
}

/** Templates that fill the whole frame and ignore the layer's position, except that `place-band` uses its y. */
export const WHOLE = idList(
  'blackout scene-card wipe-card count-card iris-card push-card rec-frame place-band',
);

export const MOTION_THEME_IDS = ['white', 'ink', 'yellow', 'red', 'blue'] as const;
export type MotionThemeId = (typeof MOTION_THEME_IDS)[number];

export function normalizeMotionTheme(value: unknown): MotionThemeId {
  return MOTION_THEME_IDS.find((id) => id === value) ?? 'ink';
}
