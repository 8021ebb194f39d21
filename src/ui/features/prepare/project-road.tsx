import { useEffect, useMemo, useState } from 'react';
import { editor, useEditor } from '#ui/editor/editor-store.ts';
import type { ProjectSaver } from '#ui/editor/project-saver.ts';
import { useOpenProject } from '#ui/editor/use-open-project.ts';
import { noteTaken } from '#ui/features/jobs/job-store.ts';
import { PICK } from '#ui/features/pick/ko-pick.ts';
import { ownClipCommands, type PickedClips, proposalsOf } from '#ui/features/pick/pick.ts';
import { PickScreen } from '#ui/features/pick/pick-screen.tsx';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import { PanelState } from '#ui/kit/panel.tsx';
import { Toast } from '#ui/kit/popup.tsx';
import { PREPARE } from './ko-prepare.ts';
import { forgetPreparation } from './preparation.ts';
import { PrepareScreen } from './prepare-screen.tsx';

export interface ProjectRoadProps {
  projectId: string;
  onHome: () => void;
  /** Without a clip: the one that was open last. */
  onEdit: (clipId?: string) => void;
}

/** A project on its way into the editor: first it gets its transcript, then its clips. */
export function ProjectRoad({ projectId, onHome, onEdit }: ProjectRoadProps) {
  const opening = useOpenProject(projectId, undefined);
  if (!opening) return <PanelState kind="loading" title={PREPARE.opening} />;
  if ('failure' in opening)
    return (
      <PanelState
        kind="failed"
        title={PREPARE.openFailed}
        text={reasonText(opening.failure)}
        action={{ label: PREPARE.home, onClick: onHome }}
      />
    );
  return <OpenRoad saver={opening.saver} onHome={onHome} onEdit={onEdit} />;
}

interface OpenRoadProps extends Omit<ProjectRoadProps, 'projectId'> {
  saver: ProjectSaver;
}

function OpenRoad({ saver, onHome, onEdit }: OpenRoadProps) {
  const project = useEditor((state) => state.project);
  const [isUnsaved, setUnsaved] = useState(false);
  const session = useMemo(() => proposalsOf(project), [project]);

  /** The editor reads the project from the disk, so that it has to be there. */
  const edit = async ({ commands, clipIds }: PickedClips) => {
    editor.dispatchAll(commands);
    const [first] = clipIds;
    const isSaved = await saver.flush();
    setUnsaved(!isSaved);
    if (isSaved && first) onEdit(first);
  };
  const resume = async () => {
    const isSaved = await saver.flush();
    setUnsaved(!isSaved);
    if (isSaved) onEdit();
  };
  const own = () => void edit(ownClipCommands(project));
  /** The home screen reads its list from the disk, too. */
  const leave = async () => {
    await saver.flush();
    onHome();
  };

  // A new video without sound has nothing to hear and nothing to pick from.
  const [goesStraight] = useState(
    () => project.source?.silent && !project.transcript && project.clips.length === 0,
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: only on arrival
  useEffect(() => {
    if (goesStraight && editor.get().project.clips.length === 0) own();
  }, []);
  if (goesStraight && !isUnsaved) return <PanelState kind="loading" title={PREPARE.opening} />;

  return (
    <>
      {project.transcript ? (
        <PickScreen
          project={project}
          session={session}
          onClips={edit}
          onHome={leave}
          onResume={project.clips.length > 0 ? resume : undefined}
        />
      ) : (
        <PrepareScreen
          project={project}
          onTranscript={async (transcript, entries) => {
            editor.dispatch({ type: 'set-transcript', transcript, entries: [...entries] });
            forgetPreparation(project.id);
            // Until it is on the disk, the core keeps it, too.
            if (!(await saver.flush())) return;
            await qxDesktop!.held.drop({ projectId: project.id, kind: 'transcript' });
            noteTaken(project.id);
            // Nothing here takes what a second hearing finds yet, and it would keep the machine busy for long.
            void qxDesktop!.transcribe.cancel({ projectId: project.id, only: 'dict' });
          }}
          onSkip={project.clips.length > 0 ? resume : own}
          onHome={leave}
        />
      )}
      {isUnsaved && <Toast text={PICK.unsaved} tone="fail" />}
    </>
  );
}
