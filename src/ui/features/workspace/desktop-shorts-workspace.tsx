import { useCallback, useEffect, useState } from 'react';
import { rememberPanel } from '#ui/editor/editor-prefs.ts';
import { editor, useEditor } from '#ui/editor/editor-store.ts';
import { BAR_TEXTS, OPEN_TEXTS, SAVE_TEXTS } from '#ui/editor/ko-editor.ts';
import type { ProjectSaver } from '#ui/editor/project-saver.ts';
import { useOpenProject } from '#ui/editor/use-open-project.ts';
import { actions, pauses } from '#ui/editor/workspace-actions.ts';
import { Stage } from '#ui/features/stage/stage.tsx';
import { Timeline } from '#ui/features/timeline/timeline.tsx';
import { Button } from '#ui/kit/button.tsx';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import { PanelState } from '#ui/kit/panel.tsx';
import { Dialog } from '#ui/kit/popup.tsx';
import { CommandPalette } from './command-palette.tsx';
import styles from './desktop-shorts-workspace.module.css';
import { MissingSource } from './missing-source.tsx';
import { NoticeLine } from './notice-line.tsx';
import { SidePanel } from './side-panel.tsx';
import { TopBar } from './top-bar.tsx';
import { useEditorKeys } from './use-editor-keys.ts';

export interface DesktopShortsWorkspaceProps {
  projectId: string;
  /** The clip to begin with; without it the one that was open last. */
  clipId?: string;
  onHome: () => void;
  /** To where speech becomes text. */
  onHear: () => void;
}

/** The editor: one open project and one open clip of it. */
export function DesktopShortsWorkspace({ projectId, clipId, onHome, onHear }: DesktopShortsWorkspaceProps) {
  const opening = useOpenProject(projectId, clipId);
  const hasClip = useEditor((state) => state.clip !== null);
  const home = { label: BAR_TEXTS.home, onClick: onHome };
  if (opening && 'saver' in opening && hasClip)
    return <Workspace {...opening} onHome={onHome} onHear={onHear} />;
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

interface WorkspaceProps extends Pick<DesktopShortsWorkspaceProps, 'onHome' | 'onHear'> {
  saver: ProjectSaver;
  missingPath: string | null;
}

function Workspace({ saver, missingPath, onHome, onHear }: WorkspaceProps) {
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
    let shown = '';
    const remember = () => {
      const { tab, clip, project } = editor.get();
      const now = `${clip?.id} ${tab}`;
      if (now === shown || !clip) return;
      shown = now;
      rememberPanel(localStorage, project.id, { tab, clipId: clip.id }, Date.now());
    };
    remember();
    return editor.subscribe(remember);
  }, []);
  const leaveBy = (way: () => void) => async () => {
    if (await saver.flush()) way();
    else setUnsaved(true);
  };

  return (
    <div className={styles.workspace}>
      <TopBar saver={saver} onHome={leaveBy(onHome)} />
      <main className={styles.stage}>
        {isMissing ? <MissingSource /> : <Stage />}
        <NoticeLine saver={saver} />
      </main>
      <SidePanel onHear={leaveBy(onHear)} />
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
              <Button onClick={() => setUnsaved(false)}>{SAVE_TEXTS.stay}</Button>
              <Button kind="danger" onClick={onHome}>
                {SAVE_TEXTS.leave}
              </Button>
            </>
          }
        >
          <p>{SAVE_TEXTS.leaveText}</p>
        </Dialog>
      )}
    </div>
  );
}
