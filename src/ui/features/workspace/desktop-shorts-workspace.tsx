import { useCallback, useEffect, useState } from 'react';
import { BAR_TEXTS, OPEN_TEXTS, SAVE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { actions, pauses } from '#ui/editor/controls/workspace-actions.ts';
import { followFeatureRules } from '#ui/editor/project/edit-rules.ts';
import { rememberEditorContext } from '#ui/editor/project/editor-context.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import type { ProjectSaver } from '#ui/editor/project/project-saver.ts';
import { useLeaveGuard } from '#ui/editor/project/use-leave-guard.tsx';
import { useOpenProject } from '#ui/editor/project/use-open-project.ts';
import { Stage } from '#ui/features/stage/stage.tsx';
import { Timeline } from '#ui/features/timeline/timeline.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { FailureBoundary } from '#ui/places/failure-boundary.tsx';
import { goHome, type Place } from '#ui/places/place.ts';
import { Slot } from '#ui/places/placed.tsx';
import { CommandPalette } from './command-palette.tsx';
import styles from './desktop-shorts-workspace.module.css';
import { MissingSource } from './missing-source.tsx';
import { NoticeLine } from './notice-line.tsx';
import { SidePanel } from './side-panel.tsx';
import { TabRail } from './tab-rail.tsx';
import { TopBar } from './top-bar.tsx';
import { useEditorKeys } from './use-editor-keys.ts';

/**
 * The editor for one open project and one of its clips. Without a clip, it opens the last one. The place's `id` selects
 * a tab.
 */
export function DesktopShortsWorkspace({ place }: { place: Place }) {
  const opening = useOpenProject(place.projectId!, place.clipId, { keepsHistory: true });
  const hasClip = useEditor((state) => state.clip !== null);
  useEffect(() => {
    if (opening && place.id) editor.openTab(place.id);
  }, [opening, place]);
  const home = { label: BAR_TEXTS.home, onClick: goHome };
  if (opening && 'saver' in opening && hasClip) return <Workspace {...opening} />;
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
}

function Workspace({ saver, missingPath }: WorkspaceProps) {
  const isMissing = useEditor(({ project }) => missingPath !== null && project.source?.path === missingPath);
  const [palette, setPalette] = useState(false);
  const question = useLeaveGuard(saver);
  const closePalette = useCallback(() => setPalette(false), []);
  useEditorKeys();
  useEffect(() => pauses.follow(), []);
  useEffect(() => followFeatureRules(editor), []);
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
  useEffect(rememberEditorContext, []);

  return (
    <div className={styles.workspace}>
      <TopBar saver={saver} />
      <main className={styles.middle}>
        <div className={styles.stage}>
          <FailureBoundary name="stage" form="panel">
            {isMissing ? <MissingSource /> : <Stage />}
          </FailureBoundary>
          <NoticeLine saver={saver} />
        </div>
        <Slot name="under-stage" props={{}} />
      </main>
      <TabRail />
      <SidePanel />
      <section className={styles.timeline}>
        <FailureBoundary name="timeline" form="panel">
          <Timeline />
        </FailureBoundary>
      </section>
      <Slot name="editor" props={{}} failure="none" />
      {palette && <CommandPalette onClose={closePalette} />}
      {question}
    </div>
  );
}
