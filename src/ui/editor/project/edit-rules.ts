// Changes that must accompany every edit, in open and closed projects.
import { followCuts } from '#editing/layers/follow-cuts.ts';
import { followWords } from '#editing/script/follow-words.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project } from '#shared/project/project-types.ts';
import { registered } from '#ui/places/register.ts';
import type { Editor } from './editor-store.ts';

const featureRules = () => Promise.all(registered('editRules').map(({ load }) => load()));

/**
 * Applies edits and the changes that must follow them to a project that needn't be open. `dispatch` does the same for
 * the open one.
 */
export async function applyEdits(before: Project, commands: readonly EditCommand[]): Promise<Project> {
  let project = commands.reduce(applyCommand, before);
  if (project === before) return before;
  for (const rule of [followCuts, followWords, ...(await featureRules())]) {
    project = rule(before, project).reduce(applyCommand, project);
  }
  return project;
}

/** Applies the features' edit rules to the open project until the returned function is called. */
export function followFeatureRules(editor: Editor): () => void {
  let ends: (() => void)[] | null = [];
  void featureRules().then((rules) => {
    ends &&= rules.map(editor.follow);
  });
  return () => {
    for (const end of ends ?? []) end();
    ends = null;
  };
}
