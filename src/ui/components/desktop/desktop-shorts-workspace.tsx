import { useCallback, useEffect, useState } from 'react';
import { normalizeProject } from '../../../shared/project-normalize.ts';
import type { Project } from '../../../shared/project-types.ts';
import { BAR_TEXTS, OPEN_TEXTS, SAVE_TEXTS, SOURCE_TEXTS } from '../../copy/ko-editor.ts';
import { reasonText } from '../../copy/ko-reasons.ts';
import { panelMemory, rememberPanel } from '../../state/editor-prefs.ts';
import { editor, useEditor } from '../../state/editor-store.ts';
import { followClip, playhead } from '../../state/playhead.ts';
import { createProjectSaver, type ProjectSaver } from '../../state/project-saver.ts';
import { Button } from '../kit/button.tsx';
import { PanelState } from '../kit/panel.tsx';
import { Dialog } from '../kit/popup.tsx';
import { CommandPalette } from './command-palette.tsx';
import styles from './desktop-shorts-workspace.module.css';
import { MissingSource } from './missing-source.tsx';
import { NoticeLine } from './notice-line.tsx';
import { SidePanel } from './side-panel.tsx';
import { Stage } from './stage/stage.tsx';
import { Timeline } from './timeline/timeline.tsx';
import { TopBar } from './top-bar.tsx';
import { useEditorKeys } from './use-editor-keys.ts';
import { actions, pauses } from './workspace-actions.ts';

export interface DesktopShortsWorkspaceProps {
  projectId: string;
  /** The clip to begin with; the first one without it. */
  clipId?: string;
  onHome: () => void;
}

/** `missingPath`: where the project's video should be and isn't. */
type Opening = { saver: ProjectSaver; missingPath: string | null } | { failure: string } | null;

const PRESSES = ['pointerdown', 'pointerup', 'pointercancel'];

async function writeProject(project: Project): Promise<string | null> {
  const answer = await qxDesktop!.project.save({ id: project.id, project });
  return answer.ok ? null : (answer.reason ?? 'failed');
}

/** The last write of the project that was left. It may be the very one that opens next. */
let lastWrite: Promise<unknown> = Promise.resolve();

/** Opens a project for as long as the editor is shown, and writes every change of it. */
export function useOpenProject(projectId: string, clipId: string | undefined): Opening {
  const [opening, setOpening] = useState<Opening>(null);
  useEffect(() => {
    let saver: ProjectSaver | null = null;
    let isShown = true;
    let isPressed = false;
    const notePress = ({ type }: Event) => {
      isPressed = type === 'pointerdown';
    };
    const open = async () => {
      await lastWrite;
      const answer = await qxDesktop!.project.load({ id: projectId });
      if (!isShown) return;
      if (!answer.ok) return setOpening({ failure: answer.reason ?? 'failed' });
      const project = normalizeProject(answer.project);
      if (!project) return setOpening({ failure: 'corrupt' });
      editor.open(project, clipId);
      editor.openTab(panelMemory(localStorage, projectId)?.tab ?? 'script');
      saver = createProjectSaver({ editor, write: writeProject, isDragging: () => isPressed });
      if (answer.sourceStatus === 'changed') editor.say(SOURCE_TEXTS.changed);
      const missingPath = answer.sourceStatus === 'missing' ? (project.source?.path ?? null) : null;
      setOpening({ saver, missingPath });
    };
    open().catch(() => isShown && setOpening({ failure: 'failed' }));
    const unfollow = followClip(editor, playhead);
    const flush = () => void saver?.flush();
    window.addEventListener('pagehide', flush);
    for (const name of PRESSES) window.addEventListener(name, notePress, true);
    return () => {
      isShown = false;
      window.removeEventListener('pagehide', flush);
      for (const name of PRESSES) window.removeEventListener(name, notePress, true);
      if (saver) lastWrite = saver.end();
      unfollow();
      playhead.pause();
      editor.close();
      setOpening(null);
    };
  }, [projectId, clipId]);
  return opening;
}

/** The editor: one open project and one open clip of it. */
export function DesktopShortsWorkspace({ projectId, clipId, onHome }: DesktopShortsWorkspaceProps) {
  const opening = useOpenProject(projectId, clipId);
  const hasClip = useEditor((state) => state.clip !== null);
  const home = { label: BAR_TEXTS.home, onClick: onHome };
  if (opening && 'saver' in opening && hasClip) return <Workspace {...opening} onHome={onHome} />;
  return (
    <div className={styles.alone}>
      {!opening && <PanelState kind="loading" title={OPEN_TEXTS.loading} />}
      {opening && 'failure' in opening && (
        <PanelState
          kind="failed"
          title={OPEN_TEXTS.failed}
          text={reasonText(opening.failure)}
          action={home}
        />
      )}
      {opening && 'saver' in opening && (
        <PanelState kind="empty" title={OPEN_TEXTS.noClip} text={OPEN_TEXTS.noClipNext} action={home} />
      )}
    </div>
  );
}

interface WorkspaceProps {
  saver: ProjectSaver;
  missingPath: string | null;
  onHome: () => void;
}

function Workspace({ saver, missingPath, onHome }: WorkspaceProps) {
  const isMissing = useEditor(({ project }) => missingPath !== null && project.source?.path === missingPath);
  const [palette, setPalette] = useState(false);
  const [isUnsaved, setUnsaved] = useState(false);
  const closePalette = useCallback(() => setPalette(false), []);
  useEditorKeys();
  useEffect(() => pauses.follow(), []);
  useEffect(
    () =>
      actions.provide({
        palette: () => setPalette(true),
        save: async () => {
          if (await saver.flush()) editor.say(SAVE_TEXTS.saved);
        },
      }),
    [saver],
  );
  useEffect(() => {
    let { tab } = editor.get();
    return editor.subscribe(() => {
      const { tab: next, project } = editor.get();
      if (next === tab || !project.id) return;
      tab = next;
      rememberPanel(localStorage, project.id, { tab }, Date.now());
    });
  }, []);
  const leave = useCallback(async () => {
    if (await saver.flush()) onHome();
    else setUnsaved(true);
  }, [saver, onHome]);

  return (
    <div className={styles.workspace}>
      <TopBar saver={saver} onHome={leave} />
      <main className={styles.stage}>
        {isMissing ? <MissingSource /> : <Stage />}
        <NoticeLine saver={saver} />
      </main>
      <SidePanel />
      <section className={styles.timeline}>
        <Timeline />
      </section>
      {palette && <CommandPalette onClose={closePalette} />}
      {isUnsaved && (
        <Dialog
          title={SAVE_TEXTS.leaveTitle}
          onClose={() => setUnsaved(false)}
          actions={
            <>
              <Button kind="danger" onClick={onHome}>
                {SAVE_TEXTS.leave}
              </Button>
              <Button onClick={() => setUnsaved(false)}>{SAVE_TEXTS.stay}</Button>
            </>
          }
        >
          <p>{SAVE_TEXTS.leaveText}</p>
        </Dialog>
      )}
    </div>
  );
}
