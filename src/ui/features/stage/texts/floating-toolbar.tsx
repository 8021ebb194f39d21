import { Lock, LockOpen } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { stageBounds } from '#ui/editor/layers/stage-view.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { STAGE_TEXTS } from '../ko-stage.ts';
import { stageZoom } from '../view/stage-zoom.ts';
import styles from './floating-toolbar.module.css';
import { placeToolbarIn, placeToolbarOutside } from './stage-keys.ts';

const rectOf = (element: Element) => element.getBoundingClientRect();

interface FloatingToolbarProps {
  /** Returns the element that the toolbar belongs to. While there is none, the toolbar stays where it was. */
  find: () => Element | null;
  /** Returns the frame that the toolbar should stay in. */
  frame: () => Element | null;
  /** A new value positions the toolbar again. */
  placeKey?: unknown;
  children: ReactNode;
}

/** A toolbar beside the selected item on the stage, above everything else in the window. */
export function FloatingToolbar({ find, frame, placeKey, children }: FloatingToolbarProps) {
  const bar = useRef<HTMLDivElement>(null);
  const latest = useRef({ find, frame });
  latest.current = { find, frame };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says when what it belongs to has moved
  useLayoutEffect(() => {
    const element = bar.current!;
    if (!element.matches(':popover-open')) element.showPopover();
    const place = () => {
      const anchor = latest.current.find()?.getBoundingClientRect();
      const whole = latest.current.frame();
      const container = whole && stageBounds(whole);
      if (!anchor || !container) return;
      const size = { width: element.offsetWidth, height: element.offsetHeight };
      const avoid = [...document.querySelectorAll('[data-caption-add], [data-caption-add-input]')];
      const pane = whole.closest('[data-stage-pane]');
      // In a low window, the stage's controls and notes are beside an upright frame, so the toolbar avoids them.
      const beside = [
        ...(pane?.parentElement?.querySelectorAll(':scope > :not([data-stage-pane]) > *') ?? []),
      ];
      const { left, top } =
        (pane &&
          placeToolbarOutside(anchor, size, container, pane.getBoundingClientRect(), beside.map(rectOf))) ||
        placeToolbarIn(anchor, size, { width: innerWidth }, false, container, { avoid: avoid.map(rectOf) });
      element.style.translate = `${Math.round(left)}px ${Math.round(top)}px`;
    };
    place();
    const next = requestAnimationFrame(place);
    const watcher = new ResizeObserver(place);
    const container = latest.current.frame();
    if (container) watcher.observe(container);
    const unfollow = stageZoom.subscribe(place);
    addEventListener('resize', place);
    addEventListener('scroll', place, true);
    return () => {
      cancelAnimationFrame(next);
      watcher.disconnect();
      unfollow();
      removeEventListener('resize', place);
      removeEventListener('scroll', place, true);
    };
  }, [placeKey]);
  return (
    <div
      ref={bar}
      popover="manual"
      className={styles.bar}
      // A press on the toolbar isn't a press on the stage, and a text field keeps its cursor.
      onPointerDown={(event) => {
        event.preventDefault();
        event.stopPropagation();
      }}
    >
      {children}
    </div>
  );
}

export interface ToolView {
  id: string;
  /** Tools of different groups are separated by a gap. */
  group: string;
  name: string;
  icon: ReactNode;
  block?: string | null;
  /** For a toggle: whether it is on. */
  on?: boolean;
}

export function ElementToolbar({
  views,
  onTool,
  locked,
  onLock,
}: {
  views: readonly ToolView[];
  onTool: (id: string) => void;
  locked?: boolean;
  /** Without `onLock`, the toolbar has no lock button. */
  onLock?: () => void;
}) {
  return (
    <div role="toolbar" aria-label={STAGE_TEXTS.tools} className={styles.tools}>
      {views.map(({ id, group, name, icon, block, on }, place) => (
        <span key={id} data-apart={(place > 0 && views[place - 1]!.group !== group) || undefined}>
          <IconButton label={name} icon={icon} off={block} pressed={on} onClick={() => onTool(id)} />
        </span>
      ))}
      {onLock && (
        <span data-apart>
          <IconButton
            label={STAGE_TEXTS.lock}
            icon={locked ? <Lock size={15} /> : <LockOpen size={15} />}
            pressed={locked}
            onClick={onLock}
          />
        </span>
      )}
    </div>
  );
}
