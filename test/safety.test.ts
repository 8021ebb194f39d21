import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { BRIDGE } from '#bridge/bridge-table.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { Project } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { endlessFilm } from './endless-film.ts';
import { sendGarbage } from './garbage.ts';
import { handsOn } from './hands.ts';
import { type App, newFolder, startApp } from './harness.ts';
import { makeShort } from './short.ts';
import { soon } from './soon.ts';

const sees = ({ page }: App, text: string) =>
  page.waitForFunction((wanted) => document.body.textContent.includes(wanted), soon, text);

async function openEditor(app: App, source: Partial<Project['source']>): Promise<void> {
  const project = { ...sampleProject, source: { ...sampleProject.source!, ...source } };
  await app.page.evaluate((project) => qxDesktop!.project.create({ ...project, project }), project);
  await app.page.reload();
  await app.page.locator(`::-p-text(${project.name})`).click();
  await sees(app, '저장됐어요');
}

test('a neighbour on another port gets no call, no token and no crash, whatever a project says', async () => {
  const calls: unknown[] = [];
  const neighbour = createServer((request, response) => {
    calls.push(request.url);
    response.end();
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void neighbour.close());
  await once(neighbour, 'listening');
  const outside = `http://127.0.0.1:${(neighbour.address() as AddressInfo).port}/a.mp4`;
  const app = await startApp({ args: [`--qx-smoke-output-dir=${newFolder('saved')}`] });
  const payload = makeShort(newFolder('source'));
  await openEditor(app, { path: payload.videoPath, playbackUrl: outside });

  const answers = await app.page.evaluate(
    async (payload, outside) => {
      const { shorts, project } = qxDesktop!;
      for (const name of ['img', 'video', 'iframe', 'script'] as const) {
        const element = Object.assign(document.createElement(name), { src: outside });
        await new Promise((done) => {
          element.onload = element.onerror = done;
          document.body.append(element);
        });
      }
      const asked = [outside, '-version', '/dev/zero'].flatMap((videoPath) => [
        shorts.renderPreview({ ...payload, videoPath }),
        shorts.exportThumbnail({ ...payload, videoPath }),
        shorts.extractAudio({ videoPath }),
      ]);
      const ends = await Promise.allSettled([fetch(outside, { mode: 'no-cors' }), ...asked]);
      return { ends: [...new Set(ends.map(({ status }) => status))], list: await project.list() };
    },
    payload,
    outside,
  );
  expect(answers.ends).toEqual(['rejected']);
  expect(JSON.stringify(answers.list)).not.toContain(outside);
  expect(calls).toEqual([]);

  const { port } = new URL(app.address);
  const send = async (path: string, ...headers: string[]) => {
    const socket = connect(Number(port), '127.0.0.1');
    socket.write([`GET ${path} HTTP/1.1`, `Host: 127.0.0.1:${port}`, ...headers, '', ''].join('\r\n'));
    const [answer] = await once(socket, 'data');
    socket.resetAndDestroy();
    return String(answer).split(' ')[1];
  };
  const [secret] = await app.page.browser().cookies();
  expect([
    await send('/ui/index.html', `Cookie: desktop=${secret!.value}`, 'Sec-Fetch-Dest: document'),
    await send('//', 'Connection: Upgrade', 'Upgrade: websocket'),
    await send('/socket', 'Connection: Upgrade', 'Upgrade: websocket'),
  ]).toEqual(['403', '403', '403']);
  expect(await app.page.evaluate(() => qxDesktop!.jobs.get())).toEqual([]);
  const { church: _, ...bridge } = BRIDGE;
  // These methods only read, or return the number of things that they changed, which is zero.
  expect(await sendGarbage(app, bridge)).toEqual([
    'qx:shorts:auto-draft:viewed',
    'qx:shorts:diag:report',
    'qx:shorts:keep:set-look',
    'qx:shorts:library:add',
    'qx:shorts:onboarding:coach',
    'qx:shorts:sample:open',
    'qx:shorts:scratch:build-cancel',
    'qx:shorts:scratch:stop',
    'qx:shorts:scratch:swap-stop',
    'qx:shorts:social:seen',
    'qx:shorts:sources:list',
    'qx:shorts:telemetry:error',
    'qx:shorts:telemetry:event',
    'qx:shorts:tts:keep',
  ]);
  await app.quit();
  expect(existsSync(join(app.userDataDir, 'logs', 'last-crash.json'))).toBe(false);
});

test('every way out asks while an edit can’t be saved, and about a running film, too', async () => {
  const film = endlessFilm();
  const app = await startApp(film.start);
  const { page } = app;
  const { press, chord } = handsOn(app);
  const { videoPath } = makeShort(newFolder('source'));
  await openEditor(app, { path: videoPath, playbackUrl: createMediaProtocolUrl(videoPath) });
  await page.setViewport({ width: 1440, height: 900 });
  const file = join(app.userDataDir, 'projects', `${sampleProject.id}.tessaline`, 'project.json');
  await press('16:9');
  await sees(app, '저장됐어요');
  expect(readFileSync(file, 'utf8')).toContain('"16:9"');

  // Saving fails, because a folder has taken the place of the project's file.
  rmSync(file);
  mkdirSync(file);
  // The name is still being typed.
  await press('클립');
  await page.locator('::-p-text(이름 바꾸기)').click();
  await page.keyboard.type('산');
  const unsaved = '저장하지 못한 편집이 있어요';
  const running = '영상을 만들고 있어요';
  app.child.kill('SIGTERM');
  await sees(app, unsaved);
  await press('계속 편집하기');
  await sees(app, '저장 못 했어요');

  await film.begin(app);
  await chord('q');
  await sees(app, running);
  await press('그냥 끄기');
  await sees(app, unsaved);
  await press('계속 편집하기');
  void page.close({ runBeforeUnload: true }).catch(() => {});
  await sees(app, running);
  await press('그냥 끄기');
  await sees(app, unsaved);
  expect(film.left()).not.toEqual([]);
  void press('그래도 나가기').catch(() => {});
  expect(await app.ended).toBe(0);
  expect(film.left()).toEqual([]);
});
