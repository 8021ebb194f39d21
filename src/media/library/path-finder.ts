/**
 * Finds which library files are named in a project, a template or the look kept for new clips. The page uses it for the
 * open project.
 */
import type { AssetItem } from './types.ts';

/** Returns the id by which projects name a file of the user's own music. */
export const userTrackId = (file: string) => `user:${file}`;

/** Returns the texts by which a file may be named. */
export const needlesOf = ({ kind, file, path }: Pick<AssetItem, 'kind' | 'file' | 'path'>): string[] =>
  kind === 'music' ? [path, userTrackId(file)] : [path];

export const mayBeNeedle = (text: string) => /[/\\]|^user:/.test(text);

/**
 * Returns the last folder and the file name. They stay the same when the user-data folder moves, even to another
 * system.
 */
function tailOf(text: string): string | null {
  const last = (before: number) => Math.max(text.lastIndexOf('/', before), text.lastIndexOf('\\', before));
  const name = last(text.length);
  const folder = name > 0 ? last(name - 1) : -1;
  return folder < 0 ? null : `${text.slice(folder + 1, name)}/${text.slice(name + 1)}`;
}

/** Yields every text and key at any depth. Objects that occur several times are visited once. */
export function* textsIn(value: unknown): Generator<string> {
  const stack = [value];
  const seen = new Set<object>();
  while (stack.length > 0) {
    const item = stack.pop();
    if (typeof item === 'string') yield item;
    if (typeof item !== 'object' || item === null || seen.has(item)) continue;
    seen.add(item);
    if (!Array.isArray(item)) yield* Object.keys(item);
    for (const inner of Object.values(item)) if (typeof inner !== 'number') stack.push(inner);
  }
}

/** Returns a function that tells which of the targets a value names. A path inside a longer text doesn't count. */
export function pathFinder(targets: Iterable<string>): (value: unknown) => Set<string> {
  const exact = new Set(targets);
  const byTail = new Map([...exact].map((target) => [tailOf(target), target]));
  byTail.delete(null);
  return (value) => {
    const found = new Set<string>();
    if (exact.size === 0) return found;
    for (const text of textsIn(value)) {
      const target = exact.has(text) ? text : byTail.get(tailOf(text));
      if (target !== undefined && found.add(target).size === exact.size) break;
    }
    return found;
  };
}
