import { Film, Lock, LockOpen, Magnet, Minus, Plus, UnfoldHorizontal } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import type { TimelineView } from '#editing/cuts/trim-drag.ts';
import { clockText } from '#shared/project/chapters.ts';
import { MAX_ZOOM_PX_PER_SECOND, MIN_ZOOM_PX_PER_SECOND } from '#shared/project/editor-limits.ts';
import { editor, useEditor } from '#ui/editor/editor-store.ts';
import { usePlayhead } from '#ui/editor/playhead.ts';
import { useControl, usePauses } from '#ui/editor/workspace-actions.ts';
import { Button, IconButton } from '#ui/kit/button.tsx';
import { Slider } from '#ui/kit/fields.tsx';
import { Key } from '#ui/kit/panel.tsx';
import { Slot } from '#ui/places/placed.tsx';
import { TIMELINE_TEXTS } from './ko-timeline.ts';
import styles from './timeline.module.css';
import { useReadyShares } from './timeline-store.ts';
import { ZOOM_STEPS, zoomOfStep, zoomStep } from './use-scale.ts';

const ZOOM_LIMITS = [MIN_ZOOM_PX_PER_SECOND, MAX_ZOOM_PX_PER_SECOND] as const;

function Tool({ control }: { control: string }) {
  const { name, key, why, run } = useControl(control);
  return (
    <Button kind="quiet" className={styles.tool} off={why} onClick={run}>
      {name}
      <Key>{key}</Key>
    </Button>
  );
}

function IconTool({ control, icon }: { control: string; icon: ReactNode }) {
  const { title, why, run } = useControl(control);
  return <IconButton icon={icon} label={title} off={why} onClick={run} />;
}

/** Cuts all pauses that are marked. */
function PauseTool() {
  const count = usePauses((state) => state.bands.length - state.off.size);
  const { name, why, run } = useControl('pauseBatchRun');
  return (
    <Button kind="quiet" className={styles.pauseTool} off={why} onClick={run}>
      {count > 0 ? TIMELINE_TEXTS.pauses(count) : name}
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
  const done = ready.video.reduce((sum, { from, to }) => sum + to - from, 0);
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
      <Tool control="splitCut" />
      <Tool control="trimBefore" />
      <Tool control="trimAfter" />
      <Tool control="removePick" />
      <span className={styles.divider} />
      <PauseTool />
      <Slot name="timeline-tools" props={{}} />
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
      <IconTool control="zoomOut" icon={<Minus size={15} />} />
      <div className={styles.zoom}>
        <Slider
          label={TIMELINE_TEXTS.zoom}
          min={0}
          max={ZOOM_STEPS}
          value={zoomStep(pxPerSecond, ...ZOOM_LIMITS)}
          onChange={(step) => onZoom(zoomOfStep(step, ...ZOOM_LIMITS) / pxPerSecond)}
        />
      </div>
      <IconTool control="zoomIn" icon={<Plus size={15} />} />
      <IconTool control="fitClip" icon={<UnfoldHorizontal size={15} />} />
    </div>
  );
});
