import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react';
import { BAR_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { heldWidth, PANEL_WIDTH, panelMemory, rememberPanel } from '#ui/editor/project/editor-prefs.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { LateSpinner } from '#ui/kit/controls/progress.tsx';
import type { Tab } from '#ui/places/feature.ts';
import { Parts, Placed, useLoaded } from '#ui/places/placed.tsx';
import { useRegistered } from '#ui/places/register.ts';
import styles from './side-panel.module.css';
import { useOpenTab } from './tab-rail.tsx';

const KEY_STEP_PX = 16;

export function SidePanel() {
  const projectId = useEditor((state) => state.project.id);
  const box = useRef<HTMLElement>(null);
  const [width, setWidth] = useState(() => panelMemory(projectId)?.ctxWidth ?? PANEL_WIDTH.usual);

  const keepWidth = (wanted: number) => {
    const next = heldWidth(wanted);
    setWidth(next);
    rememberPanel(projectId, { ctxWidth: next }, Date.now());
  };
  const widthAt = (event: PointerEvent) =>
    heldWidth(box.current!.getBoundingClientRect().right - event.clientX);
  // During a drag only the panel's style changes; its final width is stored in the state.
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
      <OpenPanel />
    </aside>
  );
}

function OpenPanel() {
  const tab = useOpenTab();
  return (
    <div key={tab.id} className={styles.content} role="tabpanel" aria-label={tab.name}>
      <TabContent {...tab} />
    </div>
  );
}

function TabContent({ id, view, alsoFor }: Tab) {
  const sections = useRegistered('sections').filter(({ tab }) => tab === id || alsoFor?.includes(tab));
  const isLoaded = useLoaded([...(view ? [view] : []), ...sections.map((section) => section.view)]);
  if (!isLoaded) return <LateSpinner />;
  return (
    <>
      <Parts parts={sections.filter(({ order }) => order < 0)} props={{}} failure="line" />
      {view && <Placed id={id} view={view} props={{}} failure="panel" />}
      <Parts parts={sections.filter(({ order }) => order >= 0)} props={{}} failure="line" />
    </>
  );
}
