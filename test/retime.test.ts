// Drafts are posted without a check by the user, so their films must not use estimated word times.
import { execFileSync } from 'node:child_process';
import { cpSync, readFileSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { accountTag } from '#channel/drafts/account-day.ts';
import { clipDigest } from '#shared/project/clip-digest.ts';
import { transcriptOf } from '#shared/testing/sample-project.ts';
import { writeClockSound } from '#transcribe/testing/hearing-rig.ts';
import { WHISPER_MODELS } from '#transcribe/whisper/whisper-models.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder } from './harness.ts';
import { openEditor, storedProject } from './sea-editor.ts';
import { signIn, startAgainst } from './sign-in.ts';

const LATE_SECONDS = 0.6;

test("a draft's film waits until its speech was heard again", async () => {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const folder = newFolder('retime');
  const at = (name: string) => join(folder, name);
  await writeClockSound(at('clock.wav'), 10);
  const inputs = ['-f', 'lavfi', '-i', 'color=black:s=160x90:r=10:d=10', '-i', at('clock.wav')];
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, '-c:a', 'flac', at('talk.mkv')]);
  const transcript = transcriptOf('오늘 바다에 왔어요.', '파도가 아주 높아요.', '내일 또 올게요.');
  const words = transcript.words.map(({ text, start }) => ({ text, at: start + LATE_SECONDS }));
  // A build uses the whisper-cli in the folder next to it.
  cpSync('build', at('build'), { recursive: true, filter: (path) => path !== join('build', 'assets') });
  symlinkSync(resolve('build', 'assets'), at('build/assets'));
  symlinkSync(resolve('node_modules'), at('node_modules'));
  cpSync('test/fixtures/clock-whisper.cjs', at('.qx-bin/whisper-cli'));
  writeFileSync(at('.qx-bin/speech.json'), JSON.stringify({ words, waiting: ['timing', 'ahead-1'] }));
  for (const { fileName, sizeBytes } of Object.values(WHISPER_MODELS)) {
    writeFileSync(at(fileName), '');
    truncateSync(at(fileName), sizeBytes);
  }

  const app = await startAgainst(standIn, {
    buildDir: at('build'),
    args: [`--qx-smoke-output-dir=${at('saved')}`],
    env: { QX_WHISPER_MODEL_DIR: folder },
  });
  const { sees, press, picture } = handsOn(app);
  await signIn(app, standIn);
  const channel = standIn.social.connect('youtube');
  const acct = accountTag(standIn.accounts.of('user@stand-in.test').id);
  const rows = [{ acct, videoId: 'newVideo001', state: 'made', projectId: 'project', viewed: true }];
  writeFileSync(join(app.userDataDir, 'auto-draft.json'), JSON.stringify({ rows }));
  await openEditor(
    app,
    at('talk.mkv'),
    { type: 'set-transcript', transcript: { ...transcript, provider: 'gemini' } },
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '파도',
      segments: [{ id: 'a', sourceStart: 3, sourceEnd: 5.9 }],
    },
    { type: 'set-design', clipId: 'clip', design: { renderQuality: 'hd', silenceTrimMode: 'off' } },
  );
  await sizeWindow(app);
  await sees('자막을 말에 맞추는 중');
  await picture('hearing');

  await press('예약 올리기');
  await sees('올릴 곳을 골라 주세요');
  await app.page.select('select[aria-label="올릴 곳"]', channel.id);
  await press('일부 공개', 'radio');
  await press('내가 올려도 되는 영상이에요', 'checkbox');
  await press('1개 예약하기');
  await sees('자막을 말에 맞추고 나서 시작해요');
  await picture('waiting');
  await expect.poll(() => readFileSync(at('.qx-bin/runs.txt'), 'utf8')).toContain('timing');
  writeFileSync(at('.qx-bin/go'), '');
  await press('동의하고 계속');
  await sees('올리도록 예약했어요');
  await picture('scheduled');

  const saved = async () => {
    const project = await storedProject(app);
    return {
      timing: project.transcript!.timing,
      start: project.transcript!.words[3]!.start,
      isFilmCurrent: project.clips[0]!.exportedDigest === clipDigest(project, 'clip'),
    };
  };
  await expect
    .poll(saved)
    .toEqual({ timing: 'aligned', start: expect.closeTo(words[3]!.at, 0), isFilmCurrent: true });
  await app.quit();
});
