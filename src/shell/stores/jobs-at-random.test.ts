import { spawnSync } from 'node:child_process';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect } from 'vitest';
import { type ProcessFailure, runProcess } from '#kit/process/run-process.ts';
import { createSegmentQueue } from '#kit/segment-queue.ts';
import { posixTest } from '../../../test/posix.ts';
import { createJobBoard, type JobRow } from './job-board.ts';
import { createKeepAwake } from './keep-awake.ts';
import { createTempFolders } from './temp-folders.ts';

posixTest('twenty jobs that are stopped at any moment leave nothing behind', async () => {
  const root = await mkdtemp(join(tmpdir(), 'jobs-'));
  const folders = createTempFolders(() => root);
  let pushed: JobRow[] = [];
  const board = createJobBoard({
    emit: (_, rows) => {
      pushed = rows;
    },
  });
  const blockers = new Set<number>();
  const awake = createKeepAwake(() => {
    blockers.add(1);
    return () => void blockers.delete(1);
  });
  const queues = [createSegmentQueue(), createSegmentQueue(), createSegmentQueue()];

  /** Encodes half a minute of noise in a separate folder, like a render. */
  const encode = async (signal: AbortSignal, seconds: number, id: string) => {
    board.progress(id, { started: true });
    const dir = await folders.createShortsTempDir();
    try {
      const source = `testsrc2=size=640x360:rate=30:duration=${seconds}`;
      const args = ['-f', 'lavfi', '-i', source, '-movflags', '+faststart', join(dir, '결과.mp4')];
      await runProcess('ffmpeg', args, { signal, killSignal: 'SIGTERM', timeoutMs: 60_000 });
      return { ok: true };
    } finally {
      await folders.dropRenderTempDir(dir);
    }
  };

  const answers = await Promise.all(
    Array.from({ length: 20 }, (_, n) => {
      // Every fourth job is short and runs to its end. The others are stopped at random times, some while they wait.
      const runs = n % 4 === 0;
      const stop = new AbortController();
      if (!runs) setTimeout(() => stop.abort(), Math.random() * 1500);
      return board.track({ kind: 'render', projectId: `p${n}`, waiting: true }, (id) =>
        queues[n % 3]!.run(
          () => awake.during('render', () => encode(stop.signal, runs ? 0.2 : 600, id)),
          stop.signal,
        ).catch((error: ProcessFailure) => {
          expect(error.message).toMatch(/cancelled$|^aborted$/);
          return { ok: false, reason: 'cancelled' };
        }),
      );
    }),
  );

  expect(answers.map(({ ok }) => ok)).toEqual(answers.map((_, n) => n % 4 === 0));
  expect(pushed).toEqual(board.snapshot());
  expect(pushed.map(({ state, reason, ahead }) => [state, reason, ahead])).toEqual(
    answers.map(({ ok }) => (ok ? ['done', null, 0] : ['failed', 'cancelled', 0])),
  );
  expect(await readdir(root)).toEqual([]);
  expect(spawnSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).stdout).not.toContain(root);
  expect([awake.count(), blockers.size]).toEqual([0, 0]);
  await rm(root, { recursive: true });
});
