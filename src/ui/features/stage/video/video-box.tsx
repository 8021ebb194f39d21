import type { KeyboardEvent, PointerEvent } from 'react';
import type { Corner } from '#editing/place/place-drag.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { STAGE_TEXTS } from '../ko-stage.ts';
import type { StageScene } from '../picture/stage-plan.ts';
import { placeOf } from '../texts/text-still.tsx';
import styles from './video.module.css';

const CORNERS: readonly Corner[] = ['nw', 'ne', 'sw', 'se'];

type Press = PointerEvent<HTMLElement>;

interface VideoBoxProps {
  scene: StageScene;
  dest: Box;
  label: string;
  tip: string;
  onDrag(event: Press): void;
  /** `growth` converts a pointer position to the change in its distance from the box's middle, as a factor. */
  onPull(event: Press, growth: (to: Pick<Press, 'clientX' | 'clientY'>) => number, corner: Corner): void;
  /** Returns whether the box has handled the key. */
  onKey(key: string, shift: boolean): boolean;
}

/** The picture belongs to its cut. Whatever else was picked before is no longer meant by the next key. */
function letGoOfOthers({ cut }: StageScene): void {
  const { picked } = editor.get();
  if (picked && (picked.kind !== 'cut' || picked.id !== cut.id)) editor.pick(null);
}

/** The outline of a video on the stage, with a handle at each corner. */
export function VideoBox({ scene, dest, label, tip, onDrag, onPull, onKey }: VideoBoxProps) {
  const { width, height } = scene.plan.frame;
  const pull = (event: Press, corner: Corner) => {
    event.stopPropagation();
    letGoOfOthers(scene);
    const box = event.currentTarget.parentElement!.getBoundingClientRect();
    const reach = ({ clientX, clientY }: Pick<Press, 'clientX' | 'clientY'>) =>
      Math.hypot(clientX - box.left - box.width / 2, clientY - box.top - box.height / 2);
    const from = Math.max(1, reach(event));
    onPull(event, (to) => reach(to) / from, corner);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.metaKey || event.ctrlKey || event.altKey || !onKey(event.key, event.shiftKey)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <div
      role="application"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move the picture
      tabIndex={0}
      aria-label={`${label}. ${tip}`}
      title={tip}
      className={styles.framed}
      style={placeOf(dest, { x: width, y: height })}
      onPointerDown={(event) => {
        letGoOfOthers(scene);
        onDrag(event);
      }}
      onKeyDown={onKeyDown}
    >
      {CORNERS.map((corner) => (
        <span
          key={corner}
          role="presentation"
          className={styles.corner}
          data-corner={corner}
          title={STAGE_TEXTS.corner}
          onPointerDown={(event) => pull(event, corner)}
        />
      ))}
    </div>
  );
}
