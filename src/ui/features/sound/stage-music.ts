// Plays the clip's music on the stage: repeated, faded and lowered under speech as in the export.
import { loopSeconds } from '#media/music/music-loop.ts';
import { bgmSelection } from '#render/encode/sound-inputs.ts';
import { bodyMoment, piecesOf } from '#ui/features/stage/beside/body-clock.ts';
import { levelsOf, narrationLevels } from '#ui/features/stage/beside/source-levels.ts';
import { stageLevels } from '#ui/features/stage/beside/stage-levels.ts';
import { musicAt } from '#ui/features/stage/beside/volume-mix.ts';
import { stageFades } from '#ui/features/stage/picture/stage-plan.ts';
import type { StageSound } from '#ui/places/stage-parts.ts';
import { musicTracks, readTrack, unplayedMusic } from './music-store.ts';

/** The music is corrected only when it is off by more than this, because each correction is audible. */
const DRIFT_SECONDS = 0.4;
/**
 * Time constant of the approach to a new level. A sudden step in gain could be heard as a click.
 */
const GLIDE_SECONDS = 0.02;

/**
 * The gain starts at 0, so nothing is heard before `follow` has set a level. Once connected, the
 * element is heard only through this graph.
 */
function createOutput(player: HTMLAudioElement) {
  const context = new AudioContext();
  const fader = new GainNode(context, { gain: 0 });
  context.createMediaElementSource(player).connect(fader).connect(context.destination);
  return { context, gain: fader.gain };
}

export function createStageMusic(): StageSound {
  const player = new Audio();
  player.loop = true;
  let output: ReturnType<typeof createOutput> | null = null;
  let loaded: { id: string } | null = null;
  let jumps = -1;

  // Clearing `loaded` also makes a read that is still under way discard its result. The URL must
  // be revoked before the attribute is removed, since it is read from there.
  const unload = () => {
    player.pause();
    URL.revokeObjectURL(player.src);
    player.removeAttribute('src');
    player.load();
    loaded = null;
    unplayedMusic.set({ id: null });
  };
  player.onerror = () => unplayedMusic.set({ id: loaded?.id ?? null, why: 'broken' });

  async function load(id: string): Promise<void> {
    // A new object for each call, compared by identity. If the music goes from A to B and back to
    // A, the first read of A is still recognised as outdated, which comparing ids would miss.
    const asked = { id };
    loaded = asked;
    const { url, reason } = await readTrack(id, false);
    // The list is reloaded only if there is no URL, to tell a track that has gone from one that is
    // listed but can't be heard.
    const isListed = url !== undefined || (await musicTracks.reload()).some((track) => track.id === id);
    if (loaded !== asked) URL.revokeObjectURL(url ?? '');
    else if (url) player.src = url;
    else unplayedMusic.set({ id, why: reason ? 'fetchFailed' : isListed ? 'unheard' : 'gone' });
  }

  return {
    follow(clip, head) {
      const { payload, map, captions } = clip;
      const id = bgmSelection(payload.bgm)?.id;
      if (loaded && loaded.id !== id) unload();
      if (!id) return;
      // Loading starts even while the stage is paused, so the music can be ready when playback
      // begins.
      if (!loaded) void load(id);
      if (!head.playing) return player.pause();
      const moment = bodyMoment(piecesOf(clip), map, head);
      // The duration is NaN until the metadata has loaded, and NaN > 0 is false, so this waits for
      // a later call.
      if (!moment || !(player.duration > 0)) return;

      // 60 seconds of material at a speed of 1.5 last 40 seconds for the viewer.
      const filmSeconds = map.durationSeconds / map.playbackSpeed;
      const level = musicAt(payload, stageLevels(payload), {
        ...moment,
        filmSeconds,
        fades: stageFades(payload, map, captions?.endRestSeconds),
        spoken: levelsOf(payload.videoPath),
        narrated: narrationLevels.get().levels,
      });
      // Created at the first call that has something to play, and then reused for later tracks. A
      // browser may start a context suspended until the user has acted, hence the resume.
      output ??= createOutput(player);
      if (output.context.state === 'suspended') void output.context.resume();
      output.gain.setTargetAtTime(level, output.context.currentTime, GLIDE_SECONDS);

      const loop = loopSeconds(id, filmSeconds) ?? player.duration;
      const wanted = moment.seconds % loop;
      const off = Math.abs(player.currentTime - wanted);
      // Measured around the loop: at 29.9 with 0.1 wanted in a loop of 30, the distance is 0.2,
      // not 29.8, so nothing is corrected. A seek in progress isn't judged.
      const hasDrifted = !player.seeking && Math.min(off, loop - off) > DRIFT_SECONDS;
      // A jump of the playhead is followed at once, even a small one. The initial -1 differs from
      // any count from 0 up.
      if (player.paused || head.jumps !== jumps || hasDrifted) player.currentTime = wanted;
      jumps = head.jumps;
      // Pausing before playback has started rejects this call, which is harmless.
      if (player.paused) player.play().catch(() => {});
    },

    end() {
      // The track is released first. The context exists only if music was due to play.
      unload();
      void output?.context.close();
    },
  };
}
