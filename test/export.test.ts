import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { mediaSrc } from '#shared/media-src.ts';
import { newFolder, startApp } from './harness.ts';
import { makeShort, streamsOf } from './short.ts';

test('the page sees a clip as it will be, renders it to a chosen place and plays the file', async () => {
  const folder = newFolder('export');
  const saved = join(folder, 'saved');
  const app = await startApp({ args: [`--qx-smoke-output-dir=${saved}`] });
  const { page } = app;
  const payload = makeShort(folder);

  const stage = await page.evaluate(async (payload) => {
    const { stage, getCaptionRows, silence } = qxDesktop!.shorts;
    const { assText, timeMap, textRects } = await stage.captions(payload);
    const { fonts, names } = await stage.fonts();
    const { rows } = await getCaptionRows(payload);
    return {
      spans: timeMap.spans.length,
      title: textRects?.title?.w,
      drawn: assText?.includes('빠른'),
      fonts: [fonts.every((font) => font.byteLength > 10_000), fonts.length === names?.length],
      rows: rows.map(({ text }) => text),
      backdrop: await stage.backdrop({ payload, sourceSecond: 4 }),
      trims: Object.keys((await silence.estimate(payload))?.modes ?? {}),
    };
  }, payload);
  expect(stage).toMatchObject({
    spans: 2,
    title: expect.any(Number),
    drawn: true,
    fonts: [true, true],
    rows: ['첫 번째 컷입니다', '빠른 컷입니다'],
    trims: ['off', 'light', 'normal'],
    backdrop: { sourceSecond: 4, renderSize: { width: 270, height: 480 } },
  });

  const made = await page.evaluate(async (payload) => {
    const { onRenderProgress, pickSavePath, renderShort, showOutput } = qxDesktop!.shorts;
    const percents: number[] = [];
    onRenderProgress(({ percent }) => percents.push(percent));
    const place = await pickSavePath({ title: payload.candidate?.title });
    const saveTicket = place.canceled ? '' : place.ticket;
    const film = await renderShort({ ...payload, thumbnailAt: 4 }, { saveTicket, projectId: 'p' });
    const again = await renderShort(payload, { saveTicket });
    const [job] = await qxDesktop!.jobs.get();
    return {
      place,
      film,
      again,
      percents,
      job,
      shown: film.canceled ? null : await showOutput(film.outputPath),
      other: await showOutput(payload.videoPath!),
    };
  }, payload);
  const outputPath = join(saved, '두 컷.mp4');
  expect(made).toMatchObject({
    place: { canceled: false, name: '두 컷.mp4' },
    film: { canceled: false, outputPath, segmentsCount: 2, renderPlanPath: null },
    again: { canceled: true },
    job: { kind: 'render', projectId: 'p', state: 'done', percent: 100 },
    shown: { opened: true, shellSkipped: true },
    other: { opened: false },
  });
  expect(made.percents.at(-1)).toBe(100);
  expect(made.percents).toEqual([...made.percents].sort((a, b) => a - b));
  expect(readdirSync(saved)).toEqual(['두 컷.mp4']);
  const [stream] = streamsOf(outputPath);
  // 121 frames: the chosen scene and then the clip.
  expect(stream).toMatchObject({ width: 720, height: 1280, nb_read_packets: '121' });
  expect(Number(stream?.duration)).toBeCloseTo(121 / 30, 3);

  const { outputUrl } = made.film as { outputUrl: string };
  const [picture, film] = await page.evaluate(
    async (...urls) => Promise.all(urls.map(async (url) => (await fetch(url)).headers.get('content-type'))),
    ...([mediaSrc(stage.backdrop.frameUrl), mediaSrc(outputUrl)] as const),
  );
  expect([picture, film]).toEqual(['image/png', 'video/mp4']);

  const failed = await page.evaluate(
    (payload) => qxDesktop!.shorts.renderShort({ ...payload, videoPath: '' }).catch(String),
    payload,
  );
  expect(failed).toContain('자동 편집안을 다시 만들어 주세요');
  await app.quit();
});
