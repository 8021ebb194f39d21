import { same } from '#shared/project/checks/fields.ts';

/**
 * What a press has replaced, such as a typed text by a written one. All of it stays within reach, since the user's own
 * version may lie behind several others. The latest comes last.
 */
export type Earlier<Value> = readonly Value[];

/** Adds what is being replaced. Null stands for something empty, which nobody wants back. */
export const withReplaced = <Value>(earlier: Earlier<Value>, replaced: Value | null): Earlier<Value> =>
  replaced === null ? earlier : [...earlier, replaced];

/** Takes back the latest. What it replaces comes round after all others. */
export function takeBack<Value>(
  earlier: Earlier<Value>,
  replaced: Value | null,
): { latest: Value | undefined; earlier: Earlier<Value> } {
  const others = earlier.slice(0, -1);
  return { latest: earlier.at(-1), earlier: replaced === null ? others : [replaced, ...others] };
}

/** Adds what another press has brought to a list of proposals. The latest comes first, and nothing comes twice. */
export const withLatest = <Value>(latest: readonly Value[], before: readonly Value[] = []): Value[] => [
  ...latest,
  ...before.filter((each) => !latest.some((other) => same(each, other))),
];
