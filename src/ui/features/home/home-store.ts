// What the home screen keeps while the user is elsewhere.
import type { Project } from '#shared/project/project-types.ts';
import { markLongProject } from '#ui/editor/auto-recommend.ts';
import { takeChosenSermon } from '#ui/features/church-sermon/chosen-sermon.ts';
import { createIntake } from '#ui/features/intake/intake.ts';
import { createSignInGate } from '#ui/features/intake/sign-in-gate.ts';
import { readSpeechLanguage } from '#ui/features/intake/speech-language.ts';
import { createStore } from '#ui/kit/store.ts';
import { go, placeNow } from '#ui/places/place.ts';
import { createProjectList } from './project-list.ts';

const bridge = () => qxDesktop!;

export const projectList = createProjectList(bridge);

export const signInGate = createSignInGate({
  getState: () => bridge().shorts.auth.getState(),
  storage: localStorage,
});

/** Whether the project of the last video couldn't be written. */
export const newProject = createStore({ isUnsaved: false });

async function openNew(project: Project): Promise<void> {
  const { id, name } = project;
  if (placeNow().screen === 'longform') markLongProject(id);
  const answer = await qxDesktop!.project.create({ id, name, project }).catch(() => null);
  newProject.set({ isUnsaved: !answer?.ok });
  if (answer?.ok) go({ screen: 'road', projectId: id });
}

export const intake = createIntake({
  bridge,
  gate: (action, kind) => void signInGate.run(action, kind),
  language: () => readSpeechLanguage(localStorage),
  takeSermon: takeChosenSermon,
  onProject: (project) => void openNew(project),
});
