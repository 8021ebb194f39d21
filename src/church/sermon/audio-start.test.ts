import { expect, test, vi } from 'vitest';
import type { AskerEvent } from '#bridge/contract.ts';
import { startFromAudio } from './audio-start.ts';

test('the sound of a sermon is heard early only in the language in which its project asks for it', async () => {
  const start = vi.fn(async () => ({ ok: true }));
  const hear = startFromAudio({
    start,
    jobs: { adopt: vi.fn(), cancel: vi.fn() },
    dropHeld: vi.fn(),
    probeVideo: vi.fn(),
  });
  for (const language of [undefined, 'ko', 'auto', 'en']) {
    const request = { language, church: { projectId: 'sermon' } };
    await hear({ request, audioPath: '/sermon.m4a', duration: 3600, asker: {} as AskerEvent });
  }
  expect(start.mock.calls).toMatchObject([
    [{}, { language: 'ko' }],
    [{}, { language: 'ko' }],
    [{}, { language: 'auto' }],
  ]);
});
