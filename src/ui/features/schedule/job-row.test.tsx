// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { SocialJob } from '#shared/social.ts';
import { JobRow } from './job-row.tsx';
import { JOB_EDIT } from './ko-schedule.ts';

test('a text that is being changed stays when the time of its post comes, and says that it is too late', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('CSS', { escape: String });
  const scheduledAt = '2026-05-01T12:00:00Z';
  const texts = { title: '바다', description: '파도 소리', tags: [] };
  const job = {
    id: 'job',
    platform: 'youtube',
    status: 'queued',
    scheduledAt,
    ...texts,
  } as unknown as SocialJob;
  const drag = { draggable: false, onDragStart() {}, onDragEnd() {} };
  const place = document.createElement('div');
  const root = createRoot(place);
  const showAt = (now: string) =>
    act(() =>
      root.render(
        <JobRow
          job={job}
          isEarlier={false}
          ledger={{ entries: [] } as never}
          now={Date.parse(now)}
          drag={drag}
          onMove={() => {}}
        />,
      ),
    );
  await showAt('2026-05-01T10:00:00Z');
  const open = [...place.querySelectorAll('button')].find((one) => one.textContent === JOB_EDIT.open)!;
  await act(() => open.click());
  const field = place.querySelector('textarea')!;
  await showAt('2026-05-01T12:00:00Z');
  expect(place.querySelector('textarea')).toBe(field);
  expect(place.textContent).toContain(JOB_EDIT.late);
});
