import { expect, test } from 'vitest';
import type { JobRow } from '#shell/stores/job-board.ts';
import {
  heardPercent,
  jobLabel,
  lastFinishedJobLine,
  projectJobLine,
  renderProgressText,
  shownTranscribePercent,
} from './job-lines.ts';

const row: JobRow = {
  id: 'job-1',
  kind: 'render',
  projectId: 'p',
  state: 'running',
  percent: 40,
  phase: null,
  startedAt: 1000,
  endedAt: null,
  seen: false,
  reason: null,
  durationSeconds: null,
  runAt: null,
  provider: null,
  held: false,
  ahead: 0,
};
const ended = { state: 'failed', endedAt: 2000, startedAt: 1500 } as const;

test('a film that is made tells how far and how long', () => {
  const at = (percent: number, index = 0, count = 1) => ({ percent, index, count });
  const cases: [Parameters<typeof renderProgressText>, string][] = [
    [['one', null, null], '영상을 만들고 있어요…'],
    [['one', at(41.6), 83], '영상을 만들고 있어요 42% · 1분 남았어요'],
    [['one', at(41, 3, 3), 32], '영상을 만들고 있어요 41% · 3/3편 · 30초 남았어요'],
    [['one', at(100), 12], '영상을 만들고 있어요 100% · 거의 다 됐어요'],
    [['preview', at(10), Number.NaN], '미리보기를 만들고 있어요 10%'],
  ];
  for (const [given, text] of cases) expect(renderProgressText(...given)).toBe(text);
});

test('a project tells of its running work, then of what failed, then of what waits for it', () => {
  const line = (...rows: JobRow[]) => projectJobLine(rows, 'p', ['recommend'], 0);
  expect(line(row)).toEqual({ text: '영상을 만드는 중 40%', state: 'running' });
  expect(line({ ...row, ...ended, reason: 'failed' })?.state).toBe('failed');
  // A job stopped by the user isn't a failure, and doesn't hide an earlier one.
  const earlier = { ...row, ...ended, startedAt: 1200, reason: 'failed' };
  expect(line(earlier, { ...row, ...ended, reason: 'cancelled' })?.state).toBe('failed');
  expect(line({ ...row, ...ended, reason: 'cancelled' })?.state).toBe('done');
  expect(projectJobLine([row], 'other', [], 0)).toBeNull();
});

test('rows of several films name the one that is made', () => {
  expect(jobLabel({ ...row, phase: '2/5' }, 0)).toEqual({
    label: '영상 만드는 중 2/5',
    detail: '40%',
  });
  expect(jobLabel({ ...row, state: 'waiting', ahead: 2 }, 0).detail).toBe('앞에 2개가 있어요');
});

test('the last end is told', () => {
  const done = { ...row, id: 'job-2', state: 'done', endedAt: 3000 } as const;
  const toast = lastFinishedJobLine([done, { ...row, ...ended }], () => true);
  expect(toast).toMatchObject({ id: 'job-2', action: 'open', failed: false });
});

test('speech recognition on this computer moves on with time, never to its end', () => {
  const heard = { percent: 10, provider: 'local', runAt: 0, durationSeconds: 380 };
  expect(shownTranscribePercent(heard, 50_000)).toBe(50);
  expect(shownTranscribePercent(heard, 500_000)).toBe(99);
  expect(shownTranscribePercent({ ...heard, provider: 'gemini' }, 50_000)).toBe(10);
  // While nothing has been recognised, the estimate stays below the next step.
  expect(heardPercent({ ...row, ...heard, percent: 0 }, 500_000)).toBe(5);
  expect(heardPercent({ ...row, ...heard, percent: 98 }, 500_000)).toBe(99);
});
