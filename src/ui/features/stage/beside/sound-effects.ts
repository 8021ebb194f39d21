// Plays the sound effects of the clip and its transitions at the same moments as the export.
import { placeSfxCues } from '#audio/sfx-mix.ts';
import { ownSfxFile, sfxFileName } from '#media/sfx-catalog.ts';
import { withTransitionSounds } from '#render/cuts/transition-sounds.ts';
import type { PlacedSfx } from '#shared/render/render-types.ts';
import { parentSegmentId } from '#timing/segment-transitions.ts';
import type { StageClip, StageSound } from '#ui/places/stage-parts.ts';
import { bodyMoment, piecesOf } from './body-clock.ts';
import { stageLevels } from './stage-levels.ts';

const FOLDER = '../../../../../assets/sfx/';
const URLS = import.meta.glob<string>('../../../../../assets/sfx/*.{ogg,wav}', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
});
/** The playhead is updated every 50 ms, so effects within this many seconds are scheduled on the audio clock. */
const AHEAD_SECONDS = 0.15;

export const sfxUrl = (sound: string): string => URLS[FOLDER + sfxFileName(sound)]!;

async function urlOf(sound: string): Promise<string> {
  if (!ownSfxFile(sound)) return sfxUrl(sound);
  const answer = await qxDesktop!.shorts.readBgm({ id: sound });
  if (!answer.ok) throw new Error('The sound is gone');
  return `data:${answer.mime};base64,${answer.audioBase64}`;
}

function planOf(clip: StageClip) {
  const { payload, map } = clip;
  const cuts = new Map(payload.candidate?.segments?.map((cut) => [cut.id, cut]));
  const pieces = piecesOf(clip).map((piece) => {
    const { transitionIn, transitionLength, transitionSound } = cuts.get(parentSegmentId(piece.id)) ?? {};
    return { ...piece, transitionIn, transitionLength, transitionSound };
  });
  const speed = map.playbackSpeed;
  const cues = placeSfxCues(
    withTransitionSounds(payload.sfx, pieces),
    pieces,
    speed,
    map.durationSeconds / speed,
  );
  return { payload, map, pieces, cues };
}

/** Every edit creates all effects again. Those with the same key continue playing. */
const keyOf = ({ sound, atSeconds }: PlacedSfx) => `${sound} ${atSeconds}`;

export function createSoundEffects(): StageSound {
  let context: AudioContext | null = null;
  const buffers = new Map<string, AudioBuffer | null>();
  const started = new Map<string, AudioBufferSourceNode>();
  let plan: ReturnType<typeof planOf> | null = null;
  let jumps = -1;

  const load = async (sound: string) => {
    if (buffers.has(sound)) return;
    buffers.set(sound, null);
    context ??= new AudioContext();
    try {
      const file = await fetch(await urlOf(sound));
      buffers.set(sound, await context.decodeAudioData(await file.arrayBuffer()));
    } catch {
      // After an error, the next edit loads the sound again.
      buffers.delete(sound);
    }
  };
  const hush = () => {
    for (const node of started.values()) node.stop();
    started.clear();
  };

  return {
    follow(clip, head) {
      if (plan?.payload !== clip.payload || plan.map !== clip.map) {
        plan = planOf(clip);
        for (const { sound } of plan.cues) void load(sound);
      }
      if (!head.playing || head.jumps !== jumps) hush();
      jumps = head.jumps;
      if (!head.playing || !context) return;
      if (context.state === 'suspended') void context.resume();

      const now = bodyMoment(plan.pieces, plan.map, head)?.seconds;
      if (now === undefined) return;
      for (const cue of plan.cues) {
        const buffer = buffers.get(cue.sound);
        const wait = cue.atSeconds - now;
        if (!buffer || wait > AHEAD_SECONDS || -wait >= buffer.duration || started.has(keyOf(cue))) continue;
        const node = new AudioBufferSourceNode(context, { buffer });
        node
          .connect(new GainNode(context, { gain: cue.volume * stageLevels(clip.payload).effects }))
          .connect(context.destination);
        node.start(context.currentTime + Math.max(0, wait), Math.max(0, -wait));
        started.set(keyOf(cue), node);
      }
    },
    end() {
      hush();
      void context?.close();
    },
  };
}
