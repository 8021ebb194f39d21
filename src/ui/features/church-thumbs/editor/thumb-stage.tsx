// The thumbnail being edited. It follows the session without React, so that dragging causes no renders.
import { type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react';
import { clamp } from '#shared/numbers.ts';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { EDITOR, failureOf } from '../ko-thumbs.ts';
import { PIXELS } from '../paint/layout.ts';
import { createComposer, itemAt, matrixOf, paintScene, type Scene } from '../paint/painter.ts';
import { moveOf, withMove, withoutSticker, withText } from '../thumb-doc.ts';
import styles from './editor.module.css';
import type { Session } from './session.ts';

const FRAME_COLOUR = '#ff7a52';
/** How far one press of an arrow key moves an item, as a share of the picture. */
const [NUDGE, LONG_NUDGE] = [0.004, 0.03];
const ARROWS: Record<string, [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** Paints the latest state, and skips states that arrived while it was painting. */
function follow(canvas: HTMLCanvasElement, { store }: Session, onScene: (scene: Scene) => void) {
  const pen = canvas.getContext('2d', { alpha: false })!;
  const compose = createComposer();
  let [isDue, isBusy, lackedPicture] = [false, false, false];

  async function paint() {
    const { doc, size, picked } = store.get();
    const hasText = Object.values(doc.text).some((line) => line.trim());
    const scene = await compose(hasText ? doc : withText(doc, { title: EDITOR.placeholder }), size);
    if (canvas.width !== scene.width || canvas.height !== scene.height) Object.assign(canvas, PIXELS[size]);
    paintScene(pen, scene, doc, size);
    const item = scene.items.find(({ key }) => key === picked);
    if (item) {
      const { width, height } = item.box;
      pen.setTransform(matrixOf(scene, item, doc, size));
      pen.strokeStyle = FRAME_COLOUR;
      pen.lineWidth = Math.max(scene.width, scene.height) / 420 / moveOf(doc, size, picked!).scale;
      pen.strokeRect(-width / 2, -height / 2, width, height);
    }
    if (scene.lacksPicture && !lackedPicture) store.set({ outcome: failureOf({ reason: 'lacks-picture' }) });
    lackedPicture = scene.lacksPicture;
    onScene(scene);
  }

  async function request() {
    isDue = true;
    if (isBusy) return;
    isBusy = true;
    try {
      while (isDue) {
        isDue = false;
        await paint();
      }
    } finally {
      isBusy = false;
    }
  }
  void request();
  return store.subscribe(request);
}

export function ThumbStage({ session }: { session: Session }) {
  const { store, edit, endRun } = session;
  const canvas = useRef<HTMLCanvasElement>(null);
  const scene = useRef<Scene>(null);
  const size = useStore(store, (state) => state.size);
  useEffect(
    () =>
      follow(canvas.current!, session, (shown) => {
        scene.current = shown;
      }),
    [session],
  );

  /** Keeps the item's middle inside the picture, so that the user can always grab it again. */
  function moveTo({ key, box }: Scene['items'][number], dx: number, dy: number) {
    const { width, height } = PIXELS[size];
    const [x, y] = [(box.x + box.width / 2) / width, (box.y + box.height / 2) / height];
    const place = { dx: clamp(dx, -x, 1 - x), dy: clamp(dy, -y, 1 - y) };
    edit((doc) => withMove(doc, size, key!, place), `move ${key}`);
  }

  function press(event: PointerEvent<HTMLCanvasElement>) {
    if (!scene.current) return;
    const { doc } = store.get();
    const { clientX, clientY } = event;
    const shown = event.currentTarget.getBoundingClientRect();
    const zoom = scene.current.width / shown.width;
    const item = itemAt(scene.current, doc, size, {
      x: (clientX - shown.x) * zoom,
      y: (clientY - shown.y) * zoom,
    });
    store.set({ picked: item?.key ?? null });
    if (!item) return;
    const { dx, dy } = moveOf(doc, size, item.key!);
    endRun();
    startDrag(event, event.currentTarget, {
      keepsFocus: true,
      onMove: (now) =>
        moveTo(item, dx + (now.clientX - clientX) / shown.width, dy + (now.clientY - clientY) / shown.height),
      onEnd: ({ moved, canceled }) => (moved && canceled ? session.undo() : endRun()),
    });
  }

  function onKey(event: KeyboardEvent) {
    const { doc, picked } = store.get();
    const item = scene.current?.items.find(({ key }) => key === picked);
    const arrow = ARROWS[event.key];
    if (!item || !picked) return;
    if (arrow) {
      event.preventDefault();
      const { dx, dy } = moveOf(doc, size, picked);
      const step = event.shiftKey ? LONG_NUDGE : NUDGE;
      moveTo(item, dx + arrow[0] * step, dy + arrow[1] * step);
    }
    const isSticker = doc.stickers.some(({ key }) => key === picked);
    if (isSticker && ['Delete', 'Backspace'].includes(event.key)) edit((now) => withoutSticker(now, picked));
  }

  return (
    <div className={styles.stage}>
      <canvas ref={canvas} tabIndex={0} aria-label={EDITOR.stage} onPointerDown={press} onKeyDown={onKey} />
    </div>
  );
}
