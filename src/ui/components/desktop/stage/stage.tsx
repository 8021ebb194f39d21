import { useEffect, useRef, useState } from 'react';
import { editor, useClip } from '../../../state/editor-store.ts';
import { playhead } from '../../../state/playhead.ts';
import { createLiveStage, type LiveStage } from './live-canvas.ts';
import styles from './stage.module.css';
import { Transport } from './transport.tsx';

/** The picture of the open clip as the file will show it, with the clock and the play button under it. */
export function Stage() {
  const aspect = useClip().design.aspect ?? '9:16';
  const canvas = useRef<HTMLCanvasElement>(null);
  const textPlace = useRef<HTMLDivElement>(null);
  const veil = useRef<HTMLDivElement>(null);
  const [live, setLive] = useState<LiveStage | null>(null);
  useEffect(() => {
    const stage = createLiveStage({
      editor,
      head: playhead,
      stage: () => globalThis.qxDesktop?.shorts.stage,
      canvas: canvas.current!,
      textPlace: textPlace.current!,
      veil: veil.current!,
    });
    setLive(stage);
    return () => stage.end();
  }, []);
  const [width, height] = aspect.split(':').map(Number) as [number, number];
  void live;
  return (
    <div className={styles.stage}>
      <div className={styles.pane}>
        <div className={styles.frame} style={{ '--across': width, '--down': height } as React.CSSProperties}>
          <canvas ref={canvas} className={styles.picture} />
          <div ref={textPlace} className={styles.texts} />
          <div ref={veil} className={styles.veil} />
        </div>
      </div>
      <Transport />
    </div>
  );
}
