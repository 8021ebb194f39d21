import { Lock, LockOpen } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { stageBounds } from '#ui/editor/layers/stage-view.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { STAGE_TEXTS } from '../ko-stage.ts';
import { stageZoom } from '../view/stage-zoom.ts';
import styles from './floating-toolbar.module.css';
import { freeToolbarPlace, heldIn, type ToolbarShape } from './stage-keys.ts';

/** What the stage shows beside the video. */
const CONTROLS = ':scope > :not([data-stage-pane]) :is(button, fieldset, select, p, span)';
const TEXTS = '[data-stage-text], [data-caption-add], [data-caption-add-input]';

const rectsOf = (root: ParentNode, selector: string) =>
  [...root.querySelectorAll(selector)].map((element) => element.getBoundingClientRect());

/** Returns the toolbar's sizes for all numbers of rows. */
function shapesOf(bar: HTMLElement): ToolbarShape[] {
  delete bar.dataset.wrapped;
  const { offsetWidth: width, offsetHeight: height } = bar;
  const buttons = bar.querySelectorAll('button');
  const { length: count, 0: button } = buttons;
  const shapes = [{ rows: 1, columns: count, width, height }];
  if (!button) return shapes;
  const border = height - button.offsetHeight;
  for (let rows = 2; rows <= count; rows += 1) {
    const columns = Math.ceil(count / rows);
    shapes.push({
      rows,
      columns,
      width: columns * button.offsetWidth + border,
      height: rows * button.offsetHeight + border,
    });
  }
  return shapes;
}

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
    const shapes = shapesOf(element);
    const place = () => {
      const item = latest.current.find()?.getBoundingClientRect();
      const whole = latest.current.frame();
      const frame = whole && stageBounds(whole);
      const stage = whole?.closest('[data-stage-pane]')?.parentElement;
      if (!item || !frame || !stage) return;
      const anchor = heldIn(item, frame);
      const texts = rectsOf(stage, TEXTS);
      const controls = [...rectsOf(stage, CONTROLS), ...rectsOf(document, '[data-notices]')];
      const free =
        freeToolbarPlace(anchor, shapes, stage.getBoundingClientRect(), [frame, ...controls]) ??
        freeToolbarPlace(anchor, shapes, frame, [anchor, ...texts]) ??
        freeToolbarPlace(anchor, shapes, frame, texts);
      // A text that fills the frame is covered at its upper edge.
      const { left, top } = free ?? {
        left: (anchor.left + anchor.right - shapes[0]!.width) / 2,
        top: anchor.top,
      };
      element.toggleAttribute('data-wrapped', free !== null && free.shape.rows > 1);
      element.style.setProperty('--columns', String(free?.shape.columns));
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
