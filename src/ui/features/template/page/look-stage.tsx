import { type CSSProperties, useEffect, useRef } from 'react';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { createLiveStage } from '#ui/features/stage/picture/live-stage.ts';
import stage from '#ui/features/stage/stage.module.css';
import { PAGE } from '../ko-templates.ts';
import styles from './page.module.css';

/** Shows the sample clip in a look, drawn by the editor's stage like a real export. It fills the available space. */
export function LookStage() {
  const aspect = useEditor(({ clip }) => clip?.design.aspect ?? '9:16');
  const canvas = useRef<HTMLCanvasElement>(null);
  const blendPlace = useRef<HTMLDivElement>(null);
  const textPlace = useRef<HTMLDivElement>(null);
  const top = useRef<HTMLCanvasElement>(null);
  useEffect(
    () =>
      createLiveStage({
        editor,
        head: playhead,
        stage: () => qxDesktop!.shorts.stage,
        canvas: canvas.current!,
        blendPlace: blendPlace.current!,
        textPlace: textPlace.current!,
        // The preview doesn't show fades.
        veil: document.createElement('div'),
        top: top.current!,
        report: (message) => qxDesktop!.shorts.diag.report({ message }).catch(() => {}),
      }).end,
    [],
  );
  const [across, down] = aspect.split(':');
  return (
    <div className={styles.stage}>
      <div
        className={stage.frame}
        style={{ '--across': across, '--down': down } as CSSProperties}
        role="img"
        aria-label={PAGE.stage}
        data-stage-frame
      >
        <canvas ref={canvas} className={stage.picture} />
        <div ref={blendPlace} className={stage.texts} />
        <div ref={textPlace} className={stage.texts} />
        <canvas ref={top} className={stage.texts} hidden />
      </div>
    </div>
  );
}
