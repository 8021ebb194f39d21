/*
 * Draws the clip's music and its sound effects as blocks in the lanes below the stage. Times on
 * the lane's axis become pixels through the scale's `pxPerSecond`. Pressing a block picks it in
 * the editor and opens the matching view of the sound panel, and an effect can also be removed
 * right in its lane. Both lanes read the design from the editor, so they follow each change made
 * elsewhere.
 */
import { Music, X } from 'lucide-react';
import { type PointerEvent, useEffect } from 'react';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import { pickedByFocus } from '#ui/editor/controls/picked-by-focus.ts';
import { editor, useEditor, usePickedId } from '#ui/editor/project/editor-store.ts';
import { partsOn } from '#ui/features/layer-stage/lane/lane-times.ts';
import { useStore } from '#ui/kit/state/store.ts';
import type { LaneProps } from '#ui/places/stage-parts.ts';
import { cuesOn, removeEffect } from './effect-cues.ts';
import { EFFECT_TEXTS, SOUND_TEXTS } from './ko-sound.ts';
import { musicTracks } from './music-store.ts';
import styles from './sound.module.css';
import { openSound } from './sound-view.ts';

/** Otherwise the track below would handle the press and move the playhead. */
export const keepPress = (event: PointerEvent) => event.stopPropagation();

/**
 * The music runs from 0 to the clip's joined length, and `partsOn` turns that into the parts to
 * draw on this axis, so one track can appear as several blocks. With 50 pixels per second, a part
 * from 2 to 5 starts at 100 and is 150 wide.
 */
export function MusicLane({ clip, axis, scale: { pxPerSecond } }: LaneProps) {
  const id = useEditor((state) => state.clip?.design.bgm?.id);
  const label = useStore(musicTracks, (tracks) => tracks.find((track) => track.id === id)?.label);
  const isPicked = useEditor(({ picked }) => picked?.kind === 'music');
  // The list may not be loaded yet, or may lack a new file. The effect runs again only when the id
  // or the label changes, so a track that stays unknown doesn't cause endless reloads. Until there
  // is a label, the block shows the general word for music.
  useEffect(() => void (id && !label && musicTracks.reload()), [id, label]);
  return (
    <div className={styles.lane}>
      {partsOn(axis, clip, { from: 0, to: joinedLength(clip) }).map(({ from, to }) => (
        <div
          key={`${from} ${to}`}
          className={styles.block}
          data-lane-music
          style={{ left: from * pxPerSecond, width: (to - from) * pxPerSecond }}
        >
          <button
            type="button"
            title={SOUND_TEXTS.music}
            onPointerDown={keepPress}
            aria-pressed={isPicked}
            {...pickedByFocus({ kind: 'music' })}
            onClick={() => {
              // Picking marks the block as pressed, while the next call brings its settings into
              // view. Neither does the other's work here.
              editor.pick({ kind: 'music' });
              openSound('music');
            }}
          >
            <Music size={12} />
            {label ?? SOUND_TEXTS.music}
          </button>
        </div>
      ))}
    </div>
  );
}

/**
 * Effects that `cuesOn` marks as outside are left out. The sound's length sets only the least
 * width, because a sound of 0.2 seconds at 50 pixels per second would give 10 pixels, too few for
 * its label and the remove button.
 */
export function EffectLane({ axis, scale: { pxPerSecond } }: LaneProps) {
  const cues = useEditor((state) => state.clip?.design.sfx) ?? [];
  const pickedId = usePickedId('effect');
  return (
    <div className={styles.lane}>
      {cuesOn(cues, axis)
        .filter(({ outside }) => !outside)
        .map(({ id, cue, label, seconds, position }) => (
          <div
            key={id}
            className={styles.block}
            data-lane-effect
            style={{ left: position * pxPerSecond, minWidth: seconds * pxPerSecond }}
          >
            <button
              type="button"
              aria-pressed={id === pickedId}
              {...pickedByFocus({ kind: 'effect', id })}
              onPointerDown={keepPress}
              onClick={() => {
                // The id is part of the pick because a clip can have several effects. The remove
                // button is a sibling of this one, so its click doesn't come through here and pick
                // the effect.
                editor.pick({ kind: 'effect', id });
                openSound('effects');
              }}
            >
              {label}
            </button>
            <button
              type="button"
              aria-label={EFFECT_TEXTS.remove(label)}
              title={EFFECT_TEXTS.remove(label)}
              onPointerDown={keepPress}
              onClick={() => removeEffect(cue)}
            >
              <X size={11} />
            </button>
          </div>
        ))}
    </div>
  );
}
