import { type CSSProperties, type ReactNode, useCallback } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { useClipAnswer } from '#ui/editor/films/use-clip-answer.ts';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useDesign } from './edit-look.ts';
import styles from './frame-still.module.css';
import { STILL_TEXTS } from './ko-looks.ts';

type StillKind = keyof typeof STILL_TEXTS.names;

/**
 * Returns the URL of a still of the open clip. For a card that the clip doesn't have, the core returns a plain scene,
 * which is ignored.
 */
export function useFramePreview(frameKind: StillKind, enabled: boolean) {
  const ask = useCallback(
    async (payload: RenderPayload) => {
      const frame = await qxDesktop!.shorts.renderFrame({ ...payload, frameKind });
      return frameKind === 'thumbnail' || frame.frameKind === frameKind ? frame.frameUrl : null;
    },
    [frameKind],
  );
  return useClipAnswer(enabled && globalThis.qxDesktop ? ask : null);
}

interface FrameStillProps {
  kind: StillKind;
  /** What is missing to draw the still. Nothing is drawn then. */
  lacks?: string | false;
  children: ReactNode;
}

export function FrameStill({ kind, lacks, children }: FrameStillProps) {
  const { aspect = '9:16' } = useDesign();
  const { value: url, state } = useFramePreview(kind, !lacks);
  const isAsking = state === 'asking';
  return (
    <div className={styles.beside}>
      <div
        className={styles.still}
        style={{ '--shape': aspect.replace(':', ' / ') } as CSSProperties}
        data-still={kind}
        aria-busy={isAsking}
      >
        {url && <img src={mediaSrc(url)} alt={STILL_TEXTS.names[kind]} draggable={false} />}
        {!url && (isAsking ? <Spinner /> : <p role="status">{lacks || STILL_TEXTS.failed}</p>)}
      </div>
      <div className={styles.fields}>{children}</div>
    </div>
  );
}
