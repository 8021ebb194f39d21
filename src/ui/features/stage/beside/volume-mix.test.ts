import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { buildAudioFilterChain, NARRATED } from '#audio/audio-graph.ts';
import { type AudioLevels, createLevelMeter, LEVEL_STEP_SECONDS } from '#audio/level-curve.ts';
import { duckingGain, voiceLift } from '#audio/music-level.ts';
import { stageVolumeMix } from './volume-mix.ts';

/**
 * Each sound has its own pitch, so that its volume can be measured in the exported mix. It pulsates 120 times per second,
 * like a voice.
 */
const tone = (hertz: number, volume: number) => {
  const waves = [0, 120, 240].map((higher) => `sin(2*PI*${hertz + higher}*t)`);
  const channel = `${volume / 2}*(${waves.join('+')})`;
  // The cuts of a film are joined with two channels.
  return `aevalsrc='${channel}|${channel}':s=48000:d=12`;
};
const samplesOf = (format: string, args: string[]) =>
  execFileSync(
    'ffmpeg',
    ['-v', 'error', ...args, '-t', '12', '-ar', '48000', '-ac', '1', '-f', format, '-'],
    { maxBuffer: 2 ** 23 },
  );

/** Returns the volume of the tone in the seventh second. */
function volumeOf(hertz: number, samples: Float32Array): number {
  let [sine, cosine] = [0, 0];
  for (const [at, sample] of samples.subarray(6 * 48000, 7 * 48000).entries()) {
    const turn = (2 * Math.PI * hertz * at) / 48000;
    sine += sample * Math.sin(turn);
    cosine += sample * Math.cos(turn);
  }
  return Math.hypot(sine, cosine) / 24000;
}

test('speech, music and narration stand to each other as in the film, within 1 dB', () => {
  // The recording is much too quiet, so the export amplifies it.
  const volumes = [0.03, 0.2, 0.2] as const;
  const inputs = [1000, 300, 2000].flatMap((hertz, at) => ['-f', 'lavfi', '-i', tone(hertz, volumes[at]!)]);
  const bgm = { volume: 0.3, fade: false, ducking: false };
  const graph = buildAudioFilterChain(12, bgm, 'music', { from: 0, volume: 0.8 }, 2, { sourceVolume: 0.9 });
  const bytes = samplesOf('f32le', [...inputs, '-filter_complex', graph, '-map', '[a]']);
  const film = new Float32Array(Uint8Array.from(bytes).buffer);

  const [curve, narrated] = [inputs.slice(0, 4), inputs.slice(8)].map((input) => {
    const meter = createLevelMeter();
    meter.add(samplesOf('s16le', input));
    return { step: LEVEL_STEP_SECONDS, levels: meter.end() };
  }) as [AudioLevels, AudioLevels];
  const lift = voiceLift(curve, [{ sourceStartSeconds: 0, sourceEndSeconds: 12 }]);
  const stage = stageVolumeMix({ bgmVolume: 0.3, narrationVolume: 0.8, sourceVolume: 0.9, lift });

  const voice = stage.voice * duckingGain(narrated, 6.5, 0.8, NARRATED);

  const overVoice = (other: number, voice: number) => 20 * Math.log10(other / voice);
  const spoken = volumeOf(1000, film);
  for (const [hertz, played] of [
    [300, stage.bgm],
    [2000, stage.narration],
  ] as const) {
    const apart =
      overVoice(volumeOf(hertz, film), spoken) - overVoice(played * volumes[1], voice * volumes[0]);
    expect(Math.abs(apart), `${hertz} Hz`).toBeLessThan(1);
  }
  expect(Math.max(stage.voice, stage.bgm, stage.narration)).toBeLessThanOrEqual(1);
});

test('nothing is turned up because something else is turned down', () => {
  expect(stageVolumeMix({ bgmVolume: 0.2, sourceVolume: 0 })).toMatchObject({ voice: 0, bgm: 0.2 });
});
