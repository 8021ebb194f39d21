import { useCallback, useEffect, useState } from 'react';
import type { Project } from '#shared/project/project-types.ts';
import { EndToast } from '#ui/features/home/end-toast.tsx';
import { pageClassOf } from '#ui/features/home/home-lines.ts';
import { HomeScreen } from '#ui/features/home/home-screen.tsx';
import { createProjectList } from '#ui/features/home/project-list.ts';
import { createIntake } from '#ui/features/intake/intake.ts';
import { INTAKE } from '#ui/features/intake/ko-intake.ts';
import { createSignInGate } from '#ui/features/intake/sign-in-gate.ts';
import { SignInPrompt } from '#ui/features/intake/sign-in-prompt.tsx';
import { readSpeechLanguage } from '#ui/features/intake/speech-language.ts';
import { followJobs } from '#ui/features/jobs/job-store.ts';
import { ProjectRoad } from '#ui/features/prepare/project-road.tsx';
import { stageTexts } from '#ui/features/stage/text-surface.ts';
import { DesktopShortsWorkspace } from '#ui/features/workspace/desktop-shorts-workspace.tsx';
import { Toast } from '#ui/kit/popup.tsx';

/** "road": from the video to the first clips; the project itself tells how far it has come. */
type Place =
  | { screen: 'home' }
  | { screen: 'road'; projectId: string }
  | { screen: 'editor'; projectId: string; clipId?: string };

const HOME: Place = { screen: 'home' };
const bridge = () => globalThis.qxDesktop;

const list = createProjectList(bridge);
const gate = createSignInGate({
  getState: async () => bridge()?.shorts.auth.getState(),
  storage: localStorage,
});

export function App() {
  const [place, setPlace] = useState<Place>(HOME);
  const [fault, setFault] = useState<string | null>(null);
  const goHome = useCallback(() => setPlace(HOME), []);

  const [intake] = useState(() =>
    createIntake({
      bridge,
      gate: (action, kind) => void gate.run(action, kind),
      language: () => readSpeechLanguage(localStorage),
      onProject: (project) => void open(project),
    }),
  );
  const open = async (project: Project) => {
    const { id, name } = project;
    const answer = await qxDesktop!.project.create({ id, name, project }).catch(() => null);
    if (answer?.ok) setPlace({ screen: 'road', projectId: id });
    else setFault(INTAKE.unsaved);
  };

  useEffect(() => {
    const own = bridge();
    return own && followJobs(own);
  }, []);
  useEffect(() => {
    // What draws the texts of the stage takes a second to start: it does so while the user still looks around.
    const idle = requestIdleCallback(() => void stageTexts(bridge()?.shorts.stage));
    return () => cancelIdleCallback(idle);
  }, []);
  useEffect(() => {
    // A file that is dropped beside its place must not take the page's.
    const keep = (event: DragEvent) => event.preventDefault();
    addEventListener('dragover', keep);
    addEventListener('drop', keep);
    return () => {
      removeEventListener('dragover', keep);
      removeEventListener('drop', keep);
    };
  }, []);
  useEffect(() => {
    const flags = { ready: true, creating: place.screen === 'road', project: place.screen === 'editor' };
    document.documentElement.className = pageClassOf(flags) ?? '';
  }, [place]);

  if (place.screen !== 'home') {
    const { projectId } = place;
    return (
      <>
        {place.screen === 'editor' ? (
          <DesktopShortsWorkspace
            projectId={projectId}
            clipId={place.clipId}
            onHome={goHome}
            onHear={() => setPlace({ screen: 'road', projectId })}
          />
        ) : (
          <ProjectRoad
            key={projectId}
            projectId={projectId}
            onHome={goHome}
            onEdit={(clipId) => setPlace({ screen: 'editor', projectId, clipId })}
          />
        )}
        <EndToast
          projectId={projectId}
          onOpen={(id, kind) =>
            setPlace({ screen: kind === 'transcribe' ? 'road' : 'editor', projectId: id })
          }
        />
      </>
    );
  }
  return (
    <>
      <HomeScreen
        intake={intake}
        list={list}
        onOpen={({ id, clipCount }) => setPlace({ screen: clipCount > 0 ? 'editor' : 'road', projectId: id })}
        onPick={({ id }) => setPlace({ screen: 'road', projectId: id })}
      />
      <SignInPrompt gate={gate} />
      {fault && (
        <Toast text={fault} tone="fail" action={{ label: INTAKE.ok, onClick: () => setFault(null) }} />
      )}
    </>
  );
}
