/*
 * Shows the pieces of one caption and lets the user split them between words, join one to the
 * previous, or reset them. The core is asked for the pieces whenever the clip or the caption
 * changes, and the answer is stored with the clip it belongs to. A press computes new cues from
 * the displayed frames and dispatches them, and the changed clip then leads to a new request.
 * Until that answer arrives the old pieces stay visible, but their buttons do nothing.
 */
import { Fragment, useEffect, useRef, useState } from 'react';
import { textRoomOf } from '#editing/place/text-room.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Clip, Cue } from '#shared/project/project-types.ts';
import { captionLineChars } from '#subtitles/style/caption-width.ts';
import { type CaptionFrameSet, captionFramesOf, markFrameJoins } from '#ui/editor/looks/caption-frames.ts';
import { editor, useClip } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { cueMergeCheck, cuesOf, joinFrames, splitFrame } from './cue-edits.ts';
import styles from './cues.module.css';
import { CUE_BLOCKS, CUE_TEXTS } from './ko-cues.ts';

/** Maximum number of lines for a piece that the user has set. */
const LINES_OF_CUE = 2;

/**
 * Returns the cut as well, because the times of a caption count from its start.
 */
function lineIn({ segments }: Clip, id: string) {
  for (const cut of segments) {
    const caption = cut.captions.find(({ captionId }) => captionId === id);
    if (caption) return { cut, caption };
  }
  return null;
}

/** Asks the core how it splits a caption into pieces. */
async function askFrames(clip: Clip, captionId: string): Promise<CaptionFrameSet> {
  const { project } = editor.get();
  const line = lineIn(clip, captionId);
  // Sends only the caption's cut, so that the response is fast even for a long clip.
  const payload = line && buildPayload({ ...project, clips: [{ ...clip, segments: [line.cut] }] }, clip.id);
  // No pieces without an error, so the panel says that the caption isn't shown instead of
  // reporting a failure.
  if (!line || !payload) return { frames: [], block: null, hand: false };
  const answer = await qxDesktop!.shorts.getCaptionRows(payload);
  // The request covers the whole cut, so rows of its other captions have to be dropped.
  const rows = answer.rows.filter((row) => row.captionId === captionId);
  const set = captionFramesOf(line.caption, line.cut, project.transcript?.words ?? [], rows);
  const look = { ...payload, playRes: geometryFor(payload.aspect).playRes, squareRoom: textRoomOf(clip) };
  // If a line holds 10 letters, pieces are checked against a limit of 20 when joined.
  return markFrameJoins(set, { lineChars: LINES_OF_CUE * captionLineChars(payload.layout, look) });
}

export function CuePanel({ captionId, heading }: { captionId: string; heading: string }) {
  const clip = useClip();
  // Null until the first answer. A `set` of null inside it means that the request failed.
  const [answer, setAnswer] = useState<{ clip: Clip; set: CaptionFrameSet | null } | null>(null);
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Cleared when the clip or caption changes or the panel closes, so that a slow, older answer
    // can't replace a newer one.
    let isWanted = true;
    void askFrames(clip, captionId)
      .catch(() => null)
      .then((set) => isWanted && setAnswer({ clip, set }));
    return () => {
      isWanted = false;
    };
  }, [clip, captionId]);
  // Restores the focus, because the pressed button disappears when the pieces change.
  useEffect(() => {
    // Focus that is already inside the panel is left alone. The first answer also brings it in, if
    // there is a button.
    if (answer && !box.current?.contains(document.activeElement))
      box.current?.querySelector('button')?.focus();
  }, [answer]);

  const line = lineIn(clip, captionId);
  const set = answer?.set;
  // Empty as well when the caption has left the clip, so the buttons below can rely on `line`.
  const frames = (line && set?.frames) || [];
  // Null is what the reset button sends, in place of a list of pieces.
  const send = (cues: Cue[] | null) => {
    // The displayed pieces may briefly be outdated.
    if (answer?.clip === clip)
      editor.dispatch({ type: 'set-caption-cues', clipId: clip.id, captionId, cues });
  };
  // The order matters: a missing answer and a failed one must be ruled out before an empty list
  // can mean that the caption isn't shown.
  const note = () => {
    if (!answer) return CUE_TEXTS.reading;
    if (!set) return CUE_BLOCKS.failed;
    if (frames.length === 0) return CUE_TEXTS.none;
    return set.block ? CUE_TEXTS.untimed : CUE_TEXTS.hint;
  };
  // Called only while a frame is drawn, so `set` exists. Both pieces belong to this caption, so
  // the map needs no other entry.
  const joinBlock = (index: number) =>
    cueMergeCheck(
      clip.segments,
      new Map([[captionId, set!]]),
      { captionId, index: index - 1 },
      { captionId, index },
    ).block;

  return (
    <div ref={box} className={styles.panel}>
      <h3>{heading}</h3>
      <p role="status">{note()}</p>
      <ol>
        {frames.map(({ words, gaps, start }, index) => {
          // False for the first piece, which has none before it to join.
          const block = index > 0 && joinBlock(index);
          // Gap `place - 1` comes before word `place`, so pressing in front of word 2 splits at
          // gap 1. A piece without `gaps` can't be split and is drawn as plain words with spaces.
          return (
            <li key={start}>
              <span>
                {words.map((word, place) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a word may come twice
                  <Fragment key={place}>
                    {place > 0 && gaps && (
                      <Button
                        kind="quiet"
                        className={styles.gap}
                        aria-label={CUE_TEXTS.split(words[place - 1]!, word)}
                        off={gaps[place - 1]?.block && CUE_TEXTS.short}
                        onClick={() =>
                          send(cuesOf(splitFrame(frames, index, place - 1), line!.caption, line!.cut))
                        }
                      />
                    )}
                    {gaps ? word : `${word} `}
                  </Fragment>
                ))}
              </span>
              {index > 0 && (
                <Button
                  kind="quiet"
                  off={block && CUE_BLOCKS[block]}
                  onClick={() => send(cuesOf(joinFrames(frames, index), line!.caption, line!.cut))}
                >
                  {CUE_TEXTS.join}
                </Button>
              )}
            </li>
          );
        })}
      </ol>
      {line?.caption.cues && <Button onClick={() => send(null)}>{CUE_TEXTS.reset}</Button>}
    </div>
  );
}
