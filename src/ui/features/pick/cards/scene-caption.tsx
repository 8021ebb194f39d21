import { useEffect, useState } from 'react';
import type { SourceSeconds } from '#shared/clocks.ts';
import type { CaptionRow } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import { spanAtSource } from '#subtitles/stage/stage-time-map.ts';
import { placeOf } from '#ui/features/stage/texts/text-still.tsx';
import styles from '../pick.module.css';

/** The font size of captions as a share of a line of their box, which includes the outline. */
const LETTER_SHARE = 0.76;

interface SceneFilm {
  captions: StageCaptions;
  rows: readonly CaptionRow[];
}

async function askFilm(payload: RenderPayload): Promise<SceneFilm> {
  const { stage, getCaptionRows } = qxDesktop!.shorts;
  const [captions, { rows }] = await Promise.all([stage.captions(payload), getCaptionRows(payload)]);
  return { captions, rows };
}

interface SceneCaptionProps {
  payloadOf: () => RenderPayload | null;
  /** The position in the source; null before the video plays. */
  at: SourceSeconds | null;
}

/** Shows a scene's caption with the words and at the place that the film gives it. */
export function SceneCaption({ payloadOf, at }: SceneCaptionProps) {
  const [film, setFilm] = useState<SceneFilm | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the component is shown for one visit of the pointer
  useEffect(() => {
    const payload = payloadOf();
    if (payload) askFilm(payload).then(setFilm, () => {});
  }, []);
  if (!film || at === null) return null;
  const { timeMap, textRects, playRes } = film.captions;
  const span = spanAtSource(timeMap, at);
  if (!span) return null;
  const joined = span.outputStart + (at - span.sourceStart) / (span.rate ?? 1);
  const played = joined / timeMap.playbackSpeed;
  const row = film.rows.find(({ startSeconds, endSeconds }) => startSeconds <= played && played < endSeconds);
  const rect = textRects?.captions.find(({ start, end }) => start <= joined && joined < end);
  if (!row || !rect) return null;
  const lineShare = rect.h / rect.lines / playRes.y;
  return (
    <span
      className={styles.line}
      data-film-caption
      style={{ ...placeOf(rect, playRes), fontSize: `${100 * LETTER_SHARE * lineShare}cqh` }}
    >
      {row.lines.join('\n')}
    </span>
  );
}
