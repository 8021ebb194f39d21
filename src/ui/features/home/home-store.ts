import { numberedName } from '#shared/numbered-name.ts';
import type { Project } from '#shared/project/project-types.ts';
import { markLongProject } from '#ui/editor/controls/auto-recommend.ts';
import { takeChosenSermon } from '#ui/features/church-sermon/chosen-sermon.ts';
import { createIntake } from '#ui/features/intake/intake.ts';
import { handOver } from '#ui/features/intake/other-source.ts';
import { createSignInGate } from '#ui/features/intake/sign-in-gate.ts';
import { readSpeechLanguage } from '#ui/features/intake/speech-language.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { go, HOME_PLACE, placeNow } from '#ui/places/place.ts';
import { createProjectList } from './project-list.ts';

const bridge = () => qxDesktop!;

export const projectList = createProjectList(bridge);

export const signInGate = createSignInGate(() => bridge().shorts.auth.getState());

export const newProject = createStore({
  /** The project of the last imported video couldn't be saved. */
  isUnsaved: false,
  /** A project that was finished while the user was busy elsewhere. */
  arrived: null as Pick<Project, 'id' | 'name'> | null,
});

const LONG_SCREEN = 'longform';
const INTAKE_SCREENS = [HOME_PLACE.screen, LONG_SCREEN];
/** The screen on which the user imported the video, because the user may leave it during a long download. */
let givenOn = '';

async function openNew(project: Project): Promise<void> {
  const { id } = project;
  if (givenOn === LONG_SCREEN) markLongProject(id);
  // The user may import the same video again, to cut it differently.
  const others = await bridge()
    .project.list()
    .catch(() => []);
  const name = numberedName(project.name, others);
  const answer = await bridge()
    .project.create({ id, name, project })
    .catch(() => null);
  const isWaitedFor = INTAKE_SCREENS.includes(placeNow().screen);
  newProject.set({ isUnsaved: !answer?.ok, arrived: answer?.ok && !isWaitedFor ? { id, name } : null });
  if (answer?.ok && isWaitedFor) go({ screen: 'road', projectId: id });
}

export const intake = createIntake({
  bridge,
  gate: (action) => void signInGate.run(action),
  language: () => readSpeechLanguage(),
  takeSermon: takeChosenSermon,
  handOver,
  onProject: (project) => void openNew(project),
});

let knownStart: number | null = null;
intake.subscribe(() => {
  const { startedAt } = intake.get();
  if (startedAt !== null && startedAt !== knownStart) givenOn = placeNow().screen;
  knownStart = startedAt;
});
