/*
 * Builds the toolbar over the lanes from two sorts of controls. Most buttons name a control by its
 * id and take label, off reason and action from useControl, whereas snapping, the view and the
 * zoom slider belong to the parent and come in as values with callbacks. The pause button and the
 * progress of the pictures read their own stores, so they can render without the rest.
 */
import { BookmarkPlus, Film, Magnet, Minus, Plus, UnfoldHorizontal } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import type { TimelineView } from '#editing/cuts/trim-drag.ts';
import { MAX_ZOOM_PX_PER_SECOND, MIN_ZOOM_PX_PER_SECOND } from '#shared/project/editor-limits.ts';
import { useControl, usePauses } from '#ui/editor/controls/workspace-actions.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Slider } from '#ui/kit/controls/fields.tsx';
import { Key } from '#ui/kit/controls/panel.tsx';
import { TIMELINE_TEXTS } from './ko-timeline.ts';
import { ClipLength } from './marks/clip-length.tsx';
import { ZOOM_STEPS, zoomOfStep, zoomStep } from './scale/use-scale.ts';
import styles from './timeline.module.css';
import { useReadyShares } from './timeline-store.ts';

/**
 * Both slider conversions get these same bounds; with different ones the thumb would jump after a
 * drag.
 */
const ZOOM_LIMITS = [MIN_ZOOM_PX_PER_SECOND, MAX_ZOOM_PX_PER_SECOND] as const;

function Tool({ control }: { control: string }) {
  // `why` is the reason the control can't run now, or null when it can; a reason switches the
  // button off.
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

function PauseTool() {
  // Bands in `off` don't count: with 5 bands and 2 of them off, the button speaks of 3. At 0 it
  // falls back to the control's plain name.
  const count = usePauses((state) => state.bands.length - state.off.size);
  const { name, why, run } = useControl('pauseBatchRun');
  return (
    <Button kind="quiet" className={styles.pauseTool} off={why} onClick={run}>
      {count > 0 ? TIMELINE_TEXTS.pauses(count) : name}
    </Button>
  );
}

/** Progress text for a long clip whose pictures take a while. */
function PreparationText() {
  const ready = useReadyShares();
  if (!ready) return null;
  const done = ready.video.reduce((sum, { from, to }) => sum + to - from, 0);
  // The shares are fractions of the clip, and floating point can leave their sum just short: 100 *
  // 0.57 gives 56.99999999999999, which would round down to 56 without the small addition.
  const percent = Math.floor(100 * done + 1e-6);
  // The sound curve may need longer than the pictures.
  return percent < 100 && <span className={styles.preparing}>{TIMELINE_TEXTS.preparing(percent)}</span>;
}

interface TimelineToolsProps {
  snap: boolean;
  onSnap: (snap: boolean) => void;
  view: TimelineView;
  onView: (view: TimelineView) => void;
  pxPerSecond: number;
  /**
   * Takes a factor on the present scale, not a new scale. The slider therefore divides: from 50 to
   * 100 px per second it passes 2.
   */
  onZoom: (factor: number) => void;
}

export const TimelineTools = memo(function TimelineTools(props: TimelineToolsProps) {
  const { snap, onSnap, view, onView, pxPerSecond, onZoom } = props;
  return (
    <div className={styles.tools} role="toolbar" aria-label={TIMELINE_TEXTS.tools}>
      <Tool control="addCut" />
      <Tool control="splitCut" />
      <Tool control="trimBefore" />
      <Tool control="trimAfter" />
      <Tool control="removePick" />
      <span className={styles.divider} />
      <PauseTool />
      <span className={styles.room} />
      <PreparationText />
      <ClipLength />
      <span className={styles.divider} />
      <IconTool control="bookmarkAdd" icon={<BookmarkPlus size={15} />} />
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
