import { useEffect } from 'react';
import { normalizeProject } from '../../../shared/project-normalize.ts';
import { PANEL_NAMES } from '../../copy/ko-editor.ts';
import { editor, PANEL_TABS, type PanelTab, useEditor } from '../../state/editor-store.ts';
import { Tabs } from '../kit/panel.tsx';
import styles from './desktop-shorts-workspace.module.css';
import { CaptionPanel } from './panels/caption-panel.tsx';
import { FramePanel } from './panels/frame-panel.tsx';
import { ScriptPanel } from './panels/script-panel.tsx';
import { SpeedPanel } from './panels/speed-panel.tsx';
import { TitlePanel } from './panels/title-panel.tsx';
import { Stage } from './stage/stage.tsx';
import { Timeline } from './timeline/timeline.tsx';

const PANELS: Record<PanelTab, () => React.ReactNode> = {
  script: ScriptPanel,
  title: TitlePanel,
  caption: CaptionPanel,
  layout: FramePanel,
  speed: SpeedPanel,
};

const TABS = PANEL_TABS.map((value) => ({ value, label: PANEL_NAMES[value] }));

export interface DesktopShortsWorkspaceProps {
  projectId: string;
  clipId?: string;
  onHome: () => void;
}

/** The editor: one open project and one open clip of it. */
export function DesktopShortsWorkspace({ projectId, clipId }: DesktopShortsWorkspaceProps) {
  useEffect(() => {
    void qxDesktop?.project.load({ id: projectId }).then((answer) => {
      const project = answer.ok && normalizeProject(answer.project);
      if (project) editor.open(project, clipId);
    });
  }, [projectId, clipId]);
  const tab = useEditor((state) => state.tab);
  const isOpen = useEditor((state) => state.clip !== null);
  const Panel = PANELS[tab];
  if (!isOpen) return null;
  return (
    <div className={styles.workspace}>
      <header className={styles.bar} />
      <main className={styles.stage}>
        <Stage />
      </main>
      <aside className={styles.panel}>
        <Tabs label="" value={tab} tabs={TABS} onChange={editor.openTab} />
        <div className={styles.panelContent}>
          <Panel />
        </div>
      </aside>
      <section className={styles.timeline}>
        <Timeline />
      </section>
    </div>
  );
}
