// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { BatchState } from '#ui/features/batch/batch-state.ts';
import { batchStore } from '#ui/features/batch/batch-store.ts';
import { runsStore } from '#ui/features/church-drama/runs-store.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { RunningList } from './running-list.tsx';

test('each work that runs has a row of its own, also beside a finished batch of its project', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const film = { id: 'job-2', kind: 'render', projectId: 'p', state: 'running', percent: 45, endedAt: null };
  jobs.set({ rows: [film as never] });
  runsStore.set({ runs: [{ runId: 'r', status: 'running', items: [{ status: 'running' }] }] as never });
  const batch = { projectId: 'p', phase: 'done', asked: ['a', 'b'], done: [], failed: [{}, {}] };
  batchStore.set({ batch: batch as unknown as BatchState });
  const place = document.createElement('div');
  const root = createRoot(place);
  const rows = async () => {
    await act(() => root.render(<RunningList />));
    return [...place.querySelectorAll('button')].map(({ textContent }) => textContent);
  };
  expect(await rows()).toEqual(['못 만든 영상 2편', '영상을 만드는 중45%', '설교 드라마를 만드는 중0/1']);
  await act(() =>
    batchStore.set({ batch: { ...batch, phase: 'running', failed: [] } as unknown as BatchState }),
  );
  expect(await rows()).toEqual(['영상 만드는 중 1/245%', '설교 드라마를 만드는 중0/1']);
});
