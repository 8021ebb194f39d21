// What a face, speaker or product that was found changes in a clip.
import { splitAtShots } from '#editing/place/place-layouts.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import {
  type Clip,
  type Design,
  newId,
  type PersonSeed,
  type Project,
  type Segment,
} from '#shared/project/project-types.ts';
import { FACE_TEXTS } from '../ko-frame.ts';
import { facesOfPieces } from './face-answers.ts';

export interface Edit {
  commands: readonly EditCommand[];
  note?: string;
}

export const seedOf = ({ cx, cy, h }: PersonSeed): PersonSeed => ({ cx, cy, h });
export const asked = (cuts: readonly Segment[], offset = 0) =>
  cuts.map(({ id, sourceStart, sourceEnd }) => ({
    id,
    start: sourceStart + offset,
    end: sourceEnd + offset,
  }));

/** Returns the range from the earliest start of the cuts to their latest end. */
export const spanOf = (cuts: readonly Segment[]) => ({
  from: Math.min(...cuts.map((cut) => cut.sourceStart)),
  to: Math.max(...cuts.map((cut) => cut.sourceEnd)),
});

export const setDesign = (clipId: string, design: Patch<Design>): EditCommand => ({
  type: 'set-design',
  clipId,
  design,
});

export const shapeOf = ({ design: { aspect, rotate, mirror } }: Clip) => ({
  size: geometryFor(aspect).renderSize,
  rotate,
  mirror,
});

/** What the user can frame by himself. */
const FRAMING = ['layout', 'dualFrame', 'videoZoom', 'videoAlignX', 'videoAlignY', 'faceFollow'] as const;
const CUT_FRAMING = ['layout', 'frame', 'dualTop', 'focus'] as const;

/** Whether the user has framed a clip by hand while it was searched. */
export const isFramedSince = (before: Clip, now: Clip) =>
  FRAMING.some((key) => !same(before.design[key], now.design[key])) ||
  now.segments.some((cut) => {
    const old = before.segments.find(({ id }) => id === cut.id);
    return old && CUT_FRAMING.some((key) => !same(old[key], cut[key]));
  });

/** The clip as it would be after these commands. */
export const clipAfter = (project: Project, clipId: string, commands: readonly EditCommand[]) =>
  commands.reduce(applyCommand, project).clips.find(({ id }) => id === clipId)!;

/** Divides the cuts where the camera changes, because a framing belongs to one shot. */
export function dividedAtShots(project: Project, clipId: string, before: readonly EditCommand[]) {
  const splits = splitAtShots(clipAfter(project, clipId, before), newId);
  const faces =
    splits.length > 0 ? [facesOfPieces(clipAfter(project, clipId, [...before, ...splits]), splits)] : [];
  return { commands: [...before, ...splits, ...faces], count: splits.length };
}

/** `warning` is shown in addition to any other message. */
export function followEdit(
  project: Project,
  clipId: string,
  before: readonly EditCommand[],
  design: Patch<Design>,
  note?: string,
  warning?: string,
): Edit {
  const { commands, count } =
    design.faceFollow === 'smooth' ? dividedAtShots(project, clipId, before) : { commands: before, count: 0 };
  return {
    commands: [...commands, setDesign(clipId, design)],
    note: warning ?? (count > 0 ? FACE_TEXTS.split(count) : note),
  };
}
