// @vitest-environment jsdom
import { tmpdir } from 'node:os';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { registerBatchChannels } from '#exports/batch/batch-channels.ts';
import { createBatchStop } from '#exports/batch/batch-render.ts';
import { createSingleExport } from '#exports/single-export.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { FileRenderOptions } from '#render/encode/render-file.ts';
import { createJobBoard } from '#shell/stores/job-board.ts';
import type { BatchState } from '#ui/features/batch/batch-state.ts';
import { batchStore } from '#ui/features/batch/batch-store.ts';
import { runsStore } from '#ui/features/church-drama/runs-store.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { RunningList } from './running-list.tsx';

async function shownRows() {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const place = document.createElement('div');
  const root = createRoot(place);
  await act(() => root.render(<RunningList />));
  const rows = [...place.querySelectorAll('button')].map(({ textContent }) => textContent);
  await act(() => root.unmount());
  return rows;
}

test('of several films, each is named, and those that wait for another say so', async () => {
  const inTurn = createSerialQueue();
  const ends: (() => void)[] = [];
  const services = {
    jobBoard: createJobBoard({ emit: (_, rows) => jobs.set({ rows }) }),
    renderShortPayloadToFile: (_: unknown, outputPath: string, { onProgress }: FileRenderOptions) =>
      inTurn(async () => {
        onProgress!({ percent: 40, phase: 'body' });
        await new Promise<void>((end) => ends.push(end));
        return { outputPath };
      }),
    finishFilm: async () => ({}),
    showShortsRenderNotification() {},
    savePlaces: { takeTicket: () => ({ path: `${tmpdir()}/a.mp4` }) },
    batchStop: createBatchStop(),
    exportFolder: { resolveBatchFolder: async () => ({ folder: tmpdir() }) },
  } as never;
  const event = { sender: { isDestroyed: () => true } } as never;
  const film = (title: string) => ({ videoPath: '/a.mp4', candidate: { title } }) as never;
  const handlers = new Map<string, (...args: unknown[]) => unknown>();
  registerBatchChannels({ registerTrustedShortsHandle: handlers.set.bind(handlers) as never }, services);
  handlers.get('qx:shorts:render-batch')!(event, { items: [film('바다'), film('강')] });
  await vi.waitFor(() => expect(ends).toHaveLength(1));
  void createSingleExport(services)(event, film('산'), { saveTicket: 'ticket' });
  expect(await shownRows()).toEqual([
    '영상 만드는 중 1/2 · 바다20%',
    '영상을 만드는 중 · 산앞에 1개가 있어요',
  ]);
  ends[0]!();
  await vi.waitFor(() => expect(ends).toHaveLength(2));
  expect(await shownRows()).toEqual(['영상을 만드는 중 · 강곧 시작해요', '영상을 만드는 중 · 산40%']);
});

test('each work that runs has a row of its own, also beside a finished batch of its project', async () => {
  const film = { id: 'job-2', kind: 'render', projectId: 'p', percent: 45, startedAt: 1, endedAt: null };
  jobs.set({ rows: [film as never] });
  runsStore.set({ runs: [{ runId: 'r', status: 'running', items: [{ status: 'running' }] }] as never });
  const batch = { projectId: 'p', key: 1, phase: 'done', asked: ['a', 'b'], done: [], failed: [{}, {}] };
  batchStore.set({ batch: batch as unknown as BatchState });
  expect(await shownRows()).toEqual([
    '못 만든 영상 2편',
    '영상을 만드는 중45%',
    '설교 드라마를 만드는 중0/1',
  ]);
  batchStore.set({ batch: { ...batch, phase: 'running', failed: [] } as unknown as BatchState });
  expect(await shownRows()).toEqual(['영상 만드는 중 1/245%', '설교 드라마를 만드는 중0/1']);
});
