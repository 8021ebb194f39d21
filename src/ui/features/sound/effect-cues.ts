/*
 * Turns the sound effects of a clip into rows for display, and adds or removes them. An effect is
 * stored with its moment in the source, while the playhead counts along the clip, so times are
 * converted in both directions. Changes go through setDesign with a new list.
 */
import { markerLanes, type TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import { effectId } from '#editing/picked.ts';
import { ownSfxFile, SFX_CATALOG } from '#media/sfx-catalog.ts';
import { AI_LABEL_KIND_NAMES } from '#shared/ai-kinds.ts';
import { MAX_SFX } from '#shared/project/editor-limits.ts';
import { newId, type SfxCue } from '#shared/project/project-types.ts';
import { setDesign } from '#ui/editor/looks/edit-look.ts';
import { lengthOf, momentAt, playhead } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { EFFECT_TEXTS } from './ko-sound.ts';

/** An effect needs at least this many seconds before the clip's end to be heard. */
const LAST_SECONDS = 0.2;
const ENTRIES = new Map(SFX_CATALOG.map((entry) => [entry.id, entry]));

/** Sorted by time. `outside`: the effect's moment was cut out. */
export function cuesOn(cues: readonly SfxCue[], axis: TimelineAxis) {
  const markers = cues.map((cue, place) => ({ id: effectId(cue, place), at: cue.at }));
  // Each lane is matched to its cue by index, so the sorting has to come after the mapping.
  return markerLanes(markers, axis)
    .map(({ id, lane, outside }, index) => {
      const cue = cues[index]!;
      const name = ownSfxFile(cue.sound) ? AI_LABEL_KIND_NAMES.sfx : cue.sound;
      // A sound that isn't in the catalog is shown under its own name, or the AI label for an own
      // file, with 0 seconds.
      const { label = name, seconds = 0 } = ENTRIES.get(cue.sound) ?? {};
      return { id, cue, label, seconds, position: lane, outside };
    })
    .sort((a, b) => a.position - b.position);
}

/** Returns false when the clip has no room for another one. */
export function addEffect(sound: string): boolean {
  const clip = editor.get().clip!;
  const { sfx = [] } = clip.design;
  if (sfx.length >= MAX_SFX) {
    editor.say(EFFECT_TEXTS.full(MAX_SFX), { tone: 'fail' });
    return false;
  }
  // With the playhead at the end of a 10-second clip, the effect is placed at 9.8.
  const { sourceSeconds } = momentAt(clip, Math.min(playhead.get().seconds, lengthOf(clip) - LAST_SECONDS));
  setDesign({ sfx: [...sfx, { id: newId(), sound, at: sourceSeconds }] });
  return true;
}

/**
 * The cue must be the object from the current design, because it is found by reference.
 */
export function removeEffect(cue: SfxCue): void {
  const sfx = editor.get().clip!.design.sfx?.filter((other) => other !== cue);
  // The last removal sets null instead of an empty list.
  setDesign({ sfx: sfx?.length ? sfx : null });
}
