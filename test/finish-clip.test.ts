// Checks that the film is what the tabs promise. `QX_PICTURES=folder` keeps pictures, `QX_WINDOW=1280x680` sets the
// window's size.
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { TITLE_CARD_DURATION_SECONDS } from '#timing/playback-speed.ts';
import { distanceToFilm } from './film-frame.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { makeVideo, openEditor } from './sea-editor.ts';
import { streamsOf } from './short.ts';
import { soon } from './soon.ts';

/**
 * Turns seconds into frame numbers and back in the checks below, so they hold only for films of 30
 * frames a second.
 */
const FPS = 30;

/** Returns the percentage of clearly different pixels between a frame of a film and a picture. */
function othersBetween(film: string, frame: number, picture: string): number {
  // Both inputs are shrunk to 180 by 320 with area averaging, so a 720p film and a 1080p picture
  // can be compared value by value, and fine coding noise averages out. The comma in `eq(n\,5)`
  // needs its backslash, or ffmpeg would take it as the end of the filter.
  const pixels = (path: string, at: number) =>
    execFileSync('ffmpeg', [
      ...['-v', 'error', '-i', path, '-vf', `select=eq(n\\,${at}),scale=180:320:flags=area,format=rgb24`],
      ...['-frames:v', '1', '-f', 'rawvideo', '-'],
    ]);
  const [one, other] = [pixels(film, frame), pixels(picture, 0)];
  // A frame number past the film's end makes ffmpeg write no bytes. The test then stops here with
  // a clear length instead of going on to divide zero by zero.
  expect(one).toHaveLength(180 * 320 * 3);
  // Each colour value counts by itself, not each pixel: a pixel that is off only in red adds one
  // to the count. Of the 172,800 values, a limit of 0.2 percent lets at most 345 differ by more
  // than 32.
  return (100 * one.filter((value, at) => Math.abs(value - other[at]!) > 32).length) / one.length;
}

/**
 * Derived from what `startWalk` returns, so a helper that is added there reaches the steps without
 * a second declaration.
 */
type Walk = Awaited<ReturnType<typeof startWalk>>;

/**
 * Opens a clip with a pause at each end. `save` returns the path of the file that a button makes, `still` that of a
 * preview.
 */
async function startWalk() {
  const folder = newFolder('finish');
  const saved = join(folder, 'saved');
  const app = await startApp({ args: [`--qx-smoke-output-dir=${saved}`] });
  const { page } = app;
  const { press } = handsOn(app);
  // The sum acts as an "or": the sound is muted before second 1 and after second 3. That leaves
  // two loud seconds in a clip of four, which gives `trimSilence` something to cut.
  const pauses = "volume=0:enable='lt(t,1)+gt(t,3)'";
  await openEditor(
    app,
    makeVideo(join(folder, 'sea.mp4'), '-af', pauses, '-c:v', 'libx264', '-preset', 'ultrafast'),
    { type: 'add-clip', clipId: 'c', title: '마무리', segments: [{ id: 's', sourceStart: 0, sourceEnd: 4 }] },
    { type: 'set-title', clipId: 'c', title: { line1: '옛 제목', line2: '파도 소리' } },
    { type: 'toggle-emphasis', clipId: 'c', keywordId: 'k', text: '바다', color: 'yellow' },
  );
  await sizeWindow(app);
  const field = (name: string) => page.locator(`::-p-aria(${name}[role="textbox"])`);
  // An older file of the same name is removed before the press, so that the file's existence
  // proves that this press made it.
  const save = async (button: string, name: string) => {
    const path = join(saved, name);
    rmSync(path, { force: true });
    await press(button);
    await expect.poll(() => existsSync(path), soon).toBe(true);
    return path;
  };
  // The film's file is named after its title.
  const makeFilm = (title: string) => save('영상 만들기', `${title} 파도 소리.mp4`);
  // Waits until the preview is no longer busy, then fetches the picture inside the page. The bytes
  // travel as a plain array of numbers, since a typed array would not come through `evaluate` as
  // one.
  const still = async (kind: string) => {
    const image = await page.waitForSelector(`[data-still="${kind}"][aria-busy="false"] img`, soon);
    const bytes = await image!.evaluate(async ({ src }) => [
      ...new Uint8Array(await (await fetch(src)).arrayBuffer()),
    ]);
    // The name depends on the kind alone, so a second call for the same kind overwrites the first
    // picture. Read the earlier one into memory before calling again.
    const path = join(folder, `${kind}.png`);
    writeFileSync(path, Buffer.from(bytes));
    return path;
  };
  return { app, page, field, save, makeFilm, still, ...handsOn(app) };
}

/** Turns the picture, and puts the channel's name on it. */
async function turnAndBrand({ field, press, picture }: Walk) {
  await press('다르게 내보내기');
  await press('720p 작게', 'radio');
  await press('다르게 내보내기');
  await press('화면', 'tab');
  await press('오른쪽으로');
  await press('좌우 뒤집기', 'switch');
  await press('마무리', 'tab');
  await field('채널 이름').fill('바다 채널');
  await press('아래 가운데');
  await picture('brand');
}

/** Cuts the silence out. The film is as long as the chip tells. */
async function trimSilence({ page, makeFilm, press, goTo, picture }: Walk) {
  await goTo(1);
  await press('속도', 'tab');
  await page.locator('[data-trim="normal"]').click();
  // The number is read only when the chip's parent is no longer busy, because the promise isn't
  // final before that.
  const chip = await page.waitForSelector('[aria-busy="false"] > [data-trim="normal"] strong', soon);
  // `parseFloat` takes the leading number and ignores a unit that follows it.
  const promised = Number.parseFloat(await chip!.evaluate(({ textContent }) => textContent));
  await picture('silence');
  const body = await makeFilm('옛 제목');
  // The whole clip lasts 4 seconds, so a promise below 3.9 shows that something was cut. Without
  // this, a chip that tells the full length would pass together with an untrimmed film.
  expect(promised).toBeLessThan(3.9);
  expect(Math.abs(Number(streamsOf(body)[0]!.duration) - promised)).toBeLessThanOrEqual(1 / FPS);
}

/** Moves the title off the picture, and to the cover, whose preview follows the text. */
async function placeTitle({ page, field, still, sees, press, picture }: Walk) {
  // Goes back to the whole clip, so the later film has the clip's second 2 at the place where
  // `compareWithFilm` looks for it.
  await page.locator('[data-trim="off"]').click();
  await press('제목', 'tab');
  await press('가리지 않는 자리 찾기');
  await sees('제목을 위에 놓았어요');
  await picture('title place');
  await press('표지에만', 'radio');
  // Holds the bytes, not the path, because the next `still('cover')` writes to the same file.
  const before = readFileSync(await still('cover'));
  // The first line is also part of the file names, so from here on the saved film and pictures are
  // looked for under the new title.
  await field('첫째 줄').fill('새로 적은 제목');
  expect(readFileSync(await still('cover')).equals(before)).toBe(false);
  await picture('title card');
}

/** Adds an ending, and saves the thumbnail and the cover as the previews show them. */
async function addCards({ field, save, still, sees, press, picture }: Walk) {
  await press('마무리', 'tab');
  await press('끝 화면', 'switch');
  await field('연락처나 주소').fill('@sea');
  const [cover, ending] = [await still('cover'), await still('ending')];
  const thumbnail = await still('thumbnail');
  await picture('cards');
  // The saved thumbnail must equal its preview byte for byte. The saved cover is checked only for
  // its size here, and for its content against the film later.
  expect(
    readFileSync(await save('썸네일 저장', '새로 적은 제목 썸네일.png')).equals(readFileSync(thumbnail)),
  ).toBe(true);
  await sees('그림을 저장했어요');
  const savedCover = await save('표지 그림 저장', '새로 적은 제목 표지.png');
  // The cover keeps its full size although `turnAndBrand` chose 720p for the film.
  expect(streamsOf(savedCover)[0]).toMatchObject({
    width: 1080,
    height: 1920,
  });
  return { cover, ending, thumbnail, savedCover };
}

/** Finds in the film what the previews and the stage show. */
async function compareWithFilm(
  { page, makeFilm, goTo }: Walk,
  { cover, ending, thumbnail, savedCover }: Awaited<ReturnType<typeof addCards>>,
) {
  const film = await makeFilm('새로 적은 제목');
  // Counts the packets of the video stream, which stand for its frames here.
  const frames = Number(streamsOf(film)[0]!.nb_read_packets);
  const coverFrames = Math.round(TITLE_CARD_DURATION_SECONDS * FPS);
  const length = await page.waitForSelector('::-p-text(만든 영상 0:)');
  // Takes the digits and dots at the end of the text, so "0:05.2" gives 5.2. Minutes before the
  // colon are lost, which is fine because the selector asks for "0:". A text without a number
  // gives NaN, which fails the next check.
  const told = Number(/[\d.]+$/.exec(await length!.evaluate(({ textContent }) => textContent))?.[0]);
  expect(Math.abs(frames / FPS - told)).toBeLessThan(0.15);
  // Half of the cover's frames is its middle, away from the cut to the clip.
  expect(othersBetween(film, coverFrames / 2, cover)).toBeLessThan(0.2);
  expect(othersBetween(film, coverFrames / 2, thumbnail)).toBeLessThan(0.2);
  expect(othersBetween(film, coverFrames / 2, savedCover)).toBeLessThan(0.2);
  // Looks 20 frames, or two thirds of a second, before the end, so the ending has to last longer
  // than that.
  expect(othersBetween(film, frames - 20, ending)).toBeLessThan(0.2);
  // The counter-check: cover and ending must differ clearly, or the small distances above would
  // prove nothing.
  expect(othersBetween(film, coverFrames / 2, ending)).toBeGreaterThan(0.5);
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await goTo(2);
  // The film starts with the cover and the stage is at second 2 of the clip, so the matching frame
  // is the cover's frames plus 60.
  const stageOthers = async () =>
    (await distanceToFilm(page, createMediaProtocolUrl(film), coverFrames + 2 * FPS)).others;
  await expect.poll(stageOthers, soon).toBeLessThan(1);
}

/** Presses what the tab of the captions offers. */
async function styleCaptions({ page, press, picture }: Walk) {
  // Runs after the comparison, so these changes can't reach the film that was compared. Apart from
  // the pictures, the step proves only that the controls are there and can be pressed.
  await press('자막', 'tab');
  await press('밑줄');
  await press('효과', 'switch');
  await press('바꾸기');
  await press('날리기', 'radio');
  await press('하트');
  await page.locator('summary::-p-text(자세히)').click();
  await press('말 사이에도 자막 남기기', 'switch');
  await picture('captions');
}

// The steps share one open clip and build on each other: the turn and the name come first so that
// the compared film has them, and the new title must be set before the cards are saved under it.
test('silence chips tell the film’s length; cover, ending, thumbnail and turn look as in the film', async () => {
  const walk = await startWalk();
  await turnAndBrand(walk);
  await trimSilence(walk);
  await placeTitle(walk);
  const cards = await addCards(walk);
  await compareWithFilm(walk, cards);
  await styleCaptions(walk);
  await walk.app.quit();
});
