/*
 * Measures small generated files with the real ffmpeg and checks what is returned, what is stored
 * beside each source and when a measurement is repeated. The files lie in one temporary directory
 * that lasts for the whole run, so stored results carry over from test to test. A test that needs
 * an unmeasured source therefore copies `talk.wav` to a new name. Each call of `measures` starts
 * with an empty memory, like a restarted program, and finds only what is on disk.
 */
import { execFileSync } from 'node:child_process';
import { copyFile, mkdtemp, readFile, rm, utimes } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { parseSilenceLog } from '#timing/silence-map.ts';
import { createSoundMeasures } from './sound-measures.ts';

let dir: string;
const at = (name: string) => join(dir, name);
const kept = (name: string) => readFile(at(name), 'utf8').catch(() => null);
/**
 * The first argument is the generated source, because it directly follows `-i`. Later ones can add
 * inputs and name files relative to `dir`.
 */
const ffmpeg = (...args: string[]) =>
  execFileSync('ffmpeg', ['-nostdin', '-v', 'error', '-y', '-f', 'lavfi', '-i', ...args], { cwd: dir });

/** Makes the functions that measure sound. `find` counts how often they requested ffmpeg. */
function measures(ffmpegAt = 'ffmpeg') {
  // The probe below doesn't use this path, so it can still tell whether a file has sound when
  // `ffmpegAt` leads nowhere.
  const find = vi.fn(() => ffmpegAt);
  const { sourceMediaInfo } = createMediaProbe((program) => program);
  return { find, ...createSoundMeasures({ resolveMediaBinary: find, sourceMediaInfo }) };
}

beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), 'sound-'));
  // Alternates between a second of tone at -20 dB and a second of silence.
  ffmpeg('aevalsrc=0.1414*sin(2*PI*300*t)*lt(mod(t\\,2)\\,1):s=44100:d=4', 'talk.wav');
  ffmpeg('color=s=16x16:r=5:d=1', 'mute.mp4');
  vi.spyOn(console, 'info').mockImplementation(() => {});
});
afterAll(() => rm(dir, { recursive: true }));

test('reads the pauses and the loudness of a source once, and keeps them beside it', async () => {
  const { find, ensureSilenceMap, ensureAudioLevels } = measures();
  // All three share one measurement. The first call starts it with its length of 4 s, and the
  // length of later calls is ignored. The queued call skips the queue because the path is already
  // known.
  const [map, same, forPage] = await Promise.all([
    ensureSilenceMap(at('talk.wav'), 4),
    ensureSilenceMap(at('talk.wav')),
    ensureSilenceMap(at('talk.wav'), null, { queued: true }),
  ]);
  const edges = map.flatMap(({ startSeconds, endSeconds }) => [startSeconds, endSeconds]);
  // Rounds to steps of 0.05 s, since the detected edges aren't exact.
  expect(edges.map((edge) => Math.round(edge * 20) / 20)).toEqual([1, 2, 3, 4]);
  expect([same, forPage, JSON.parse((await kept('talk.wav.silence.json'))!)]).toEqual([map, map, map]);

  const levels = await ensureAudioLevels(at('talk.wav'));
  // 120 values for 4 s are 30 per second, so 15, 45 and 75 are the middles of a tone, a pause and
  // a tone.
  expect(levels).toHaveLength(120);
  expect([levels[15], levels[45], levels[75]]).toEqual([0.75, 0, 0.75]);
  // Once for the pauses and once for the levels.
  expect(find).toHaveBeenCalledTimes(2);

  const later = measures();
  expect(await later.ensureSilenceMap(at('talk.wav'))).toEqual(map);
  expect(later.find).not.toHaveBeenCalled();
  // A stored result that is older than its source is ignored, so this date forces a new
  // measurement.
  await utimes(at('talk.wav.silence.json'), 1, 1);
  await measures().ensureSilenceMap(at('talk.wav'), 4);
  expect(JSON.parse((await kept('talk.wav.silence.json'))!)).toEqual(map);
});

test('counts from the start of the film where the sound begins late', async () => {
  // `-itsoffset` applies to the input after it, so the sound runs from 2 to 6 s of the film.
  const late = ['-itsoffset', '2', '-i', 'talk.wav', '-map', '0:v', '-map', '1:a', 'late.mp4'];
  ffmpeg('color=s=16x16:r=5:d=6', ...late);
  const { ensureSilenceMap, ensureAudioLevels } = measures();
  const [lead] = await ensureSilenceMap(at('late.mp4'), 6);
  // The missing sound at the start counts as a pause from 0 to 2 s. Without that filling, all
  // times would be 2 s too early.
  expect([lead?.startSeconds, Math.round(lead!.endSeconds * 10)]).toEqual([0, 20]);
  const levels = await ensureAudioLevels(at('late.mp4'));
  expect([levels[15], levels[75], levels[105]]).toEqual([0, 0.75, 0]);
});

test('a failure is empty for this run only, a source without sound for good', async () => {
  await copyFile(at('talk.wav'), at('copy.wav'));
  const broken = measures(at('no-ffmpeg'));
  expect(await broken.ensureSilenceMap(at('copy.wav'))).toEqual([]);
  expect(await broken.ensureAudioLevels(at('copy.wav'))).toEqual([]);
  // Had the empty lists been stored, the working ffmpeg below would never be asked.
  expect([await kept('copy.wav.silence.json'), await kept('copy.wav.levels.json')]).toEqual([null, null]);
  expect(await measures().ensureSilenceMap(at('copy.wav'), 4)).toHaveLength(2);

  expect(await measures().ensureSilenceMap(at('mute.mp4'))).toEqual([]);
  // Here measuring fails too, but the probe finds no sound, so the empty list is a lasting result.
  expect(await kept('mute.mp4.silence.json')).toBe('[]');
  expect(await measures().ensureSilenceMap(at('missing.mp4'))).toEqual([]);
});

test('a render does not wait behind the sources that the page asked about', async () => {
  const names = ['first.wav', 'second.wav', 'third.wav'];
  for (const name of names) await copyFile(at('talk.wav'), at(name));
  const { ensureSilenceMap } = measures();
  const order: string[] = [];
  const ask = (name: string, queued: boolean) =>
    ensureSilenceMap(at(name), 4, { queued }).then(() => order.push(queued ? name : 'render'));
  // The render must be asked last, when the page's requests are already queued. It asks for the
  // source at the end of that queue, which isn't being measured yet.
  await Promise.all([...names.map((name) => ask(name, true)), ask('third.wav', false)]);
  // The first source is measured at the same time as the render and may finish earlier, so only
  // the second one is compared.
  expect(order.indexOf('render')).toBeLessThan(order.indexOf('second.wav'));
});

test('reads logs with open, doubled and empty pauses', () => {
  // The first end has no start and is ignored. The start before zero becomes 0, and of two starts
  // in a row the later one counts.
  const log = [
    '[silencedetect @ 0x1] silence_end: 0.5 | silence_duration: 0.5',
    '[silencedetect @ 0x1] silence_start: -0.01',
    '[silencedetect @ 0x1] silence_end: 0.8 | silence_duration: 0.81\r',
    '[silencedetect @ 0x1] silence_start: 1',
    '[silencedetect @ 0x1] silence_start: 1.5',
    '[silencedetect @ 0x1] silence_end: 2.25 | silence_duration: 0.75',
    '[silencedetect @ 0x1] silence_start: 9.5',
  ].join('\n');
  const closed = [
    { startSeconds: 0, endSeconds: 0.8 },
    { startSeconds: 1.5, endSeconds: 2.25 },
  ];
  expect(parseSilenceLog(log, 10)).toEqual([...closed, { startSeconds: 9.5, endSeconds: 10 }]);
  // The last pause never ends. It is dropped if the length is unknown or, like 9, lies before its
  // start at 9.5.
  expect([parseSilenceLog(log, 9), parseSilenceLog(log)]).toEqual([closed, closed]);
});
