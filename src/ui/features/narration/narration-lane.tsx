/*
 * Draws the open clip's narration as a row of buttons on the stage's time axis. Each line's output
 * time is converted by the clip's speed, cut into the parts that the axis shows, and scaled to
 * pixels.
 */
import { Mic } from 'lucide-react';
import { linesIn } from '#editing/narration/lines.ts';
import { clipSpeed } from '#shared/project/project-types.ts';
import { pickedByFocus } from '#ui/editor/controls/picked-by-focus.ts';
import { useOutputSeconds } from '#ui/editor/films/length-plan.ts';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { partsOn } from '#ui/features/layer-stage/lane/lane-times.ts';
import sound from '#ui/features/sound/sound.module.css';
import { keepPress } from '#ui/features/sound/sound-lanes.tsx';
import { openSound } from '#ui/features/sound/sound-view.ts';
import type { LaneProps } from '#ui/places/stage-parts.ts';
import { NARRATION_TEXTS } from './ko-narration.ts';

export function NarrationLane({ axis, scale: { pxPerSecond } }: LaneProps) {
  const clip = useClip();
  const length = useOutputSeconds();
  // The selection names only the kind, so all blocks of the narration appear pressed together.
  const isPicked = useEditor(({ picked }) => picked?.kind === 'narration');
  const { narration } = clip.design;
  // This return must stay below the hooks, which have to run in the same order on every render.
  if (!narration) return null;
  const speed = clipSpeed(clip);
  // A narration without separate lines gets one block as long as the clip's output.
  const lines = narration.lines
    ? linesIn(narration, length)
    : [{ text: NARRATION_TEXTS.whole, at: 0, seconds: length }];
  return (
    <div className={sound.lane}>
      {lines.flatMap(({ text, at, seconds }) => {
        // A line's `at` counts from the start of the narration, not of the clip.
        const start = narration.from + at;
        // Multiplying by the speed turns output seconds into seconds before the speed change. With
        // `from` 2, `at` 3, a length of 4 and speed 1.5, the line runs from 5 to 9 in the output
        // and is passed as 7.5 to 13.5.
        return partsOn(axis, clip, { from: start * speed, to: (start + seconds) * speed }).map(
          ({ from, to }) => (
            <div
              key={`${at} ${from} ${to}`}
              className={sound.block}
              data-lane-narration
              style={{ left: from * pxPerSecond, width: (to - from) * pxPerSecond }}
            >
              <button
                type="button"
                title={text}
                onPointerDown={keepPress}
                aria-pressed={isPicked}
                {...pickedByFocus({ kind: 'narration' })}
                onClick={() => {
                  editor.pick({ kind: 'narration' });
                  openSound('narration');
                }}
              >
                <Mic size={12} />
                {text}
              </button>
            </div>
          ),
        );
      })}
    </div>
  );
}
