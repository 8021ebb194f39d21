import type { CSSProperties, ReactNode } from 'react';
import type { PlayRes } from '#shared/render/caption-types.ts';
import type { TextRect } from '#subtitles/stage/stage-text-rects.ts';
import type { SurfaceSnapshot } from './caption-surface.ts';
import styles from './stage-texts.module.css';

const percent = (part: number, whole: number) => `${((part / whole) * 100).toFixed(3)}%`;

export function placeOf({ x, y, w, h }: TextRect, playRes: PlayRes): CSSProperties {
  return {
    left: percent(x, playRes.x),
    top: percent(y, playRes.y),
    width: percent(w, playRes.x),
    height: percent(h, playRes.y),
  };
}

/** Replaces the stage's texts while the selected one moves. */
export function LayerGhost({
  ghost,
  shift,
  playRes,
}: {
  ghost: SurfaceSnapshot;
  /** `scale` is relative to the top left corner. */
  shift: { dx: number; dy: number; scale?: number };
  playRes: PlayRes;
}) {
  const { box, still, piece } = ghost;
  const { dx, dy, scale = 1 } = shift;
  const moved = { x: box.x + dx, y: box.y + dy, w: box.w * scale, h: box.h * scale };
  return (
    <>
      <img className={styles.still} src={still} alt="" draggable={false} />
      <img className={styles.piece} src={piece} alt="" draggable={false} style={placeOf(moved, playRes)} />
    </>
  );
}

/** Shows typed lines at the place of a caption until the document contains them. */
export function PendingCaption({
  box,
  still,
  lineHeight,
  playRes,
  children,
}: {
  box: TextRect;
  still: string | undefined;
  /** Height of one line, in pixels of the document's grid. */
  lineHeight: number;
  playRes: PlayRes;
  children: ReactNode;
}) {
  return (
    <>
      {still && <img className={styles.still} src={still} alt="" draggable={false} />}
      <div
        className={styles.typed}
        style={{ ...placeOf(box, playRes), fontSize: `calc(${lineHeight / playRes.y} * 61cqh)` }}
      >
        {children}
      </div>
    </>
  );
}
