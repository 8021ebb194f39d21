import { execFileSync } from 'node:child_process';
import { copyFile, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { writeToyModel } from '../../../test/fixtures/toy-whisper-model.mjs';
import { posixTest } from '../../../test/posix.ts';
import {
  appendPreview,
  buildWhisperArgs,
  extractWav,
  parseWhisperSegmentLine,
  resolveWhisperBinary,
  runProcess,
  runWhisper,
  stopAllChildren,
  type WhisperRun,
} from './whisper-runner.ts';
import { hasDtwTimings, parseWhisperJson } from './whisper-transcript.ts';

let dir: string;
let run: WhisperRun;

beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), '받아쓰기 '));
  const wavPath = join(dir, 'audio.wav');
  const tone = ['-f', 'lavfi', '-i', 'sine=duration=35:sample_rate=16000', '-c:a', 'pcm_s16le'];
  execFileSync('ffmpeg', ['-v', 'error', ...tone, wavPath]);
  const modelPath = join(dir, 'ggml-large-v3-turbo.bin');
  writeToyModel(modelPath, ['안녕하세요.', '오늘은 자막을 시험합니다.']);
  const places = { resourcesPath: '', isPackaged: false, devBinDir: '.qx-bin' };
  const binPath = resolveWhisperBinary({ ...places, platform: process.platform });
  // More threads would only slow down such a small model.
  run = { binPath, modelPath, wavPath, outBase: join(dir, 'heard'), threads: 2 };
});
afterAll(() => rm(dir, { recursive: true }));

/** Makes a program that replaces whisper-cli, for cases that can't be caused with the real one. */
async function standIn(script: string): Promise<string> {
  const path = join(dir, 'stand-in');
  await writeFile(path, `#!/usr/bin/env node\nconst args = process.argv.slice(2);\n${script}`, {
    mode: 0o755,
  });
  return path;
}

const heardBy = async (jsonPath: string) => {
  const json = await readFile(jsonPath, 'utf8');
  return { aligned: hasDtwTimings(json), ...parseWhisperJson(json) };
};

test('whisper-cli hears word by word, with aligned times, progress and the text so far', async () => {
  const percents: number[] = [];
  const previews: string[] = [];
  const result = await runWhisper({
    ...run,
    dtw: true,
    maxContext: 0,
    onProgress: (percent) => percents.push(percent),
    onPreview: (text) => previews.push(text),
  });
  if (!result.ok) throw new Error(result.stderrTail);
  const { aligned, language, words } = await heardBy(result.jsonPath);
  expect({ aligned, language }).toEqual({ aligned: true, language: 'ko' });
  // The second window of 30 seconds repeats the text of the first.
  expect(words.map(({ text }) => text)).toEqual([
    ...['안녕하세요.', '오늘은', '자막을', '시험합니다.'],
    ...['안녕하세요.', '오늘은', '자막을', '시험합니다.'],
  ]);
  expect(words[1]!.start).toBeCloseTo(1.22, 1);
  expect(words[5]!.start).toBeCloseTo(31.22, 1);
  expect(percents.at(-1)).toBe(100);
  expect(percents).toEqual([...new Set(percents)]);
  expect(previews.at(-1)).toContain('안녕하세요. 오늘은 자막을 시험합니다.');
  expect(result.timings.totalMs).toBeGreaterThan(0);
});

test('a model that refuses the alignment is heard without it', async () => {
  const modelPath = join(dir, 'ggml-small.bin');
  await copyFile(run.modelPath, modelPath);
  const result = await runWhisper({ ...run, modelPath, dtw: true });
  if (!result.ok) throw new Error(result.stderrTail);
  expect(await heardBy(result.jsonPath)).toMatchObject({ aligned: false, words: { length: 8 } });
});

test('success without a new transcript is a failure', async () => {
  await writeFile(`${run.outBase}.json`, '{"transcription":[]}');
  // whisper-cli exits with code 0 even for an unknown language or an unreadable sound.
  expect(await runWhisper({ ...run, language: 'xx' })).toMatchObject({ ok: false, reason: 'failed' });
  const noSound = await runWhisper({ ...run, wavPath: run.modelPath, dtw: true });
  expect(noSound).toMatchObject({ ok: false, reason: 'failed' });
});

posixTest('only a run that may have failed for the alignment is tried again', async () => {
  const counting = (failure: string) =>
    standIn(`require('fs').appendFileSync(${JSON.stringify(join(dir, 'calls'))}, args.includes('-dtw') ? 'D' : 'P');
      ${failure}`);
  const callsOf = async (failure: string) => {
    await rm(join(dir, 'calls'), { force: true });
    const result = await runWhisper({ ...run, binPath: await counting(failure), dtw: true });
    expect(result.ok).toBe(false);
    return readFile(join(dir, 'calls'), 'utf8');
  };
  const worked = `process.stderr.write('progress =  4'); process.stderr.write('0%\\n');`;
  expect(await callsOf('process.exit(3)')).toBe('DP');
  expect(
    await callsOf(`${worked} process.stderr.write('failed to allocate\\n'); process.exitCode = 1;`),
  ).toBe('D');
  expect(await callsOf(`${worked} process.stderr.write('unknown argument\\n'); process.exitCode = 1;`)).toBe(
    'DP',
  );
});

posixTest(
  'a stop is answered at once, or when the program is gone, even if it has to be killed',
  async () => {
    const binPath = await standIn(`process.on('SIGTERM', () => {}); process.stderr.write('progress = 5%\\n');
    setInterval(() => {}, 1000);`);
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const stopped = async (waitExit: boolean) => {
      const hand = new AbortController();
      const answer = vi.fn();
      await new Promise<void>((begun) => {
        const signal = hand.signal;
        void runWhisper({ ...run, binPath, waitExit, signal, onProgress: () => begun() }).then(answer);
      });
      hand.abort();
      await new Promise((later) => setImmediate(later));
      return answer;
    };
    const cancelled = [{ ok: false, reason: 'cancelled', stderrTail: expect.any(String) }];
    expect((await stopped(false)).mock.lastCall).toEqual(cancelled);
    const atTheEnd = await stopped(true);
    vi.advanceTimersByTime(2999);
    expect(stopAllChildren()).toBe(2);
    expect(atTheEnd).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1);
    vi.useRealTimers();
    await vi.waitFor(() => expect(atTheEnd.mock.lastCall).toEqual(cancelled), 5000);
    await vi.waitFor(() => expect(stopAllChildren()).toBe(0), 5000);
  },
);

test("a video's first sound is heard, in its place also when it begins after the picture", async () => {
  const late = join(dir, 'late.mp4');
  const picture = ['-f', 'lavfi', '-i', 'color=s=16x16:r=5:d=4'];
  const sound = ['-itsoffset', '1.5', '-f', 'lavfi', '-i', 'sine=d=2'];
  const other = ['-f', 'lavfi', '-i', 'sine=d=4,aformat=channel_layouts=4.0'];
  const all = ['-map', '0', '-map', '1', '-map', '2', '-disposition:a', 'default'];
  execFileSync('ffmpeg', ['-v', 'error', ...picture, ...sound, ...other, ...all, late]);
  const wav = await readFile(await extractWav('ffmpeg', late, join(dir, 'late.wav')));
  expect(wav.length / 32_000).toBeCloseTo(3.5, 1);
});

posixTest('a failed program tells its name, its code and what it said', async () => {
  const path = await standIn(`process.stderr.write('No space left on device'); process.exitCode = 1;`);
  await expect(runProcess(path, [])).rejects.toThrow('stand-in 가 1 로 끝났다: No space left on device');
  await expect(runProcess(join(dir, 'missing'), [])).rejects.toThrow('ENOENT');
  await expect(runProcess(path, [], { signal: AbortSignal.abort() })).rejects.toMatchObject({
    reason: 'cancelled',
  });
});

test('the arguments fit what is asked', () => {
  const base = { ...run, modelPath: '/none/ggml-small.bin', language: 'ko', threads: 8 };
  const contextOf = (more: object) => {
    const args = buildWhisperArgs({ ...base, ...more });
    return [args.includes('--carry-initial-prompt'), args[args.indexOf('-mc') + 1]];
  };
  // Without the model's vocabulary each character counts as a token.
  expect(contextOf({ carryPrompt: true, prompt: '카카오톡', maxContext: 0 })).toEqual([true, '5']);
  expect(contextOf({ carryPrompt: true, prompt: '가'.repeat(300) })).toEqual([true, '224']);
  expect(contextOf({ carryPrompt: true, prompt: '', maxContext: 0 })).toEqual([false, '0']);
  expect(buildWhisperArgs(base)).not.toContain('-mc');
  expect(buildWhisperArgs({ ...base, dtwPreset: 'small' }).join(' ')).toContain('-nfa -dtw small');
});

test('the text so far keeps its end and no torn word', () => {
  expect(parseWhisperSegmentLine('[00:01:02.500 --> 00:01:03.000]   막을')).toEqual({
    start: 62.5,
    text: '  막을',
  });
  expect(parseWhisperSegmentLine('whisper_init')).toBeNull();
  const long = appendPreview('가나다라 '.repeat(25), ' 끝');
  expect(long).toMatch(/^가나다라 .* 끝$/);
  expect(long.length).toBeLessThanOrEqual(120);
  expect(appendPreview('', '가'.repeat(130))).toHaveLength(120);
});
