import { type CSSProperties, useEffect } from 'react';
import { titleCardBackground } from '#ass/ass-colour.ts';
import { resolveIntroCover } from '#render/cover-rules.ts';
import { TITLE_TRANSITION_SECONDS } from '#shared/limits.ts';
import { mediaSrc } from '#shared/media-src.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { ENDING_CARD_DURATION_SECONDS, TITLE_CARD_DURATION_SECONDS } from '#timing/playback-speed.ts';
import { useFramePreview } from '#ui/editor/looks/frame-still.tsx';
import { type FilmCard, playhead, usePlayhead } from '#ui/editor/playing/playhead.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { useStore } from '#ui/kit/state/store.ts';
import type { OverlayProps } from '#ui/places/stage-parts.ts';
import styles from './clip.module.css';

const SECONDS: Record<FilmCard, number> = {
  cover: TITLE_CARD_DURATION_SECONDS,
  ending: ENDING_CARD_DURATION_SECONDS,
};

/** The tabs in which the user changes a card. There, the resting stage shows it in place of the clip's edge. */
const CARD_TABS: Record<FilmCard, readonly string[]> = { cover: ['clip', 'title'], ending: ['clip'] };

/** Shows the cards before and after the clip, as long as in the film. */
export function FilmCards({ live }: OverlayProps) {
  const payload = useStore(live, ({ document }) => document.payload);
  const hasCover = payload !== null && resolveIntroCover(payload).introCoverEnabled;
  const hasEnding = payload?.ending !== undefined;
  useEffect(() => {
    playhead.setCards([
      ...(hasCover ? (['cover'] as const) : []),
      ...(hasEnding ? (['ending'] as const) : []),
    ]);
    return () => playhead.setCards([]);
  }, [hasCover, hasEnding]);

  const played = usePlayhead((head) => head.card);
  const edge = usePlayhead(({ seconds, length, playing }): FilmCard | null => {
    if (playing || length === 0) return null;
    if (seconds === 0) return hasCover ? 'cover' : null;
    return seconds >= length && hasEnding ? 'ending' : null;
  });
  const tab = useEditor((state) => state.tab);
  const card = played ?? (edge && CARD_TABS[edge].includes(tab) ? edge : null);
  return card && payload && <Card key={card} card={card} payload={payload} isPlayed={played !== null} />;
}

function Card({ card, payload, isPlayed }: { card: FilmCard; payload: RenderPayload; isPlayed: boolean }) {
  const { value: url, state } = useFramePreview(card, true);
  const isReady = state !== 'asking';
  useEffect(() => {
    if (!isPlayed || !isReady) return;
    const timer = setTimeout(playhead.passCard, SECONDS[card] * 1000);
    return () => clearTimeout(timer);
  }, [card, isPlayed, isReady]);

  // At rest, the clip's own picture stays until the card has loaded.
  if (!url && !isPlayed) return null;
  const ground =
    card === 'cover' ? titleCardBackground(payload.title ?? {}, payload.canvasBackground) : 'black';
  const times = {
    '--ground': ground.replace('0x', '#'),
    '--fade': `${TITLE_TRANSITION_SECONDS}s`,
    '--until-fade': `${SECONDS[card] - TITLE_TRANSITION_SECONDS}s`,
  } as CSSProperties;
  return (
    <div className={styles.card} style={times} data-film-card={card}>
      {url && (
        <img src={mediaSrc(url)} alt="" data-fades={(card === 'cover' && isPlayed && isReady) || undefined} />
      )}
    </div>
  );
}
