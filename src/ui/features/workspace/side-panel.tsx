import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react';
import { heldWidth, PANEL_WIDTH, panelMemory, rememberPanel } from '#ui/editor/editor-prefs.ts';
import { editor, PANEL_TABS, type PanelTab, useEditor } from '#ui/editor/editor-store.ts';
import { BAR_TEXTS, PANEL_NAMES } from '#ui/editor/ko-editor.ts';
import { CaptionPanel } from '#ui/features/caption/caption-panel.tsx';
import { FramePanel } from '#ui/features/frame/frame-panel.tsx';
import { ScriptPanel } from '#ui/features/script/script-panel.tsx';
import { SpeedPanel } from '#ui/features/speed/speed-panel.tsx';
import { TemplatePanel } from '#ui/features/template/template-panel.tsx';
import { TitlePanel } from '#ui/features/title/title-panel.tsx';
import { Tabs } from '#ui/kit/panel.tsx';
import styles from './side-panel.module.css';

export interface PanelProps {
  /** Leaves the editor to have the speech of the video heard. */
  onHear: () => void;
}

const PANELS: Record<PanelTab, (props: PanelProps) => ReactNode> = {
  script: ScriptPanel,
  looks: TemplatePanel,
  title: TitlePanel,
  caption: CaptionPanel,
  layout: FramePanel,
  speed: SpeedPanel,
};
const TABS = PANEL_TABS.map((value) => ({ value, label: PANEL_NAMES[value] }));
const KEY_STEP_PX = 16;

export function SidePanel(props: PanelProps) {
  const tab = useEditor((state) => state.tab);
  const projectId = useEditor((state) => state.project.id);
  const box = useRef<HTMLElement>(null);
  const [width, setWidth] = useState(
    () => panelMemory(localStorage, projectId)?.ctxWidth ?? PANEL_WIDTH.usual,
  );
  const Panel = PANELS[tab];

  const keepWidth = (wanted: number) => {
    const next = heldWidth(wanted);
    setWidth(next);
    rememberPanel(localStorage, projectId, { ctxWidth: next }, Date.now());
  };
  const widthAt = (event: PointerEvent) =>
    heldWidth(box.current!.getBoundingClientRect().right - event.clientX);
  // The panel follows the pointer by its style alone; only where it is let go becomes state.
  const drag = (event: PointerEvent<HTMLElement>) => {
    if (event.currentTarget.hasPointerCapture(event.pointerId))
      box.current!.style.width = `${widthAt(event)}px`;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const step = { ArrowLeft: KEY_STEP_PX, ArrowRight: -KEY_STEP_PX }[event.key];
    if (!step) return;
    event.preventDefault();
    event.stopPropagation();
    keepWidth(width + step);
  };
  return (
    <aside ref={box} className={styles.panel} style={{ width }}>
      {/* biome-ignore lint/a11y/useSemanticElements: a rule that is dragged is no hr */}
      <div
        className={styles.edge}
        role="separator"
        aria-orientation="vertical"
        aria-label={BAR_TEXTS.panelWidth}
        aria-valuenow={width}
        aria-valuemin={PANEL_WIDTH.min}
        aria-valuemax={PANEL_WIDTH.max}
        tabIndex={0}
        onPointerDown={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
        onPointerMove={drag}
        onLostPointerCapture={(event) => keepWidth(widthAt(event))}
        onDoubleClick={() => keepWidth(PANEL_WIDTH.usual)}
        onKeyDown={onKeyDown}
      />
      <Tabs label={BAR_TEXTS.panels} value={tab} tabs={TABS} onChange={editor.openTab} />
      <div className={styles.content} role="tabpanel" aria-label={PANEL_NAMES[tab]}>
        <Panel {...props} />
      </div>
    </aside>
  );
}
