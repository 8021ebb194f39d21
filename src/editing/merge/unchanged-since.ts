/**
 * Finds out whether a command still fits. Whatever takes time builds its commands on the project as it was at its start.
 * When it ends, the user may have gone on editing, and only what he hasn't touched since may be changed.
 */
import type { JoinedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { same } from '#shared/project/checks/fields.ts';
import { cutSpans, spanLength } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Clip, emptyProject, type Layer, type Project } from '#shared/project/project-types.ts';
import { followCuts } from '../layers/follow-cuts.ts';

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
    for (const { translation, ...caption } of cut.captions) {
      parts.set(`caption ${caption.captionId}`, caption);
      parts.set(`translation ${caption.captionId}`, [caption.text, translation]);
    }
  }
  return parts;
}

function changedParts(before: Clip, after: Clip): string[] {
  const [old, next] = [partsOfClip(before), partsOfClip(after)];
  return [...new Set([...old.keys(), ...next.keys()])].filter((name) => !same(old.get(name), next.get(name)));
}

/** A caption that was changed meanwhile mustn't cost the others their translations. */
const oneByOne = <Command extends EditCommand>(command: Command): Command[] =>
  command.type === 'set-caption-translations'
    ? command.entries.map((entry) => ({ ...command, entries: [entry] }))
    : [command];

/** The moment of the source that a clip shows at a time of its joined cuts. */
function sourceMoment(clip: Clip, at: JoinedSeconds): SourceSeconds | undefined {
  let start = 0;
  for (const span of cutSpans(clip)) {
    const length = spanLength(span);
    if (at < start + length) return span.sourceStart + (at - start) * (span.rate ?? 1);
    start += length;
  }
  return undefined;
}

/**
 * Returns elements that were chosen for scenes of an earlier state of a clip, at the times at which the clip shows these
 * scenes now. Those whose scene was cut out are missing.
 */
export function elementsNow(chosen: readonly Layer[], before: Clip, now: Clip): Layer[] {
  const elements = chosen.filter(({ from, to }) => {
    const moment = sourceMoment(before, (from + to) / 2);
    return now.segments.some(
      ({ sourceStart, sourceEnd }) => moment !== undefined && sourceStart <= moment && moment < sourceEnd,
    );
  });
  const placed = { ...before, design: { ...before.design, layers: elements } };
  const recut = { ...now, design: { ...now.design, layers: elements, narration: undefined } };
  const [was, is] = [placed, recut].map((clip) => ({ ...emptyProject('', '', ''), clips: [clip] }));
  const moved = followCuts(was!, is!).reduce(applyCommand, is!);
  return moved.clips[0]!.design.layers ?? [];
}

/**
 * Returns the commands that change only what is still as it was in `base`. They must be given in the order in which they
 * were built. A command that relies on a refused one is refused, too.
 */
export function commandsThatFit<Command extends EditCommand>(
  commands: readonly Command[],
  base: Project,
  now: Project,
): Command[] {
  if (base === now) return [...commands];
  /** What the user has changed since, by clip. Undefined for a clip that he has removed. */
  const byUser = new Map(
    base.clips.map((clip) => {
      const latest = now.clips.find(({ id }) => id === clip.id);
      return [clip.id, latest && new Set(changedParts(clip, latest))];
    }),
  );
  let built = base;
  return commands.flatMap(oneByOne).filter((command) => {
    const next = applyCommand(built, command);
    const fits = next.clips.every((clip) => {
      const before = built.clips.find(({ id }) => id === clip.id);
      if (!before || before === clip || !byUser.has(clip.id)) return true;
      const taken = byUser.get(clip.id);
      return taken !== undefined && !changedParts(before, clip).some((part) => taken.has(part));
    });
    if (!fits || next === built) return false;
    built = next;
    return true;
  });
}
