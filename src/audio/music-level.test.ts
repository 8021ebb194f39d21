import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { buildBgmAudioFilter, musicLevel } from './audio-graph.ts';
import { type AudioLevels, createLevelMeter, LEVEL_STEP_SECONDS } from './level-curve.ts';
import { duckingGain, fadeGain, isMusicAlone, startPause, voiceLift } from './music-level.ts';

/** Harmonics whose sum pulsates 120 times per second, like those of a voice. Joined cuts have two channels. */
const CHANNEL = '0.1*(sin(2*PI*240*t)+sin(2*PI*360*t)+sin(2*PI*480*t))*between(t,3,5)';
const VOICE = `aevalsrc='${CHANNEL}|${CHANNEL}':s=48000:d=10`;
const MUSIC = "aevalsrc='0.5*sin(2*PI*6000*t)':s=48000:d=10";
const ffmpeg = (...args: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', VOICE, ...args, '-ac', '1', '-'], {
    maxBuffer: 2 ** 23,
  });

test('the stage fades and ducks the music as the film does, within 2 dB', () => {
  const meter = createLevelMeter();
  meter.add(ffmpeg('-f', 's16le'));
  const curve = { step: LEVEL_STEP_SECONDS, levels: meter.end() };
  const mix = buildBgmAudioFilter(
    1,
    10,
    { volume: 0.3, fade: true, ducking: true },
    { voiceEnhancement: 'off' },
  );
  const graph = `${mix};[a]pan=mono|c0=FL,highpass=2000,highpass=2000,highpass=2000[music]`;
  const bytes = ffmpeg(
    '-f',
    'lavfi',
    '-i',
    MUSIC,
    '-filter_complex',
    graph,
    '-map',
    '[music]',
    '-f',
    'f32le',
  );
  const samples = new Float32Array(Uint8Array.from(bytes).buffer);

  // The times are during the fade-in, without the voice, with it, while the music recovers, without the voice again,
  // and during the fade-out.
  for (const at of [0.5, 2.5, 4, 5.2, 7, 9]) {
    const film = Math.max(...samples.subarray(at * 48000, at * 48000 + 480)) / (0.5 * 0.3);
    const stage = fadeGain(at, 10, true) * duckingGain(curve, at, 1);
    expect(Math.abs(20 * Math.log10(stage / film)), `at ${at} s`).toBeLessThan(2);
  }
});

test('music that is heard alone is as loud as speech, and a source counts as silent only when it was measured', () => {
  const usual = { volume: 0.18 };
  expect([musicLevel(usual), musicLevel({ ...usual, isAlone: true })]).toEqual([0.18, 1.25]);
  const quietTalkAtTheEnd = { step: 0.5, levels: [0, 0, 0, 0, 0.02, 0.02] };
  const unmeasured = { step: 0.5, levels: [] };
  const narration = { path: '/voice.wav', volume: 1, from: 0 };
  const cases: [isAlone: boolean, from: number, levels: AudioLevels | null, payload?: RenderPayload][] = [
    [true, 0, quietTalkAtTheEnd],
    [false, 1, quietTalkAtTheEnd],
    [false, 0, unmeasured],
    [false, 0, null],
    [true, 1, quietTalkAtTheEnd, { sourceVolume: 0 }],
    [false, 0, quietTalkAtTheEnd, { sourceVolume: 0, narration }],
  ];
  for (const [isAlone, from, levels, payload] of cases) {
    const segments = [{ sourceStartSeconds: from, sourceEndSeconds: from + 2 }];
    const film = { candidate: { segments }, ...payload } as RenderPayload;
    expect(isMusicAlone(film, { hasAudio: true, levels })).toBe(isAlone);
  }
  expect(isMusicAlone({}, { hasAudio: false, levels: null })).toBe(true);
});

test('a single sentence counts as speech, and a cup that clinks now and then does not', () => {
  const segments = [{ sourceStartSeconds: 0, sourceEndSeconds: 40 }];
  const film = { candidate: { segments } } as RenderPayload;
  const isSpeech = (isHeard: (at: number) => boolean) => {
    const levels = { step: 0.1, levels: Array.from({ length: 400 }, (_, at) => (isHeard(at) ? 0.5 : 0)) };
    return [voiceLift(levels, segments) > 1, !isMusicAlone(film, { hasAudio: true, levels })];
  };
  expect([isSpeech((at) => at > 385), isSpeech((at) => at % 50 < 4)]).toEqual([
    [true, true],
    [false, false],
  ]);
});

test('the noise of a street before the first word counts as a pause where a quiet prayer does not', () => {
  const cuts = [{ sourceStartSeconds: 1, sourceEndSeconds: 9 }];
  const pause = (level: (at: number) => number) =>
    startPause({ step: 0.1, levels: Array.from({ length: 100 }, (_, at) => level(at)) }, cuts);
  expect(pause((at) => 0.3 + 0.02 * (at % 3))).toBeLessThan(17);
  expect(pause((at) => (at % 5 ? 0.4 : 0.1))).toBeGreaterThan(18);
});
