import { useEffect, useState } from 'react';
import { splitLongSentences } from '#editing/script/transcript-tools.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { pauses } from '#ui/editor/controls/workspace-actions.ts';
import { applyFlowCommands } from '#ui/editor/films/clip-steps.ts';
import { dropGraft, followGraft } from '#ui/editor/lines/dict-graft.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { notePress } from '#ui/editor/project/note-press.ts';
import type { ProjectSaver } from '#ui/editor/project/project-saver.ts';
import { useLeaveGuard } from '#ui/editor/project/use-leave-guard.tsx';
import { useOpenProject } from '#ui/editor/project/use-open-project.ts';
import { noteTaken } from '#ui/features/jobs/job-store.ts';
import { HELD_TEXTS } from '#ui/features/jobs/ko-jobs.ts';
import { longCutClips } from '#ui/features/longform/long-cut-run.ts';
import { RecommendFlow } from '#ui/features/pick/flow/recommend-flow.tsx';
import { PICK } from '#ui/features/pick/ko-pick.ts';
import { ownClipCommands, type PickedClips } from '#ui/features/pick/pick.ts';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { go, goHome, type Place } from '#ui/places/place.ts';
import { reportFailure } from '#ui/places/report-failure.ts';
import type { FlowApply } from '#ui/places/steps.ts';
import { useHeldAnswers } from './held-answers.ts';
import { PREPARE } from './ko-prepare.ts';
import { continueInEditor } from './on-editor.ts';
import { forgetPreparation } from './preparation.ts';
import { PrepareScreen } from './prepare-screen.tsx';

/** Guides a project to the editor: first it gets its transcript, then its clips. */
export function ProjectRoad({ place }: { place: Place }) {
  const opening = useOpenProject(place.projectId!);
  if (!opening) return <PanelState kind="loading" title={PREPARE.opening} />;
  if ('failure' in opening)
    return (
      <PanelState
        kind="failed"
        title={PREPARE.openFailed}
        text={reasonText(opening.failure)}
        action={{ label: PREPARE.home, onClick: goHome }}
      />
    );
  return <OpenRoad saver={opening.saver} />;
}

function OpenRoad({ saver }: { saver: ProjectSaver }) {
  const project = useEditor((state) => state.project);
  const [fault, setFault] = useState<string | null>(null);
  const [isAwaited] = useState(notePress);
  /** The clip of a long cut that has come while the user was busy here. */
  const [lateClip, setLateClip] = useState<string | null>(null);
  const question = useLeaveGuard(saver);

  /**
   * Opens the editor, which reads the project from the disk, so it must be saved first. Without `clipId`, the last open
   * clip is shown.
   */
  const openEditor = async (clipId?: string) => {
    const isSaved = await saver.flush();
    setFault(isSaved ? null : PICK.unsaved);
    if (isSaved) go({ screen: 'editor', projectId: project.id, clipId });
  };
  /** Returns whether the clips were made. */
  const edit = async (
    { commands, clipIds, note }: PickedClips,
    wishes?: FlowApply,
    opensEditor = true,
  ): Promise<boolean> => {
    const flow = { note, ...wishes };
    let isMade = false;
    try {
      editor.hush();
      isMade = await applyFlowCommands(editor, commands, flow);
      // When a step refuses, its message is in the editor's notice line, which isn't visible here.
      if (!isMade) setFault(editor.get().notice?.text ?? null);
      else if (clipIds[0]) {
        continueInEditor(clipIds, flow);
        if (opensEditor) await openEditor(clipIds[0]);
        else setLateClip(clipIds[0]);
      }
    } catch (error) {
      reportFailure('new clips', error);
      setFault(OFF_TEXTS.failed);
    }
    return isMade;
  };
  const resume = () => openEditor();
  const own = () => void edit(ownClipCommands(project));
  const isHeard = Boolean(project.transcript);
  useEffect(() => (isHeard ? pauses.follow() : undefined), [isHeard]);
  const hasHeld = useHeldAnswers((commands) => {
    const [clips, flow] = longCutClips(commands);
    return edit(clips, flow, isAwaited());
  });

  useEffect(() => (isHeard ? () => dropGraft(project.id) : undefined), [isHeard, project.id]);

  // A new video without sound has nothing to transcribe or to choose from.
  const [goesStraight] = useState(
    () => project.source?.silent && !project.transcript && project.clips.length === 0,
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: only on arrival
  useEffect(() => {
    if (goesStraight && editor.get().project.clips.length === 0) own();
  }, []);
  if ((goesStraight && !fault) || !hasHeld) return <PanelState kind="loading" title={PREPARE.opening} />;

  return (
    <>
      {project.transcript ? (
        <RecommendFlow
          project={project}
          onClips={edit}
          onHome={goHome}
          onResume={project.clips.length > 0 ? resume : undefined}
        />
      ) : (
        <PrepareScreen
          project={project}
          onTranscript={async (transcript, entries) => {
            editor.dispatch({
              type: 'set-transcript',
              transcript: splitLongSentences(transcript),
              entries: [...entries],
            });
            forgetPreparation(project.id);
            followGraft(entries);
            // The core keeps the result until the project is saved.
            if (!(await saver.flush())) return;
            await qxDesktop!.held.drop({ projectId: project.id, kind: 'transcript' });
            noteTaken(project.id);
          }}
          onSkip={project.clips.length > 0 ? resume : own}
          onHome={goHome}
        />
      )}
      {fault && <Toast text={fault} tone="fail" />}
      {lateClip && !fault && (
        <Toast
          text={HELD_TEXTS.longform}
          action={{ label: PREPARE.open, onClick: () => openEditor(lateClip) }}
          onClose={() => setLateClip(null)}
        />
      )}
      {question}
    </>
  );
}
