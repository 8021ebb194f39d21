// Applies edits to the open project; nothing else changes it. Records are never changed in place: those that an edit
// doesn't touch stay the same objects, and an edit without effect returns the project that it was given.

import { asRecord } from '../record.ts';
import { captionReducers } from '../reducer/captions.ts';
import { clipReducers } from '../reducer/clips.ts';
import { cutReducers } from '../reducer/cuts.ts';
import { designReducers } from '../reducer/designs.ts';
import { projectReducers } from '../reducer/project.ts';
import type { Reducer, Reducers } from '../reducer/steps.ts';
import { withUniqueIds } from './captions/caption-builder.ts';
import { same } from './checks/fields.ts';
import type { CommandType, EditCommand } from './edit-commands.ts';
import { layoutBrandRows } from './looks/brand-rows.ts';
import { stretchPinnedLayers } from './looks/templates.ts';
import { keepTextsHome } from './looks/text-home.ts';
import type { Clip, Project } from './project-types.ts';

const REDUCERS: Reducers<CommandType> = {
  ...projectReducers,
  ...clipReducers,
  ...designReducers,
  ...cutReducers,
  ...captionReducers,
};

function projectReducer(project: Project, command: EditCommand): Project {
  if (!asRecord(project) || !asRecord(command) || !Object.hasOwn(REDUCERS, command.type)) return project;
  const reduce = REDUCERS[command.type] as Reducer<CommandType>;
  const next = reduce(project, command as never);
  // Unchanged parts are the same objects, so this comparison is fast.
  return same(next, project) ? project : withClipsSettled(project, next, command.type);
}

/** Updates what depends on a clip as a whole, after every edit of the clip. */
function withClipsSettled(before: Project, after: Project, type: CommandType): Project {
  if (before.clips === after.clips) return after;
  const known = new Set(before.clips);
  const clips = after.clips.map((clip) => {
    if (known.has(clip)) return clip;
    // A template has placed its texts already.
    const earlier = type !== 'apply-template' && before.clips.find(({ id }) => id === clip.id);
    return settled(earlier ? keepTextsHome(earlier, clip) : clip);
  });
  return clips.every((clip, place) => clip === after.clips[place]) ? after : { ...after, clips };
}

function settled(clip: Clip): Clip {
  const segments = withUniqueIds(clip.segments);
  return layoutBrandRows(stretchPinnedLayers(segments === clip.segments ? clip : { ...clip, segments }));
}

export const applyCommand = projectReducer;
