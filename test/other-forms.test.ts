import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import iconv from 'iconv-lite';
import { XmlDocument } from 'libxml2-wasm';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { parseSubtitleFile } from '#editing/script/subtitle-file.ts';
import { makeCapcutProject } from '#exports/testing/capcut-project.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { makeVideo, openEditor } from './sea-editor.ts';

const ffmpeg = (...args: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', ...args], { maxBuffer: 2 ** 28 });

const GREY = { width: 90, height: 160 };

/** Returns every frame of a film in a small size and in grey. */
function greyFrames(path: string): Buffer[] {
  const size = GREY.width * GREY.height;
  const all = ffmpeg(
    '-i',
    path,
    '-s',
    `${GREY.width}x${GREY.height}`,
    '-pix_fmt',
    'gray',
    '-f',
    'rawvideo',
    '-',
  );
  return Array.from({ length: all.length / size }, (_, frame) =>
    all.subarray(frame * size, (frame + 1) * size),
  );
}

test('a timeline names the frames that the film shows, and a saved cue stands when its caption does', async () => {
  const folder = newFolder('timeline');
  const app = await startApp({ args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`] });
  // The brightness of each frame encodes its number.
  const videoPath = join(folder, '원본 & 1.mp4');
  const numbered = 'color=s=180x320:r=30000/1001:d=5,geq=lum=20+N:cb=128:cr=128';
  ffmpeg('-f', 'lavfi', '-i', numbered, '-f', 'lavfi', '-i', 'sine=d=5', '-preset', 'ultrafast', videoPath);
  const cut = (from: number, to: number, text: string) => ({
    sourceStartSeconds: from,
    sourceEndSeconds: to,
    captions: [{ startSeconds: 0.1, endSeconds: to - from - 0.1, text }],
  });
  const payload: RenderPayload = {
    videoPath,
    layout: 'top-gradient',
    renderQuality: 'hd',
    silenceTrimMode: 'off',
    effects: { fadeOut: false },
    title: { mode: 'intro', line1: '표지' },
    candidate: {
      title: `\u0001${'가'.repeat(130)}`,
      segments: [
        cut(3.61, 4.6, '하나'),
        { ...cut(0.21, 1.7, '둘 다음에 셋'), speed: 1.5 },
        cut(2.02, 3, '넷과 다섯'),
      ],
    },
  };
  const [xml, fcpxml, srt, film] = await app.page.evaluate(async (payload) => {
    const { exportXml, exportFcpxml, captions, renderShort } = qxDesktop!.shorts;
    return [
      await exportXml({ payload }),
      await exportFcpxml(payload),
      await captions.export({ payload }),
      await renderShort(payload),
    ] as const;
  }, payload);
  await app.quit();
  if (!xml.ok || !fcpxml.ok || !srt.ok || film.canceled) throw new Error('something was not saved');
  expect(fcpxml).toMatchObject({
    cuts: 3,
    captionsPath: expect.stringMatching(/가-2\.srt$/),
    readmePath: expect.stringMatching(/가 읽어 주세요-2\.txt$/),
  });
  expect(readFileSync(xml.readmePath!, 'utf8')).toContain('컷 3개 — 원본 위의 편집점(컷마다 빠르기 실음)');

  const items = XmlDocument.fromBuffer(readFileSync(xml.outputPath)).find('//video/track/clipitem');
  const cuts = items.map((item, place) => {
    const read = (path: string) => Number(item.get(path)?.content);
    const speed = read('.//parameter[parameterid="speed"]/value') / 100 || 1;
    const [from, to] = [read('in'), read('out')].map((frame) => Math.round(frame * speed));
    const timed = `setpts=(PTS-STARTPTS)/${speed},fps=30000/1001,trim=end_frame=${read('end') - read('start')}`;
    return `[0:v]trim=start_frame=${from}:end_frame=${to},${timed}[cut${place}];`;
  });
  const recut = join(folder, 'recut.mp4');
  const graph = `${cuts.join('')}[cut0][cut1][cut2]concat=n=3`;
  ffmpeg('-i', videoPath, '-filter_complex', graph, '-preset', 'ultrafast', recut);
  const COVER_FRAMES = 36;
  const FADE_IN_FRAMES = 9;
  const frames = greyFrames(film.outputPath);
  const shownBy = (frame: Buffer) => frame[(GREY.height / 2) * GREY.width + 2]!;
  const ours = frames.slice(COVER_FRAMES).map(shownBy);
  const theirs = greyFrames(recut).map(shownBy);
  expect(Math.abs(ours.length - theirs.length)).toBeLessThanOrEqual(1);
  // The film has 30 frames a second and the source slightly fewer, so a cut may be off by one frame.
  const isShown = (grey: number, at: number) =>
    ours.slice(Math.max(0, at - 1), at + 2).some((own) => Math.abs(own - grey) <= 3);
  expect(theirs.filter((grey, at) => at >= FADE_IN_FRAMES && !isShown(grey, at))).toEqual([]);

  // A longer caption makes more white pixels, which shows which caption is visible in the middle of each cue.
  const { cues } = parseSubtitleFile(readFileSync(srt.outputPath, 'utf8'));
  expect(cues.map(({ text }) => text)).toEqual(['하나', '둘 다음에 셋', '넷과 다섯']);
  const [two = 0, five = 0, four = 0] = cues.map(
    ({ start, end }) => frames[Math.round(((start + end) / 2) * 30)]!.filter((grey) => grey > 190).length,
  );
  expect([0 < two, two < four, two < five]).toEqual([true, true, true]);
});

test.runIf(process.platform === 'linux')(
  'from the editor a clip leaves as subtitles, photos, a timeline and a CapCut project, and reads its subtitles back',
  async () => {
    const folder = newFolder('forms');
    const [saved, drafts] = [join(folder, 'saved'), join(folder, 'drafts')];
    const srt = join(saved, 'captions.srt');
    // Stands in for the system's dialog that picks a file.
    writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${srt}'\n`, { mode: 0o755 });
    const app = await startApp({
      args: [`--qx-smoke-output-dir=${saved}`],
      env: { QX_CAPCUT_DRAFTS_DIR: drafts, PATH: folder + delimiter + process.env.PATH },
    });
    const { page } = app;
    const { press, sees, picture } = handsOn(app);
    await openEditor(app, makeVideo(join(folder, 'sea.mp4'), '-preset', 'ultrafast', '-s', '320x180'), {
      type: 'add-clip',
      clipId: 'clip',
      title: '바다',
      segments: [
        { id: 'a', sourceStart: 0, sourceEnd: 3 },
        { id: 'b', sourceStart: 5, sourceEnd: 10 },
      ],
    });
    await sizeWindow(app);
    const fromMenu = async (row: string) => {
      await page.locator('header button[aria-expanded]:last-of-type').click();
      if (row === '프리미어') await picture('menu');
      await page.locator(`[role="menuitem"] ::-p-text(${row})`).click();
    };

    await fromMenu('프리미어');
    await sees('컷 2개와 자막을 저장했어요');
    await press('자막', 'tab');
    await page.locator('::-p-aria(자막 목록[role="list"])').wait();
    await press('시간과 함께 복사');
    await sees('복사했어요');
    await picture('caption list');
    expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(
      /^0:00 오늘은 바다에 왔어요\n0:0\d 다음에/,
    );
    await press('파일 저장');
    await picture('save captions');
    await press('저장');
    await sees('「captions.srt」');
    // Saves the file in the encoding of older Korean programs.
    writeFileSync(srt, iconv.encode(readFileSync(srt, 'utf8').replace('바다에', '산에'), 'cp949'));
    await press('불러오기');
    await sees('파일에 없는 자막은');
    await picture('read captions');
    await press('자막 바꾸기');
    await sees('오늘은 산에 왔어요');

    await fromMenu('사진 묶음');
    if (process.env.QX_PICTURES) await page.locator('::-p-aria(5번째 사진)').wait();
    await picture('carousel');
    await page.locator('::-p-aria(장수[role="slider"])').click();
    await page.keyboard.press('Home');
    await page.keyboard.press('ArrowRight');
    await page.locator('::-p-aria(2번째 사진)').wait();
    await press('2장 저장');
    await sees('사진 2장을 저장했어요');
    await picture('carousel saved');
    const photos = join(saved, readdirSync(saved).find((name) => name.startsWith('바다-photos-'))!);
    expect(readdirSync(photos)).toEqual(['01.png', '02.png']);
    expect(await sharp(join(photos, '02.png')).metadata()).toMatchObject({ width: 1080, height: 1350 });
    await press('닫기');

    await fromMenu('CapCut');
    await picture('capcut guide');
    await press('빈 프로젝트 찾기');
    await page.locator('[data-capcut-act="pick-root"]').wait();
    await picture('capcut no folder');
    await page.keyboard.press('Escape');
    mkdirSync(drafts);
    makeCapcutProject(drafts, '잠긴 것', { body: 'QUJD' });
    const [body] = makeCapcutProject(drafts, '새 프로젝트', { timelines: true });
    await fromMenu('CapCut');
    await press('빈 프로젝트 찾기');
    await sees('어느 프로젝트에');
    await picture('capcut list');
    await press('이 프로젝트에 넣기');
    await sees('「새 프로젝트」에 넣었어요');
    await picture('capcut done');
    expect(readFileSync(body!, 'utf8')).toContain('오늘은 산에 왔어요');
    await page.keyboard.press('Escape');

    await fromMenu('CapCut');
    await press('빈 프로젝트 찾기');
    await sees('잠가 두어서');
    await picture('capcut locked');
    await press('영상+자막으로');
    await sees('만들고 있어요');
    await picture('capcut video');
    await sees('이 영상을 CapCut에');
    await picture('capcut video done');
    expect(readdirSync(saved)).toEqual(
      expect.arrayContaining(['바다 (자막 없음).mp4', '바다-3.srt', '바다 읽어 주세요-3.txt']),
    );
    await app.quit();
  },
  180_000,
);
