// Chooses music automatically: for all clips at once, and for typed requests.
import { assignClipMusic, musicCommand } from '#editing/music/music-choice.ts';
import { tracksNamed } from '#editing/music/named-music.ts';
import { WHY_TEXTS } from '#editing/say/ko-say.ts';
import { has, SWITCH_ON } from '#editing/say/read/words.ts';
import type { MusicTrack } from '#media/music/types.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Clip, DEFAULT_BGM_VOLUME, type Project } from '#shared/project/project-types.ts';
import type { IntentRunner } from '#ui/places/steps.ts';
import { MUSIC_TEXTS } from './ko-sound.ts';
import { musicTracks } from './music-store.ts';

/**
 * The upper limit for a request for quiet music.
 */
const QUIET_VOLUME = 0.1;

/** Clips that keep their music are processed first, so that the others get different tracks. */
function chooseFor(
  { clips, transcript }: Project,
  wanted: readonly Clip[],
  skip = 0,
  offered: readonly MusicTrack[] = musicTracks.get(),
) {
  // Clips are compared by reference, so `wanted` must hold the project's own objects. A copy of a
  // clip with music would leave the original here as well.
  const keeping = clips.filter((clip) => clip.design.bgm && !wanted.includes(clip));
  const choices = assignClipMusic([...keeping, ...wanted], offered, {
    chosen: Object.fromEntries(keeping.map(({ id, design }) => [id, design.bgm!.id])),
    skips: Object.fromEntries(wanted.map(({ id }) => [id, skip])),
    language: transcript?.language,
  });
  // A clip for which no track was found is left out, so the result can be shorter than `wanted`.
  return wanted.flatMap((clip) => {
    const track = choices.get(clip.id)?.track;
    return track ? { clip, track } : [];
  });
}

export const musicForClips = (project: Project, clips: readonly Clip[], skip?: number): EditCommand[] =>
  chooseFor(project, clips, skip).map(({ clip, track }) => musicCommand(clip, track.id));

/** A clip that already has music gets another track, unless the request only asks that there is some. */
export const addMusic: IntentRunner<'bgm-add'> = async ({ args, text }, { project, clip }) => {
  // The choice below reads the store, so the list has to be fresh first.
  await musicTracks.reload();
  const { bgm } = clip.design;
  if (bgm && has(text, SWITCH_ON, /필요/g)) return { why: WHY_TEXTS.already };
  const named = tracksNamed(musicTracks.get(), text);
  // Skip 0 gives the first choice and skip 1 the next one, both from the tracks that fit the text.
  const tracks = [0, 1].flatMap((skip) => chooseFor(project, [clip], skip, named)).map(({ track }) => track);
  // With "a" on the clip and the choices "a" and "b", this takes "b". If both are "a", it stays
  // "a".
  const track = tracks.find(({ id }) => id !== bgm?.id) ?? tracks[0];
  if (!track) return { why: MUSIC_TEXTS.noTracks };
  const now = bgm?.volume ?? DEFAULT_BGM_VOLUME;
  // A small size never makes the music louder: 0.2 becomes 0.1, but 0.05 stays.
  const volume = args.size === 'small' ? Math.min(now, QUIET_VOLUME) : now;
  return { commands: [musicCommand(clip, track.id, { volume })], line: MUSIC_TEXTS.put(track.label) };
};
