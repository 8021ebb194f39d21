import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { makeVideo, openEditor, storedProject } from './sea-editor.ts';
import { soon } from './soon.ts';

declare global {
  var heard: { player?: HTMLMediaElement; fader?: GainNode };
}

/** Returns how loud three seconds of a file are on average. */
function rms(path: string): number {
  const cut = ['-ss', '1', '-t', '3', '-i', path, '-ar', '8000', '-f', 'f32le', '-'];
  const bytes = execFileSync('ffmpeg', ['-v', 'error', ...cut]);
  const samples = new Float32Array(Uint8Array.from(bytes).buffer);
  return Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length);
}

type Walk = Awaited<ReturnType<typeof startWalk>>;

/** Opens a clip, and keeps the player of the music and what sets its level in `heard`. */
async function startWalk() {
  const saved = join(newFolder('sound'), 'saved');
  const app = await startApp({ args: [`--qx-smoke-output-dir=${saved}`] });
  const { page } = app;
  await openEditor(
    app,
    makeVideo(join(saved, '..', 'sea.mp4'), '-preset', 'ultrafast'),
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '바다',
      segments: [{ id: 'cut', sourceStart: 1, sourceEnd: 9 }],
    },
    { type: 'set-design', clipId: 'clip', design: { renderQuality: 'hd' } },
  );
  await sizeWindow(app);
  await page.evaluate(() => {
    globalThis.heard = {};
    const { connect } = AudioNode.prototype;
    MediaElementAudioSourceNode.prototype.connect = function (
      this: MediaElementAudioSourceNode,
      fader: GainNode,
    ) {
      heard = { player: this.mediaElement, fader };
      return Reflect.apply(connect, this, [fader]);
    } as never;
  });
  const design = () => expect.poll(async () => (await storedProject(app)).clips[0]!.design, soon);
  return { app, page, saved, design, ...handsOn(app) };
}

/** Asks for quiet music by typing, and then picks another tune, which stays as quiet. */
async function pickMusic({ page, design, keyboard, sees, press, picture }: Walk) {
  await keyboard.press('/');
  await page.keyboard.type('배경음악 작게 넣어줘');
  await keyboard.press('Enter');
  await design().toMatchObject({ bgm: { volume: 0.1 } });

  await press('소리', 'tab');
  await page.locator('select[aria-label="장르"]').fill('disco');
  await sees('2곡');
  await press('롤러장 들어 보기');
  await page.locator('[aria-label="모든 곡"] [aria-label="미러볼"]').click();
  await page.locator('[data-lane-music] ::-p-text(미러볼)').wait();
  await picture('browser');
  await press('처음과 끝을 부드럽게', 'switch');
  await press('말할 때 음악 줄이기', 'switch');
  await design().toMatchObject({
    bgm: { id: 'qx-disco-mirror-ball.ogg', volume: 0.1, fade: false, ducking: false },
  });
  await picture('music');
}

/** The stage plays the music from the playhead on, as quietly as the film does, and only until the clip ends. */
async function listen({ page, press, goTo }: Walk) {
  await goTo(3);
  await press('재생');
  await page.waitForFunction(() => {
    const level = heard.fader?.gain.value ?? 0;
    return heard.player && heard.player.currentTime > 3 && level > 0.005 && level <= 0.101;
  });
  expect(await page.evaluate(() => heard.player!.played.start(0))).toBeGreaterThan(2.9);
  await page.waitForFunction(() => heard.player!.paused);
}

/** Adds two effects and removes one, and silences the source. */
async function addEffects({ page, design, keyboard, press, goTo, picture }: Walk) {
  await press('효과음', 'radio');
  await goTo(2);
  await press('슝 넣기');
  await goTo(5);
  await press('휙휙 넣기');
  await picture('effects');
  await page.locator('[data-lane-effect] [aria-label="슝 빼기"]').click();
  await design().toMatchObject({ sfx: [{ sound: 'swish-double', at: 6 }] });

  await press('영상 소리', 'radio');
  await page.focus('input[aria-label="소리 크기"]');
  await keyboard.press('Home');
  await design().toMatchObject({ sourceVolume: 0 });
  await picture('source');
}

/** The film has the music as loud as it should be. */
async function hearFilm({ saved, sees, press }: Walk) {
  await press('영상 만들기');
  const film = () => existsSync(saved) && readdirSync(saved).find((name) => /^[^.].*\.mp4$/.test(name));
  await expect.poll(film, { timeout: 120_000 }).toBeTruthy();
  await sees('다 만들었어요');
  const level = rms(join(saved, film() as string)) / rms('assets/bgm/qx-disco-mirror-ball.ogg');
  // Decibels. Without the source's sound, the music is seven times as loud as it was beside it. Each of the film's two
  // limiters raises the sound by half a decibel.
  expect(Math.abs(20 * Math.log10(level / 0.7))).toBeLessThan(1.5);
}

test('music and effects are picked in their tab and lie on their lanes; the stage plays the music and the film has it', async () => {
  const walk = await startWalk();
  await pickMusic(walk);
  await listen(walk);
  await addEffects(walk);
  await hearFilm(walk);
});
