// Compares how loud the stage plays each sound of a clip with the sound of its film. The sounds are told apart by pitch.
import { mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { type AudioLevels, LEVEL_STEP_SECONDS } from '#audio/level-curve.ts';
import { captureProcessOutput, runProcess } from '#kit/process/run-process.ts';
import { mixBodySound } from '#render/encode/body-sound.ts';
import { GLOBAL_ARGS, PCM_ARGS } from '#render/encode/encode-args.ts';
import { bodyEffects, encodeSettingsFor } from '#render/encode/encode-settings.ts';
import { createFilmSound } from '#render/encode/film-sound.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { FAST_PREVIEW_RENDER_SIZE } from '#shared/limits.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Project } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { PlacedSfx, RenderPlan } from '#shared/render/render-types.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import { segmentFrameCounts } from '#timing/segment-timing.ts';
import { musicAt, voiceAt, volumesOf } from '#ui/features/stage/beside/volume-mix.ts';
import { stageFades } from '#ui/features/stage/picture/stage-plan.ts';
import { CLIP_ID } from './any-clip.ts';
import { type FilmWorld, PITCHES, SOUNDS, spokenAt } from './film-world.ts';

const RATE = 48000;
/** A window is long enough to tell two pitches apart. */
const WINDOW = 0.04 * RATE;
const STEP = 0.02 * RATE;
const OPTIONS = { renderSize: FAST_PREVIEW_RENDER_SIZE };

/** Decibels. Quieter sounds count as silent. */
const SILENT = -38;
/** Decibels by which stage and film may differ. The stage only estimates how one sound lowers another. */
const SAME = 2.5;
/** The loudness filter also counts the pauses, which are half of the speech here, and makes the words so much louder. */
const PAUSES_LOUDER = 2.3;
/** Decibels by which a sound that begins or ends changes within a step. */
const EDGE = 3;
/** Near such an edge a sound is spread over all pitches, and a changed speed shifts it a little. */
const NEAR_STEPS = 5;
/** Fewer differing steps don't count. */
const LEAST_STEPS = 3;

const decibels = (amplitude: number) => Math.max(SILENT, 20 * Math.log10(amplitude));
const levelsFrom = (levels: number[]): AudioLevels => ({ step: LEVEL_STEP_SECONDS, levels });
const isWithin = (seconds: number, from: number, length: number) =>
  from <= seconds && seconds < from + length;

/** Every pitch with its amplitude in each step. */
type Heard = Map<number, Float64Array>;
const ALL_PITCHES = Object.values(PITCHES).flat();

const HANN = Float64Array.from(
  { length: WINDOW },
  (_, at) => (1 - Math.cos((2 * Math.PI * (at + 0.5)) / WINDOW)) / WINDOW,
);

function heardIn(samples: Float32Array): Heard {
  const steps = Math.max(0, Math.floor((samples.length - WINDOW) / STEP) + 1);
  return new Map(
    ALL_PITCHES.map((hertz) => {
      const turn = (2 * Math.PI * hertz) / RATE;
      const [sine, cosine] = [Math.sin, Math.cos].map((wave) =>
        HANN.map((weight, at) => weight * wave(turn * at)),
      );
      const amplitudes = new Float64Array(steps).map((_, step) => {
        let [real, imaginary] = [0, 0];
        for (let at = 0; at < WINDOW; at += 1) {
          const sample = samples[step * STEP + at]!;
          real += sample * cosine![at]!;
          imaginary += sample * sine![at]!;
        }
        return 2 * Math.hypot(real, imaginary);
      });
      return [hertz, amplitudes];
    }),
  );
}

/** Mixes the sound of a film, and returns its two channels. */
async function filmChannels({ services, folder }: FilmWorld, payload: RenderPayload, plan: RenderPlan) {
  const sounds = createFilmSound(services);
  const settings = encodeSettingsFor(payload, {});
  const effects = bodyEffects({ payload, plan, frameRate: settings.frameRate, coverBackground: 'black' });
  const lengths = plan.segments.map(({ durationSeconds }) => durationSeconds);
  const frames = segmentFrameCounts(lengths, settings.frameRate);
  const tempDir = mkdtempSync(join(folder, 'sound-'));
  try {
    const sound = await sounds.graphOf(plan, effects, await sounds.chooseMusic(payload));
    const { path } = await mixBodySound(
      {
        ...services,
        runFfmpeg: (args) => runProcess('ffmpeg', [...GLOBAL_ARGS, ...args]),
      },
      { plan, settings, sound, soundArgs: PCM_ARGS, tempDir },
      { frames, seconds: plan.durationSeconds / plan.playbackSpeed },
      (work) => work(new AbortController().signal),
    );
    const chunks: Buffer[] = [];
    await captureProcessOutput('ffmpeg', ['-v', 'error', '-i', path, '-f', 'f32le', '-'], {
      onStdout: (chunk) => chunks.push(chunk),
    });
    const both = new Float32Array(Uint8Array.from(Buffer.concat(chunks)).buffer);
    return [0, 1].map((channel) =>
      Float32Array.from({ length: both.length / 2 }, (_, at) => both[2 * at + channel]!),
    );
  } finally {
    rmSync(tempDir, { recursive: true });
  }
}

/** Returns the amplitude of each pitch at a moment, as the stage plays it. */
async function stageSound(
  { services }: FilmWorld,
  payload: RenderPayload,
  { timeMap: map, endRestSeconds }: StageCaptions,
  effects: readonly PlacedSfx[],
) {
  const { hasAudio } = await services.probe.waveSourceInfo(payload.videoPath);
  const levels = hasAudio && levelsFrom(await services.ensureAudioLevels(payload.videoPath));
  const volumes = volumesOf(payload, { hasAudio, levels: levels || null });
  const fades = stageFades(payload, map, endRestSeconds);
  const filmSeconds = map.durationSeconds / map.playbackSpeed;
  const { narration } = payload;
  const narrated = levelsFrom(
    Array(Math.round(SOUNDS.narrationSeconds / LEVEL_STEP_SECONDS)).fill(SOUNDS.narrationLevel),
  );
  return (seconds: PlayedSeconds): Map<number, number> => {
    const joined = seconds * map.playbackSpeed;
    const span = map.spans.findLast(({ outputStart }) => outputStart <= joined) ?? map.spans[0]!;
    const sourceSeconds = span.sourceStart + (joined - span.outputStart) * (span.rate ?? 1);
    const moment = { seconds, sourceSeconds, filmSeconds, fades, spoken: levels || null, narrated };
    const isNarrated = narration && isWithin(seconds, narration.from, SOUNDS.narrationSeconds);
    const played = effects.filter(({ atSeconds }) => isWithin(seconds, atSeconds, SOUNDS.effectSeconds));
    const volume = {
      voice: hasAudio ? voiceAt(payload, volumes, moment) : 0,
      music: musicAt(payload, volumes, moment),
      narration: isNarrated ? volumes.narration : 0,
      effect: volumes.effects * played.reduce((sum, effect) => sum + effect.volume, 0),
    };
    const voice = spokenAt(payload.videoPath, sourceSeconds);
    // The stage lowers all sounds equally where one would be too loud for the page.
    const amplitude = (own: number, part: keyof typeof volume) => (own * volume[part]) / volumes.effects;
    return new Map([
      [voice.pitch, amplitude(voice.amplitude, 'voice')],
      [PITCHES.music, amplitude(SOUNDS.other, 'music')],
      [PITCHES.narration, amplitude(SOUNDS.other, 'narration')],
      [PITCHES.effect, amplitude(SOUNDS.other, 'effect')],
    ]);
  };
}

/** Levels in decibels of one pitch: those of the stage at each step, and those of the film's two channels. */
interface Compared {
  pitch: number;
  stage: number[];
  film: number[][];
}

/** Returns for each step whether no sound begins or ends near it. */
function areSteady(compared: readonly Compared[]): boolean[] {
  const steps = compared[0]!.stage;
  const edges = steps.map((_, at) =>
    compared.some(({ stage }) => at > 0 && Math.abs(stage[at]! - stage[at - 1]!) > EDGE),
  );
  return steps.map((_, at) => !edges.slice(Math.max(0, at - NEAR_STEPS), at + NEAR_STEPS + 2).includes(true));
}

/** Tells how the film's level of one pitch differs where no sound begins or ends. */
function levelDifference(
  { pitch, stage, film }: Compared,
  isSteady: readonly boolean[],
  louder: number,
): string[] {
  const isVoice = (PITCHES.voice as readonly number[]).includes(pitch);
  const differing = stage.flatMap((level, at) => {
    if (!isSteady[at]) return [];
    return film.flatMap((channel) => {
      if (at >= channel.length) return [];
      const expected = level > SILENT ? level + (isVoice ? louder : 0) : SILENT;
      const apart = Math.max(channel[at]!, SILENT) - expected;
      return Math.abs(apart) > SAME ? [{ at, apart }] : [];
    });
  });
  if (differing.length < LEAST_STEPS) return [];
  const worst = differing.reduce((one, other) => (Math.abs(other.apart) > Math.abs(one.apart) ? other : one));
  const second = ((worst.at * STEP + WINDOW / 2) / RATE).toFixed(2);
  return [`the film plays ${pitch} Hz ${worst.apart.toFixed(1)} dB louder than the stage at ${second} s`];
}

/** Compares a film's sound with what the stage plays. */
export async function soundDifferences(world: FilmWorld, project: Project): Promise<string[]> {
  const payload = readPayload(structuredClone(buildPayload(project, CLIP_ID)));
  const plan = await world.services.createShortsRenderPlan(payload, OPTIONS);
  if (!(plan.durationSeconds > 0)) return [];
  const captions = await world.computeStageCaptions(payload);
  const stageAt = await stageSound(world, payload, captions, plan.sfx);
  const channels = (await filmChannels(world, payload, plan)).map(heardIn);
  const steps = channels[0]!.get(PITCHES.music)!.length;
  // A sound that would begin right after the end is already heard in the last step.
  const stage = Array.from({ length: steps + NEAR_STEPS }, (_, at) =>
    stageAt((at * STEP + WINDOW / 2) / RATE),
  );
  const compared = ALL_PITCHES.map((pitch) => ({
    pitch,
    stage: stage.map((heard) => decibels(heard.get(pitch) ?? 0)),
    film: channels.map((channel) => Array.from(channel.get(pitch)!, decibels)),
  }));
  const isSteady = areSteady(compared);
  const louder = payload.audio?.voiceEnhancement === 'off' ? 0 : PAUSES_LOUDER;
  return compared.flatMap((each) => levelDifference(each, isSteady, louder));
}
