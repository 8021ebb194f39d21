/**
 * Finds out whether a command still fits. Whatever takes time builds its commands on the project as it was at its start.
 * When it ends, the user may have gone on editing, and only what he hasn't touched since may be changed.
 */
import { same } from '#shared/project/checks/fields.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';

/** The parts of a project that are edited independently, by their names. */
type Parts = Map<string, unknown>;

function addFields(parts: Parts, name: string, record: object, without: readonly string[]): void {
  for (const [key, value] of Object.entries(record))
    if (value !== undefined && !without.includes(key)) parts.set(`${name}/${key}`, value);
}

function partsOfClip(clip: Clip): Parts {
  const parts: Parts = new Map();
  addFields(parts, 'clip', clip, ['segments', 'design']);
  addFields(parts, 'design', clip.design, ['layers']);
  for (const layer of clip.design.layers ?? []) parts.set(`layer ${layer.id}`, layer);
  parts.set(
    'cuts',
    clip.segments.map(({ id }) => id),
  );
  for (const cut of clip.segments) {
    addFields(parts, `cut ${cut.id}`, cut, ['captions']);
    for (const caption of cut.captions) parts.set(`caption ${caption.captionId}`, caption);
  }
  return parts;
}

function changedParts(before: Clip, after: Clip): string[] {
  const [old, next] = [partsOfClip(before), partsOfClip(after)];
  return [...new Set([...old.keys(), ...next.keys()])].filter((name) => !same(old.get(name), next.get(name)));
}

/**
 * Returns the commands that change only what is still as it was in `base`. They must be given in the order in which they
 * were built, since each may rely on the ones before it.
 */
export function commandsThatFit(
  commands: readonly EditCommand[],
  base: Project,
  now: Project,
): EditCommand[] {
  if (base === now) return [...commands];
  /** Parts that the user has changed since, and those that a refused command would have changed. */
  const taken = new Map<string, Set<string>>();
  const takenIn = (id: string) => {
    const clip = base.clips.find((each) => each.id === id);
    const latest = now.clips.find((each) => each.id === id);
    const known = taken.get(id) ?? new Set(clip && latest ? changedParts(clip, latest) : []);
    taken.set(id, known);
    return known;
  };
  const fitting: EditCommand[] = [];
  /** Cuts, captions and elements that don't exist without a refused command. */
  const missing = new Set<string>();
  const ownerOf = (part: string) => part.replace(/\/.*/, '');
  let built = base;
  for (const command of commands) {
    const next = applyCommand(built, command);
    const changed = next.clips.flatMap((clip) => {
      const before = built.clips.find(({ id }) => id === clip.id);
      return before && before !== clip
        ? changedParts(before, clip).map((part) => ({ id: clip.id, part }))
        : [];
    });
    const isTaken = changed.some(
      ({ id, part }) =>
        !now.clips.some((clip) => clip.id === id) || takenIn(id).has(part) || missing.has(ownerOf(part)),
    );
    if (isTaken) {
      for (const { id, part } of changed) {
        takenIn(id).add(part);
        const clip = built.clips.find((each) => each.id === id)!;
        if (![...partsOfClip(clip).keys()].some((name) => ownerOf(name) === ownerOf(part)))
          missing.add(ownerOf(part));
      }
    } else fitting.push(command);
    built = next;
  }
  return fitting;
}
