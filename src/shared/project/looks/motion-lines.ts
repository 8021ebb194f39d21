// Limits for the text of motion layers. They belong to the project record; the motion catalogue uses them too.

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

/** Cleans the lines of a motion layer. Empty lines are dropped, so later ones move up. */
export function normalizeMotionLines(value: unknown, template: unknown): string[] {
  if (!Array.isArray(value)) return [];
  const limit = motionLineLimit(template);
  return value
    .map((line) => oneLine(line, limit))
    .filter(Boolean)
    .slice(0, MAX_MOTION_LINES);
}

/** The small line that the user wrote above a set's title; empty when there is none. */
export function normalizeSetKicker(value: unknown): string {
  return oneLine(value, MAX_SET_KICKER);
}
