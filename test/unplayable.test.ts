// Sources that ffmpeg reads and a browser doesn't, from the drop to the film. In a real window, with pictures:
//
//     QX_DESKTOP_HEADLESS=0 QX_PICTURES=pictures xvfb-run -a npx vitest run test/unplayable.test.ts
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { env } from 'node:process';
import { expect, test } from 'vitest';
import type { Transcript } from '#shared/project/project-types.ts';
import { UNPLAYED_TEXTS } from '#ui/kit/controls/ko-kit.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { streamsOf } from './short.ts';
import { soon } from './soon.ts';

const SAMPLE = join('assets', 'sample', 'ko-info');
const SECONDS = 27.5;

/** `line` is the warning on the screens. There is none for HEVC, which some machines can play. */
const SOURCES: { name: string; codec: string; line?: string }[] = [
  { name: 'prores.mov', codec: '-c:v prores -profile:v 0 -c:a aac', line: UNPLAYED_TEXTS.picture },
  { name: 'old.avi', codec: '-c:v mpeg4 -q:v 4 -c:a pcm_s16le', line: UNPLAYED_TEXTS.both },
  { name: 'ac3.mp4', codec: '-preset ultrafast -c:a ac3', line: UNPLAYED_TEXTS.sound },
  { name: 'hevc.mp4', codec: '-c:v libx265 -preset ultrafast -x265-params log-level=error -tag:v hvc1' },
];

function subtitleText(): string {
  const { sentences }: Transcript = JSON.parse(readFileSync(`${SAMPLE}-transcript.json`, 'utf8'));
  const time = (seconds: number) => new Date(seconds * 1000).toISOString().slice(11, 23).replace('.', ',');
  return sentences
    .filter(({ end }) => end < SECONDS)
    .map(({ start, end, text }, place) => `${place + 1}\n${time(start)} --> ${time(end)}\n${text}\n`)
    .join('\n');
}

/** Runs in the page. Returns a few pixels of each canvas, or an empty string if it is blank or black. */
function printsOf(selector: string): string[] {
  return [...document.querySelectorAll<HTMLCanvasElement>(selector)].map((canvas) => {
    const pen = new OffscreenCanvas(16, 16).getContext('2d')!;
    pen.drawImage(canvas, 0, 0, 16, 16);
    const colours = pen.getImageData(0, 0, 16, 16).data.filter((_, place) => place % 4 < 3);
    return colours.some((level) => level > 30) ? colours.join() : '';
  });
}

test.each(SOURCES)(
  '$name is chosen, played and made into a film with its pictures in sight',
  async (source) => {
    const folder = newFolder('unplayable');
    const video = join(folder, source.name);
    const inputs = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=10', '-f', 'lavfi', '-i', 'sine'];
    execFileSync('ffmpeg', [
      '-v',
      'error',
      ...inputs,
      '-t',
      String(SECONDS),
      ...source.codec.split(' '),
      video,
    ]);
    const subtitles = join(folder, 'talk.srt');
    writeFileSync(subtitles, subtitleText());
    const saved = join(folder, 'saved');
    const app = await startApp({
      args: [`--qx-smoke-output-dir=${saved}`],
      // The path for speech models is a file, so no model is downloaded and the screen asks for subtitles instead.
      env: { QX_WHISPER_MODEL_DIR: subtitles, QX_DESKTOP_HEADLESS: env.QX_DESKTOP_HEADLESS ?? '1' },
    });
    const { page } = app;
    await sizeWindow(app);
    const { keyboard, drop, sees, press, goTo, picture } = handsOn(app);
    const prints = (selector: string) => page.evaluate(printsOf, selector);
    const isPainted = (selector: string) =>
      expect
        .poll(() => prints(selector), soon)
        .toSatisfy((all: string[]) => all.length > 0 && all.every(Boolean));

    await sees('영상');
    await drop(video);
    await sees('자막 파일 넣기');
    await drop(subtitles);
    await sees('좋은 장면');
    await isPainted('main canvas');
    await sees(source.line ?? '');
    await page.hover('[data-candidate] [aria-pressed]');
    // The caption stands where the film has it, clear of the picture in the middle.
    const captionTop = page
      .locator('[data-candidate] [data-film-caption]')
      .map((line) => (line as HTMLElement).style.top);
    expect(Number.parseFloat(await captionTop.setTimeout(soon.timeout).wait())).toBeGreaterThan(66);
    await picture(`${source.name} pick`);

    await press('바로 편집');
    await page.locator('[data-cut] [style*="background-image"]').setTimeout(soon.timeout).wait();
    await sees(source.line ?? '');
    const stage = 'main canvas:first-child:not(:only-child)';
    await isPainted(stage);
    const seen = new Set<string>();
    await keyboard.press('Space');
    await expect.poll(async () => seen.add(String(await prints(stage))).size, soon).toBeGreaterThan(2);
    await picture(`${source.name} playing`);

    await goTo(1);
    await keyboard.press('KeyW');
    await press('영상 만들기');
    await sees('영상을 다 만들었어요');
    const streams = streamsOf(join(saved, readdirSync(saved)[0]!));
    expect(streams.map(({ duration }) => Math.round(Number(duration)))).toEqual([1, 1]);

    await press('홈으로');
    await isPainted('main canvas');
    await picture(`${source.name} home`);
    await app.quit();
  },
);
