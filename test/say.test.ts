import { readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { distanceToFilm } from './film-frame.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { storedProject, storeProject } from './sea-editor.ts';
import { streamsOf } from './short.ts';
import { soon } from './soon.ts';

const SAMPLE = resolve('assets', 'sample', 'ko-info');

test('one typed request cuts the start and enlarges the captions; one undo takes both back, and the film shows both', async () => {
  const saved = join(newFolder('say'), 'saved');
  const app = await startApp({ args: [`--qx-smoke-output-dir=${saved}`] });
  const { page } = app;
  const { keyboard, sees, press, chord, goTo, picture, finishSyllable } = handsOn(app);
  await sizeWindow(app);
  await storeProject(app, `${SAMPLE}.mp4`, [
    { type: 'set-transcript', transcript: JSON.parse(readFileSync(`${SAMPLE}-transcript.json`, 'utf8')) },
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '할 일',
      segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 7 }],
    },
    { type: 'set-design', clipId: 'clip', design: { renderQuality: 'hd' } },
  ]);
  await page.reload();
  await page.locator('::-p-text(바다)').click();
  await page.locator('::-p-aria(말로 고치기)').wait();
  const kept = () =>
    expect.poll(async () => {
      const { segments, design } = (await storedProject(app)).clips[0]!;
      return [segments[0]!.sourceStart, design.captionScale];
    }, soon);

  await keyboard.press('Slash');
  await sees('이렇게 적어 보세요');
  await picture('box');
  // An Enter that only finishes a Korean syllable must not send the request.
  await keyboard.type('앞 3초 자르고 자막 크게 해');
  await finishSyllable('줘');
  await keyboard.press('Enter');
  await sees('앞 3초 자르고 자막 크게 해줘앞 3초 잘랐어요자막을 키웠어요');
  await kept().toEqual([3, 1.1]);
  await picture('turn');
  await chord('KeyZ');
  await kept().toEqual([0, undefined]);

  // Sends the same request again. The chip then changes the step it belongs to.
  await keyboard.press('ArrowUp');
  await keyboard.press('Enter');
  await press('크게');
  await kept().toEqual([3, 1.2]);
  await chord('KeyZ');
  await kept().toEqual([0, undefined]);
  await chord('KeyY');

  await keyboard.press('Slash');
  await keyboard.type('90도 돌리고 음악 깔아줘');
  await keyboard.press('Enter');
  await sees('어느 쪽으로 돌릴까요?');
  await picture('question');
  await keyboard.type('자막 노란색으로 해줘');
  await keyboard.press('Enter');
  await sees('입력 칸 옆에서 골라 주세요');
  await picture('miss');
  await press('자막 열기');
  await page.locator('[role="tab"][aria-selected="true"]::-p-text(자막)').wait();

  await goTo(2);
  await chord('KeyE');
  await sees('영상을 다 만들었어요');
  const film = join(saved, readdirSync(saved)[0]!);
  expect(Number(streamsOf(film)[0]!.duration)).toBeCloseTo(4, 1);
  const others = async () => (await distanceToFilm(page, createMediaProtocolUrl(film), 60)).others;
  await expect.poll(others).toBeLessThan(0.5);
  // After the captions get smaller again, the stage must differ from the film.
  await keyboard.press('Slash');
  await keyboard.type('자막 작게');
  await keyboard.press('Enter');
  await press('작게');
  await kept().toEqual([3, 1]);
  await expect.poll(others).toBeGreaterThan(0.5);
  await app.quit();
});
