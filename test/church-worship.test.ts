// From three cameras to a film with lyrics. `QX_PICTURES=folder` keeps pictures, and the film.
import { execFileSync } from 'node:child_process';
import { copyFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { env } from 'node:process';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Project } from '#shared/project/project-types.ts';
import type { StandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, newFolder } from './harness.ts';
import { signIn, startChurch } from './sign-in.ts';
import { soon } from './soon.ts';

const folder = newFolder('worship');
const out = newFolder('worship-films');
let standIn: StandIn;
let app: App;
let hands: ReturnType<typeof handsOn>;

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args]);

/**
 * Makes the recording of a camera that was switched on `from` seconds into the song. The right half of its picture is
 * blue.
 */
function camera(name: string, from: number, seconds: number, ...codec: string[]): string {
  const notes =
    "aevalsrc='sin(2*PI*440*t)*exp(-14*mod(t+0.31*sin(1.7*t)+0.13*sin(t*t/3),0.47))':d=16:s=48000";
  const picture = `color=0x802020:s=640x360:r=30:d=${seconds},drawbox=x=320:w=320:h=360:c=0x202080:t=fill`;
  const sound = `${notes},atrim=${from}:${from + seconds},asetpts=PTS-STARTPTS`;
  const path = join(folder, name);
  const video = ['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p'];
  ffmpeg('-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', sound, ...video, ...codec, path);
  return path;
}

const saved = (holds: (project: Project) => unknown) =>
  vi.waitUntil(async () => {
    const answer = await app.page.evaluate(async () => {
      const { list, load } = qxDesktop!.project;
      const [row] = await list();
      return load({ id: row!.id });
    });
    return answer.ok && holds(answer.project as Project) ? (answer.project as Project) : null;
  }, soon);

beforeAll(async () => {
  ({ app, standIn } = await startChurch({ args: [`--qx-smoke-output-dir=${out}`] }));
  hands = handsOn(app);
  await sizeWindow(app);
});
afterAll(async () => {
  await app.quit();
  standIn.close();
});

test('cameras line up within a frame, and the files that are left out or not lined up are named', async () => {
  const { press, sees, drop, picture } = hands;
  const notes = join(folder, '악보.pdf');
  writeFileSync(notes, '%PDF');
  await press('찬양 영상');
  await sees('여기에 찬양 영상을');
  await picture('empty');
  await drop(notes);
  await sees('열 수 있는 영상이 없어요');
  await picture('failed');

  await drop([
    camera('왼쪽.mts', 3.217, 11, '-c:a', 'ac3', '-f', 'mpegts'),
    camera('가운데.mp4', 2, 12),
    notes,
    camera('오른쪽.mov', 0.65, 11),
    camera('객석.mp4', 0, 13, '-an'),
  ]);
  await sees('영상 4개를 가져왔어요');
  await picture('taken');
  const rows = await app.page.$$eval('section li', (items) => items.map((item) => item.textContent));
  expect(rows.join('\n')).toMatch(
    /가운데.*소리를 써요\n.*왼쪽.*\d맞췄.*\n.*\n.*객석.*못 맞췄어요\n악보.pdf뺐어요/,
  );
  const [left, right] = (await saved(() => true)).angles!;
  expect(Math.abs(left!.offset + 1.217)).toBeLessThan(1 / 30);
  expect(Math.abs(right!.offset - 1.35)).toBeLessThan(1 / 30);
});

test('lyrics that are timed by hand are burned into the film', async () => {
  const { press, sees, keyboard, goTo, picture } = hands;
  await press('가사 넣으러 가기');
  await app.page.locator('::-p-aria(가사[role="textbox"])').click();
  await picture('sheet empty');
  await keyboard.sendCharacter('아침 햇살 같은 은혜\n\n내 마음에 내리네\n오늘도 노래하리');
  await press('손으로 맞추기');
  await sees('줄이 시작될 때 눌러요');
  // Pauses playback, so that the times don't depend on the machine's speed.
  await keyboard.press('Space');
  await app.page.locator('::-p-aria(재생[role="button"])').wait();
  for (const [done, seconds] of [1, 2, 3].entries()) {
    await goTo(seconds);
    await keyboard.press('Enter');
    await sees(`3줄 중 ${done + 1}줄 맞춤`);
    if (done === 1) await picture('timing');
  }
  await goTo(4);
  await keyboard.press('Enter');
  await sees('손으로 맞추기');
  await picture('timed');
  // Shortens the film. Only lining up the cameras needed its full length.
  await goTo(5);
  await keyboard.press('w');
  await saved(({ clips }) => clips[0]!.segments[0]!.sourceEnd === 5);
  await press('영상 만들기');
  await app.page.locator('::-p-text(영상을 다 만들었어요)').setTimeout(180_000).wait();
  await hands.chord('z');
  await saved(({ clips }) => clips[0]!.segments[0]!.sourceEnd > 11);
  expect(standIn.requests('/api/church/lyric-sync')).toEqual([]);

  const film = join(out, readdirSync(out).find((name) => name.endsWith('.mp4'))!);
  if (env.QX_PICTURES) copyFileSync(film, join(env.QX_PICTURES, 'film.mp4'));
  const hasLetters = (at: number) => {
    const lowerHalf = ['-vf', 'crop=iw:ih/2:0:ih/2,scale=480:-2', '-pix_fmt', 'gray', '-f', 'rawvideo', '-'];
    return ffmpeg('-ss', String(at), '-i', film, '-frames:v', '1', ...lowerHalf).some((level) => level > 220);
  };
  expect([0.7, 1.4, 2.5, 3.6, 4.5].map(hasLetters)).toEqual([false, true, true, true, false]);
});

test("the server's three modes time the sheet, and its focus becomes framed cuts", async () => {
  const { press, sees, picture } = hands;
  await signIn(app, standIn);
  await app.page.reload();
  await app.page.locator('::-p-text(가운데)').click();
  standIn.churchLyrics.isOff = true;
  await press('AI에게 맡기기');
  await sees('지금 쉬고 있어요. 손으로 맞춰 주세요');
  await picture('off');
  standIn.churchLyrics.isOff = false;
  await press('AI에게 맡기기');
  await sees('확인 필요 1줄');

  await press('받아 적기', 'radio');
  await press('AI에게 맡기기');
  await sees('들린 말: 내 마음에 내리는');
  await app.page.locator('::-p-text(들린 말)').click();
  await picture('unsure');

  await press('한 번에', 'radio');
  await app.page.locator('::-p-text(부르는 사람에게)').click();
  await press('AI에게 맡기기');
  const [clip] = (await saved(({ clips }) => clips[0]!.title === '아침 은혜')).clips;
  const cuts = clip!.segments.map(({ sourceStart, frame, captions }) => [
    sourceStart,
    frame,
    captions.map(({ text }) => text),
  ]);
  expect(cuts).toEqual([
    [0, undefined, ['아침 햇살 같은 은혜', '내 마음에 내리네']],
    [5, { zoom: 2.4, alignX: 100, alignY: expect.closeTo(7, 0) }, ['내 마음에 내리네', '오늘도 노래하리']],
    [9, undefined, []],
  ]);
  await hands.goTo(8);
  await picture('focus');
});
