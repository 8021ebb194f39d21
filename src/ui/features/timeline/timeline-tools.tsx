import { Film, Lock, LockOpen, Magnet, Minus, Plus, UnfoldHorizontal } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import type { TimelineView } from '#editing/cuts/trim-drag.ts';
import { clockText } from '#shared/project/chapters.ts';
import { MAX_ZOOM_PX_PER_SECOND, MIN_ZOOM_PX_PER_SECOND } from '#shared/project/editor-limits.ts';
import { editor, useEditor } from '#ui/editor/editor-store.ts';
import type { EditorAction } from '#ui/editor/keys.ts';
import { CONTROL_NAMES } from '#ui/editor/ko-editor.ts';
import { usePlayhead } from '#ui/editor/playhead.ts';
import { actions, keyOf, useControlWhy, usePauses, useWhy } from '#ui/editor/workspace-actions.ts';
import { Button, IconButton } from '#ui/kit/button.tsx';
import { Slider } from '#ui/kit/fields.tsx';
import { Key } from '#ui/kit/panel.tsx';
import { TIMELINE_TEXTS } from './ko-timeline.ts';
import styles from './timeline.module.css';
import { useReadyShares } from './timeline-store.ts';
import { ZOOM_STEPS, zoomOfStep, zoomStep } from './use-scale.ts';

const ZOOM_LIMITS = [MIN_ZOOM_PX_PER_SECOND, MAX_ZOOM_PX_PER_SECOND] as const;

function Tool({ action, children }: { action: EditorAction; children: ReactNode }) {
  const why = useWhy(action);
  return (
    <Button kind="quiet" className={styles.tool} off={why} onClick={() => actions.run(action)}>
      {children}
      <Key>{keyOf(action)}</Key>
    </Button>
  );
}

/** Cuts all pauses that are marked. */
function PauseTool() {
  const count = usePauses((state) => state.bands.length - state.off.size);
  const why = useControlWhy('pauseBatchRun');
  return (
    <Button
      kind="quiet"
      className={styles.pauseTool}
      off={why}
      onClick={() => actions.runControl('pauseBatchRun')}
    >
      {count > 0 ? TIMELINE_TEXTS.pauses(count) : CONTROL_NAMES.pauseBatchRun}
    </Button>
  );
}

/** Changes with every move of an edge. */
function Length({ cutCount }: { cutCount: number }) {
  const length = usePlayhead((state) => clockText(state.length));
  return <span className={styles.count}>{TIMELINE_TEXTS.cuts(cutCount, length)}</span>;
}

/** Of a long clip whose pictures take a while. */
function PreparationText() {
  const ready = useReadyShares();
  if (!ready) return null;
  const done = [...ready.video, ...ready.sound].reduce((sum, { from, to }) => sum + to - from, 0) / 2;
  return <span className={styles.preparing}>{TIMELINE_TEXTS.preparing(Math.round(100 * done))}</span>;
}

export interface TimelineToolsProps {
  cutCount: number;
  snap: boolean;
  onSnap: (snap: boolean) => void;
  view: TimelineView;
  onView: (view: TimelineView) => void;
  pxPerSecond: number;
  onZoom: (factor: number) => void;
}

export const TimelineTools = memo(function TimelineTools(props: TimelineToolsProps) {
  const { cutCount, snap, onSnap, view, onView, pxPerSecond, onZoom } = props;
  const cutsLocked = useEditor((state) => state.cutsLocked);
  return (
    <div className={styles.tools} role="toolbar" aria-label={TIMELINE_TEXTS.tools}>
      <Tool action="split">{CONTROL_NAMES.splitCut}</Tool>
      <Tool action="trim-before">{CONTROL_NAMES.trimBefore}</Tool>
      <Tool action="trim-after">{CONTROL_NAMES.trimAfter}</Tool>
      <Tool action="remove">{CONTROL_NAMES.removePick}</Tool>
      <span className={styles.divider} />
      <PauseTool />
      <span className={styles.room} />
      <PreparationText />
      <Length cutCount={cutCount} />
      <span className={styles.divider} />
      <IconButton
        icon={cutsLocked ? <Lock size={15} /> : <LockOpen size={15} />}
        label={TIMELINE_TEXTS[cutsLocked ? 'unlock' : 'lock']}
        pressed={cutsLocked}
        onClick={() => editor.lock({ cutsLocked: !cutsLocked })}
      />
      <IconButton
        icon={<Magnet size={15} />}
        label={TIMELINE_TEXTS.snap}
        pressed={snap}
        onClick={() => onSnap(!snap)}
      />
      <IconButton
        icon={<Film size={15} />}
        label={TIMELINE_TEXTS.sourceView}
        pressed={view === 'source'}
        onClick={() => onView(view === 'source' ? 'output' : 'source')}
      />
      <span className={styles.divider} />
      <IconButton
        icon={<Minus size={15} />}
        label={`${CONTROL_NAMES.zoomOut} (${keyOf('zoom-out')})`}
        onClick={() => actions.run('zoom-out')}
      />
      <div className={styles.zoom}>
        <Slider
          label={TIMELINE_TEXTS.zoom}
          min={0}
          max={ZOOM_STEPS}
          value={zoomStep(pxPerSecond, ...ZOOM_LIMITS)}
          onChange={(step) => onZoom(zoomOfStep(step, ...ZOOM_LIMITS) / pxPerSecond)}
        />
      </div>
      <IconButton
        icon={<Plus size={15} />}
        label={`${CONTROL_NAMES.zoomIn} (${keyOf('zoom-in')})`}
        onClick={() => actions.run('zoom-in')}
      />
      <IconButton
        icon={<UnfoldHorizontal size={15} />}
        label={`${CONTROL_NAMES.fitClip} (${keyOf('zoom-fit')})`}
        onClick={() => actions.run('zoom-fit')}
      />
    </div>
  );
});
