// Applies an edit to one record inside the project. All other records stay the same objects, and an edit without effect
// returns the same project. Undo, notices and the page rely on that.

import { clamp } from '../numbers.ts';
import { same } from '../project/checks/fields.ts';
import type { CommandOf, CommandType } from '../project/edit-commands.ts';
import {
  type Caption,
  type Clip,
  cutKept,
  type Design,
  type Project,
  roundSeconds,
  type Segment,
} from '../project/project-types.ts';

export type Reducer<Type extends CommandType> = (project: Project, command: CommandOf<Type>) => Project;
export type Reducers<Type extends CommandType> = { [Key in Type]: Reducer<Key> };

/** Returns the changed record, or null when the edit can't be made. */
type Step<Record_, Context extends unknown[] = []> = (record: Record_, ...context: Context) => Record_ | null;

/** The list with one item replaced. Returns the same list when the item doesn't change. */
function replaced<Item>(list: Item[], place: number, next: Item | null): Item[] {
  const item = list[place];
  return item === undefined || next === null || same(next, item) ? list : list.with(place, next);
}

export function changeClip(project: Project, clipId: string, step: Step<Clip>): Project {
  const place = project.clips.findIndex((clip) => clip.id === clipId);
  const clip = project.clips[place];
  const clips = clip ? replaced(project.clips, place, step(clip)) : project.clips;
  if (clips === project.clips) return project;
  const [was, title] = [clip!.title, clips[place]!.title];
  // The project of a film that was made of a script has its name, behind the opening line of another version.
  const isNamed = project.source?.scratch && was && title && ` · ${project.name}`.endsWith(` · ${was}`);
  return { ...project, clips, name: isNamed ? project.name.slice(0, -was.length) + title : project.name };
}

export function changeDesign(project: Project, clipId: string, step: Step<Design, [Clip]>): Project {
  return changeClip(project, clipId, (clip) => {
    const design = step(clip.design, clip);
    return design && { ...clip, design };
  });
}

export function changeSegment(
  project: Project,
  { clipId, segmentId }: { clipId: string; segmentId: string },
  step: Step<Segment, [Clip]>,
): Project {
  return changeClip(project, clipId, (clip) => {
    const place = clip.segments.findIndex((segment) => segment.id === segmentId);
    const segment = clip.segments[place];
    const segments = segment ? replaced(clip.segments, place, step(segment, clip)) : clip.segments;
    return segments === clip.segments ? clip : { ...clip, segments };
  });
}

export function changeCaption(
  project: Project,
  { clipId, captionId }: { clipId: string; captionId: string },
  step: Step<Caption, [Segment, Clip]>,
): Project {
  return changeClip(project, clipId, (clip) => {
    const holds = (caption: Caption) => caption.captionId === captionId;
    const place = clip.segments.findIndex((segment) => segment.captions.some(holds));
    const segment = clip.segments[place];
    if (!segment) return null;
    const line = segment.captions.findIndex(holds);
    const captions = replaced(segment.captions, line, step(segment.captions[line]!, segment, clip));
    return captions === segment.captions
      ? clip
      : { ...clip, segments: clip.segments.with(place, { ...segment, captions }) };
  });
}

export function inOrder(captions: Caption[]): Caption[] {
  return captions.toSorted((one, other) => one.fromSeconds - other.fromSeconds);
}

/** The list with one item moved to another position. */
export function moved<Item>(list: Item[], from: number, to: number): Item[] {
  const item = list[from];
  if (item === undefined || !Number.isInteger(to)) return list;
  const rest = list.toSpliced(from, 1);
  return rest.toSpliced(clamp(to, 0, rest.length), 0, item);
}

/** A valid range for a cut: inside the source, in whole milliseconds and long enough. Null when there is none. */
export function cutRange(project: Project, start: unknown, end: unknown): [number, number] | null {
  if (!Number.isFinite(start) || !Number.isFinite(end)) return null;
  const length = project.source?.durationSeconds || Number.POSITIVE_INFINITY;
  const from = roundSeconds(Math.max(0, start as number));
  const to = roundSeconds(Math.min(end as number, length));
  return cutKept(from, to) ? [from, to] : null;
}
