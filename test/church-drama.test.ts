import { execFileSync } from 'node:child_process';
import { copyFileSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { StepBody } from '#church/drama/server-steps.ts';
import { projectFromSource } from '#editing/proposals/new-project.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project } from '#shared/project/project-types.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, newFolder } from './harness.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { PATIENCE_MS } from './soon.ts';

const SAMPLE = resolve('assets', 'sample', 'ko-talk');

/** An ffmpeg that draws at a tenth of the size: the shortest episode takes half a minute otherwise. */
function smallFfmpeg(): string {
  const folder = newFolder('programs');
  const real = execFileSync('sh', ['-c', 'command -v ffmpeg'], { encoding: 'utf8' }).trim();
  const script = `#!/usr/bin/env bash
args=("\${@//2160:3840/216:384}")
args=("\${args[@]//1080:1920/108:192}")
exec '${real}' "\${args[@]//1080x1920/108x192}"`;
  writeFileSync(join(folder, 'ffmpeg'), script, { mode: 0o755 });
  return folder;
}

/** Returns the path of its recording. */
async function addSermon({ page }: App): Promise<string> {
  const recording = join(newFolder('sermon'), 'sermon.mp4');
  copyFileSync(`${SAMPLE}.mp4`, recording);
  const file = await page.evaluate((videoPath) => qxDesktop!.shorts.inspectVideo({ videoPath }), recording);
  const transcript = JSON.parse(readFileSync(`${SAMPLE}-transcript.json`, 'utf8'));
  const begun = projectFromSource({ ...file, name: '주일 설교.mp4' }, '', 'sermon', new Date().toISOString());
  const project = applyCommand(begun, { type: 'set-transcript', transcript });
  await page.evaluate(
    (made) => qxDesktop!.project.create({ id: made.id, name: made.name, project: made }),
    project,
  );
  return recording;
}

async function openDramas(app: App) {
  await sizeWindow(app);
  await app.page.reload();
  const hands = handsOn(app);
  await hands.press('설교 드라마');
  return hands;
}

test('a drama that is killed in the middle resumes, pays for nothing twice and opens with captions', async () => {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const { churchDrama: server } = standIn;
  const first = await startAgainst(standIn, { church: true });
  await signIn(first, standIn);
  const recording = await addSermon(first);
  let hands = await openDramas(first);
  await first.page.waitForSelector('::-p-aria(이야기 찾기[role="button"]):not([aria-disabled])');
  await hands.picture('empty');
  await hands.press('이야기 찾기');
  await hands.press('성화');
  await first.page.waitForSelector('[aria-label="그림체"] [aria-pressed="true"]::-p-text(성화)');
  await hands.picture('proposals');

  // The server draws the third scene and charges for it, but its answer never arrives.
  const isThird = (body: StepBody) => body.step === 'scene' && body.scene === 2;
  server.after = (body) => isThird(body) && new Promise(() => {});
  await hands.press('1편 만들기');
  await hands.sees('이 인물들로 그릴까요?');
  await hands.picture('cast wait');
  await hands.press('이대로 그리기');
  await vi.waitUntil(() => server.ledger.some(isThird), PATIENCE_MS);
  await hands.picture('drawing');
  first.child.kill('SIGKILL');
  await first.ended;

  server.after = () => {};
  const app = await startAgainst(standIn, {
    church: true,
    userDataDir: first.userDataDir,
    env: { QX_BIN_DIR: smallFfmpeg() },
  });
  await signIn(app, standIn);
  hands = await openDramas(app);
  await hands.sees('앱이 꺼져서 멈췄어요');
  await hands.picture('interrupted');
  await hands.press('이어서 만들기');
  await hands.sees('자막 넣어 열기');
  const paid = server.ledger.map(({ step }) => step).join(' ');
  expect(paid).toBe('pick plan cast cast scene scene scene scene clip');
  expect(server.ledger[1]).toMatchObject({ style: 'sacred', mode: 'mix', title: '돌아온 아들' });
  await app.page.waitForFunction(
    () => document.querySelector<HTMLImageElement>('img[alt="장면 1"]')?.naturalWidth,
  );
  await hands.picture('done');

  await hands.press('자막 넣어 열기');
  await app.page.waitForSelector('[data-stage-frame]');
  await hands.picture('editor');
  const listed = await app.page.evaluate(() => qxDesktop!.church!.dramaRuns());
  const episode = listed.ok ? listed.runs[0]!.items[0]! : null;
  const folder = join(app.userDataDir, 'projects', `${episode?.projectMade}.tessaline`);
  const project: Project = JSON.parse(readFileSync(join(folder, 'project.json'), 'utf8'));
  expect(project.source).toMatchObject({ path: episode!.video });
  expect(project.source!.durationSeconds).toBeCloseTo(episode!.seconds!, 0);
  expect(project.clips[0]!.segments[0]!.captions.map(({ text }) => text).join(' ')).toContain('4만 2천');
  expect(episode!.said.join('')).toBe('');
  const made = JSON.parse(readFileSync(join(app.userDataDir, 'ai-made.json'), 'utf8'));
  expect(made.items[episode!.video!]).toMatchObject({ kind: 'video' });

  // The user deletes both projects, and then the videos that nothing uses any more.
  await app.page.evaluate(async (id) => {
    for (const each of ['sermon', id]) await qxDesktop!.project.remove({ id: each });
    await qxDesktop!.shorts.sources.list({});
  }, episode!.projectMade!);
  rmSync(recording);
  rmSync(episode!.video!);
  hands = await openDramas(app);
  await hands.press('영상 다시 잇기');
  await hands.press('작업 열기');
  await app.page.waitForSelector('[data-stage-frame]');
  await hands.sees('4만 2천');
  expect(server.ledger.map(({ step }) => step).join(' ')).toBe(paid);

  // The other scenes' buttons stay under the mouse while one scene is drawn anew.
  hands = await openDramas(app);
  // Within its episode, since a browser whose page is scrolled moves everything above instead.
  const placeOfScene = () =>
    app.page.$eval('img[alt="장면 1"]', (image) => {
      const [scene, episode] = [image, image.closest('article')!].map(
        (each) => each.getBoundingClientRect().y,
      );
      return scene! - episode!;
    });
  await hands.press('장면 1 다시 그리기');
  const place = await placeOfScene();
  await hands.press('다시 만들기');
  await hands.sees('다시 그리고 있어요');
  expect(await placeOfScene()).toBe(place);
  await app.quit();
});
