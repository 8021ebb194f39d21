import { expect, test } from 'vitest';
import { ffmpeg } from '#render/testing/flash-and-beep.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import { segmentAudioFilter } from '#timing/segment-timing.ts';
import { buildAudioFadeFilter, buildAudioFilterChain, buildSourceVolumeFilter } from './audio-graph.ts';

const plain = { voiceEnhancement: 'off' } as const;
const music = { volume: 0.18, fade: true, ducking: true };

test('a feature that is off adds nothing, and enhancement is on unless it is switched off', () => {
  const bare = '[0:a]asetpts=PTS-STARTPTS[a]';
  expect(buildAudioFilterChain(12, null, null, null, 1, plain)).toBe(bare);
  // Music that was selected but has no file counts as no music.
  expect(buildAudioFilterChain(12, music, null, null, 1, plain)).toBe(bare);
  expect(buildAudioFilterChain(12, null, null, null, 1, {})).toBe(
    '[0:a]asetpts=PTS-STARTPTS,highpass=f=80,loudnorm=I=-16:TP=-1.5:LRA=11,alimiter=limit=0.95:level=0:latency=1[a]',
  );
});

test('music keeps its speed, ends with the body as played and gives way to the voice', () => {
  const body = { ...plain, speed: 1.25, fadeOut: true };
  expect(buildAudioFilterChain(30, music, 'song', null, 2, body).split(';')).toEqual([
    '[0:a]asetpts=PTS-STARTPTS,atempo=1.25,volume=1[a0]',
    `[1:a]atrim=0:24.00,asetpts=PTS-STARTPTS,${IN_STEREO},volume=0.180,afade=t=in:st=0:d=2.00,afade=t=out:st=22.00:d=2.00[bgmraw]`,
    '[a0]asplit=2[a0mixraw][a0duckraw]',
    '[a0mixraw]apad=pad_dur=5[a0mix]',
    '[a0duckraw]apad=pad_dur=5[a0duck]',
    '[bgmraw]apad=pad_dur=5[bgmpad]',
    '[bgmpad][a0duck]sidechaincompress=threshold=0.025:ratio=1.4:attack=35:release=450[bgm]',
    '[a0mix][bgm]amix=inputs=2:duration=first:dropout_transition=0:normalize=0,alimiter=limit=0.95:level=0:latency=1,afade=t=out:st=23.30:d=0.70[a]',
  ]);
});

test('narration is mixed over everything, fades and music included, and lowers the source', () => {
  const narration = { from: 2.345, volume: 0.8 };
  const chain = buildAudioFilterChain(
    30,
    { ...music, fade: false, ducking: false },
    'song',
    narration,
    2,
    plain,
  );
  expect(chain.split(';').toSpliced(2, 1)).toEqual([
    '[0:a]asetpts=PTS-STARTPTS,volume=1,apad=pad_dur=5[aown]',
    '[aown][narrkey]sidechaincompress=threshold=0.025:ratio=4:attack=35:release=1000[a0]',
    '[a0]apad=pad_dur=5[a0pad]',
    '[a0pad][bgmraw]amix=inputs=2:duration=first:dropout_transition=0:normalize=0,alimiter=limit=0.95:level=0:latency=1[amain]',
    `[2:a]atrim=0:30.00,asetpts=PTS-STARTPTS,${IN_STEREO},volume=0.800,adelay=2345|2345,apad=whole_dur=30.00,asplit=2[narr][narrkeyraw]`,
    '[narrkeyraw]apad=pad_dur=5[narrkey]',
    '[amain]apad=pad_dur=5[amainpad]',
    '[amainpad][narr]amix=inputs=2:duration=first:dropout_transition=0:normalize=0,alimiter=limit=0.95:level=0:latency=1[a]',
  ]);
});

test('short bodies still fade, and levels stay in their range', () => {
  expect(buildAudioFadeFilter(0.6, { fadeOut: true })).toBe(',afade=t=out:st=0.35:d=0.25');
  // The last word is never faded.
  expect(buildAudioFadeFilter(9, { fadeOut: true, endRest: 0.3 })).toBe(',afade=t=out:st=8.70:d=0.30');
  expect(buildAudioFadeFilter(9, { fadeOut: true, endRest: 0 })).toBe('');
  expect(buildAudioFadeFilter(0.2, { fadeIn: true, fadeOut: true })).toBe(
    ',afade=t=in:st=0:d=0.28,afade=t=out:st=0.25:d=0.25',
  );
  expect([undefined, 1, 0, 1.23].map(buildSourceVolumeFilter)).toEqual([
    '',
    '',
    ',volume=0.000',
    ',volume=1.230,alimiter=limit=0.95:level=0:latency=1',
  ]);
});

test.each([
  ['a quiet room before the first word stays quiet', 0.001, 0.01],
  ['a quiet prayer before a song is as loud as speech elsewhere', 0.0028, 0.17],
])('%s', (_, quiet, heard) => {
  const sound = `aevalsrc='if(gt(t,4),0.02,${quiet})*sin(3000*t)':s=48000:c=stereo:d=8`;
  const graph = buildAudioFilterChain(8, null, null, null, 1, { lift: { gain: 7.5, pauseDecibels: 20 } });
  const output = ['-filter_complex', graph, '-map', '[a]', '-ar', '48000', '-f', 'f32le', '-'];
  const samples = new Float32Array(new Uint8Array(ffmpeg('-f', 'lavfi', '-i', sound, ...output)).buffer);
  const peakIn = (second: number) => Math.max(...samples.slice(second * 96_000, (second + 1) * 96_000));
  expect([1, 7].map(peakIn)).toEqual([expect.closeTo(heard, 2), expect.closeTo(0.17, 1)]);
});

test.each([
  ['narration', null, { from: 0, volume: 1 }],
  ['music', { volume: 1, fade: false, ducking: false }, null],
])('%s with one channel is as loud as its file', (_, bgm, narration) => {
  const graph = buildAudioFilterChain(2, bgm, bgm, narration, 1, plain);
  const inputs = ['anullsrc=r=48000:cl=stereo:d=2', "aevalsrc='0.5*sin(3000*t)':s=48000:d=2"];
  const sound = ffmpeg(
    ...inputs.flatMap((input) => ['-f', 'lavfi', '-i', input]),
    ...['-filter_complex', graph, '-map', '[a]', '-t', '1', '-f', 'f32le', '-'],
  );
  const samples = new Float32Array(new Uint8Array(sound).buffer);
  expect(Math.max(...samples.filter((_sample, at) => at % 2 === 0))).toBeCloseTo(0.5, 2);
  expect(Math.max(...samples.filter((_sample, at) => at % 2 === 1))).toBeCloseTo(0.5, 2);
});

test.each([
  ['one channel', 'mono|c0=0.5*c0', 0.5],
  ['surround sound with its voice in the centre', '5.1|FC=0.5*c0', 0.354],
  ['loud surround sound', '5.1|FC=c0|FL=c0|FR=c0', 1],
])('a cut with %s is as loud as a browser plays it', (_, channels, level) => {
  const voice = `aevalsrc='sin(3000*t)':s=48000:d=1,pan=${channels}`;
  const cut = ['-filter_complex', segmentAudioFilter(30, 30), '-map', '[sa]'];
  const sound = ffmpeg('-f', 'lavfi', '-i', voice, ...cut, '-f', 's16le', '-');
  const loudest = Math.max(...new Int16Array(new Uint8Array(sound).buffer));
  expect(loudest / 32_768).toBeCloseTo(level, 2);
});

test('the voice is heard at its time, however much is mixed with it', () => {
  const click = "aevalsrc='0.5*between(n,24000,24010)':s=48000:d=1";
  const silence = 'anullsrc=r=48000:cl=mono:d=1';
  const graph = buildAudioFilterChain(1, music, 'song', { from: 0, volume: 1 }, 2, plain);
  const inputs = [click, silence, silence].flatMap((sound) => ['-f', 'lavfi', '-i', sound]);
  const bytes = ffmpeg(...inputs, '-filter_complex', graph, '-map', '[a]', '-ac', '1', '-f', 's16le', '-');
  const samples = new Int16Array(new Uint8Array(bytes).buffer);
  expect(samples.findIndex((level) => Math.abs(level) > 3000)).toBe(24_000);
});
