// Checks that captions with estimated times are moved to the spoken words before the film is made.
import { execFileSync, spawnSync } from 'node:child_process';
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { toneModels, writeToneSpeech } from '#captions/align/testing/tone-speech.ts';
import { startModelHost } from '#kit/models/testing/model-host.ts';
import { transcriptOf } from '#shared/testing/sample-project.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { openEditor } from './sea-editor.ts';

const SAID = [
  { text: '가나다라마바사아.', start: 1.3 },
  { text: '아사바마라다나가.', start: 4.5 },
  { text: '사아가.', start: 8.2 },
];
const EARLY_SECONDS = 0.6;

/** Returns the seconds at which the picture of a black film changes, and those at which its sound begins. */
function onsetsOf(film: string) {
  const filters = ['-vf', 'mpdecimate=hi=4000:lo=4000,showinfo', '-af', 'silencedetect=d=0.05:n=-30dB'];
  const log = String(spawnSync('ffmpeg', ['-i', film, ...filters, '-f', 'null', '-']).stderr);
  const read = (pattern: RegExp) => [...log.matchAll(pattern)].map(([, at]) => Number(at));
  return { shown: read(/pts_time:([\d.]+)/g), heard: read(/silence_end: ([\d.]+)/g).slice(0, 2) };
}

/**
 * Replaces ffmpeg by a script that delivers the aligner's sound from a given second on only once the file "go-SECOND"
 * exists.
 */
function writeGatedFfmpeg(folder: string): void {
  const real = String(execFileSync('sh', ['-c', 'command -v ffmpeg'])).trim();
  const script = `#!/bin/sh
case "$*" in "-hide_banner -loglevel error -ss "*" f32le "*)
  while [ -e "$0" ] && [ ! -e "${folder}/go-\${5%.*}" ]; do sleep 0.05; done
esac
exec "${real}" "$@"`;
  writeFileSync(join(folder, 'ffmpeg'), script, { mode: 0o755 });
}

test('the model is fetched at a press, and a film that is asked for at once waits for its word times', async () => {
  const folder = newFolder('timing');
  const saved = join(folder, 'saved');
  const host = await startModelHost(toneModels(), folder);
  onTestFinished(host.close);
  writeGatedFfmpeg(folder);
  const env = {
    QX_BIN_DIR: folder,
    QX_DEV_MODELS: host.file,
    QX_PRECISION_TOTAL_MEMORY_BYTES: String(2 ** 34),
  };
  const app = await startApp({ args: [`--qx-smoke-output-dir=${saved}`], env });
  const { sees, press, picture } = handsOn(app);

  const transcript = transcriptOf(...SAID.map(({ text }) => text));
  for (const [index, { text, start }] of SAID.entries()) {
    const guess = { start: start - EARLY_SECONDS, end: start - EARLY_SECONDS + (text.length - 1) * 0.2 };
    Object.assign(transcript.words[index]!, guess);
    Object.assign(transcript.sentences[index]!, guess);
  }
  await openEditor(
    app,
    writeToneSpeech(join(folder, 'talk.mp4'), SAID, 10),
    { type: 'set-transcript', transcript },
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '바다',
      segments: [{ id: 'a', sourceStart: 0.5, sourceEnd: 5.8 }],
    },
  );
  await sizeWindow(app);
  await press('자막', 'tab');
  await sees('약 1.3GB');
  expect(host.requests).toEqual([]);
  host.fault = 'wrong';
  await press('파일 받기');
  await sees('받은 파일이 온전하지 않아 지웠어요');
  await picture('wrong digest');
  host.fault = null;
  await press('파일 받기');
  await sees('자막을 말에 딱 맞추는 중');
  await press('멈추기');
  await picture('stopped');
  await press('이어서 맞추기');
  await sees('자막을 말에 딱 맞추는 중');

  await press('다르게 내보내기');
  await app.page.locator('::-p-text(작은 영상으로 미리보기)').click();
  await sees('아직 자막을 말에 맞추고 있어요');
  await picture('question');
  await press('기다리기');

  await press('영상 만들기');
  await sees('자막을 말에 맞추고 나서 시작해요');
  await picture('waiting');
  writeFileSync(join(folder, 'go-0'), '');
  await sees('영상을 다 만들었어요');
  const { shown, heard } = onsetsOf(join(saved, readdirSync(saved).find((name) => name.endsWith('.mp4'))!));
  // The first caption begins with the film, since its word follows at once.
  expect(heard[0]).toBeLessThan(0.3);
  expect(Math.min(...shown.map((change) => Math.abs(change - heard[1]!)))).toBeLessThan(0.04);

  // The film is finished although the last word was never aligned, since its sound is still held back.
  await sees('나머지 자막도 말에 맞추는 중');
  await app.quit();
});
