import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { heldUpright } from '#media/testing/held-upright.ts';
import { createAngleAdder } from './angles.ts';

const dir = mkdtempSync(join(tmpdir(), 'angles-'));
afterAll(() => rmSync(dir, { recursive: true, force: true }));
const given = (name: string) => join(dir, name);

/** Claps at irregular times. The camera starts 2.5 s later, films in portrait, and records a muffled sound. */
const CLAPS = '0.4*sin(3000*t)*exp(-30*mod(t*t/3,0.9))';
beforeAll(async () => {
  const picture = ['-f', 'lavfi', '-i', 'color=s=64x36:r=5:d=30'];
  const clap = ['-f', 'lavfi', '-i', `aevalsrc='${CLAPS}':s=16000:d=30`];
  const make = (...args: string[]) => runProcess('ffmpeg', args);
  await make(...picture, ...clap, '-preset', 'ultrafast', given('source.mp4'));
  await make('-ss', '2.5', '-i', given('source.mp4'), '-af', 'lowpass=f=900', given('camera.mov'));
  heldUpright(given('camera.mov'));
  await make(...picture, given('silent.mp4'));
  await make('-i', given('source.mp4'), '-vn', given('sound.mp4'));
  for (const [id, path] of [
    ['one', given('source.mp4')],
    ['lost', given('deleted.mp4')],
  ] as const) {
    mkdirSync(given(`${id}.tessaline`));
    writeFileSync(given(`${id}.tessaline/project.json`), JSON.stringify({ source: { path } }));
  }
});

function pick(...filePaths: string[]) {
  const openDialog = vi.fn(async () => ({ canceled: filePaths.length === 0, filePaths }));
  const persistShortsSourceVideo = vi.fn(async (filePath: string) => ({
    filePath,
    originalName: '',
    reused: false,
  }));
  const add = createAngleAdder({
    projectsDir: dir,
    openDialog,
    persistShortsSourceVideo,
    probe: createMediaProbe((program) => program),
    resolveMediaBinary: (program) => program,
  });
  return {
    openDialog,
    persistShortsSourceVideo,
    add: (projectId: string) => add({} as never, { projectId }),
  };
}

it('adds a camera at its time, as it is shown', async () => {
  expect(await pick(given('camera.mov')).add('one')).toEqual({
    ok: true,
    synced: true,
    angle: {
      id: expect.any(String),
      path: given('camera.mov'),
      name: 'camera.mov',
      offset: expect.closeTo(-2.5, 1),
      confidence: expect.any(Number),
      durationSeconds: expect.closeTo(27.5, 0),
      width: 36,
      height: 64,
      playbackUrl: expect.stringMatching(/^qx-media:/),
    },
  });
  expect(await pick(given('silent.mp4')).add('one')).toMatchObject({
    ok: true,
    synced: false,
    angle: { offset: 0, confidence: 0 },
  });
});

it('asks for a film only when there is a source, and copies only what is one', async () => {
  const lost = pick(given('camera.mov'));
  expect(await lost.add('lost')).toEqual({ ok: false, reason: 'no-source' });
  expect(await lost.add('../one')).toEqual({ ok: false, reason: 'invalid-id' });
  expect(lost.openDialog).not.toHaveBeenCalled();
  expect(await pick().add('one')).toEqual({ canceled: true });

  const sound = pick(given('sound.mp4'));
  expect(await sound.add('one')).toEqual({ ok: false, reason: 'unreadable' });
  expect(sound.persistShortsSourceVideo).not.toHaveBeenCalled();
});
