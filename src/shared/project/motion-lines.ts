// How much text a motion layer carries. The motion catalogue hands these on; they stand here for the project record.

export const MAX_MOTION_LINES = 6;
/** In code points, as the two below. */
export const MAX_MOTION_LINE = 40;
export const MAX_MOTION_LONG_LINE = 120;
export const MAX_SET_KICKER = 24;

/** These break their lines inside a card or bubble themselves. */
const LONG_TEXT_TEMPLATES: readonly string[] = ['comment', 'chat'];

export function motionLineLimit(template: unknown): number {
  return LONG_TEXT_TEMPLATES.includes(template as string) ? MAX_MOTION_LONG_LINE : MAX_MOTION_LINE;
}

function oneLine(value: unknown, limit: number): string {
  if (typeof value !== 'string') return '';
  return [...value.replace(/\s+/g, ' ').trim()].slice(0, limit).join('');
}

/** Empty lines are dropped, so the later ones move up. */
export function normalizeMotionLines(value: unknown, template: unknown): string[] {
  if (!Array.isArray(value)) return [];
  const limit = motionLineLimit(template);
  return value
    .map((line) => oneLine(line, limit))
    .filter(Boolean)
    .slice(0, MAX_MOTION_LINES);
}

/** The user's own small line above a set's title; empty when there is none. */
export function normalizeSetKicker(value: unknown): string {
  return oneLine(value, MAX_SET_KICKER);
}
