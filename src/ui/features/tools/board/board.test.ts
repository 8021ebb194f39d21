import { expect, test, vi } from 'vitest';
import { AI_PROMPT_MAX } from '#shared/ai-kinds.ts';
import type { ThumbMode } from '#shared/thumb-rules.ts';
import type { PickedVideo } from '#templates/tools/requests.ts';
import {
  aiThumbEditWords,
  arrangeAiShots,
  REDO_REASONS,
  type RedoReason,
  readBoardLook,
  thumbAiPrompt,
  thumbEditPrompt,
} from './board-requests.ts';
import { createBoard } from './board-store.ts';

const VIDEO = {
  token: 'token',
  name: 'a.mp4',
  durationSeconds: 12.5,
  width: 640,
  height: 360,
} as PickedVideo;

function setUp(holds: object[] = []) {
  const bridge = {
    thumb: vi.fn().mockResolvedValue({ ok: true, ticket: 'preview', url: '' }),
    thumbAi: vi.fn().mockResolvedValue({ ok: true, items: [{ ticket: 'ai', url: '' }] }),
    thumbAiState: vi.fn().mockResolvedValue({ ok: true, items: [], holds, lost: 0, running: false }),
    thumbSave: vi.fn(),
  };
  return { bridge, ...createBoard(VIDEO, bridge) };
}

test('the longest prompts are still taken by the core', () => {
  const lines = Array(2).fill('가'.repeat(14));
  const words = aiThumbEditWords(`${'a'.repeat(79)}😀`);
  expect(words).toBe('a'.repeat(79));
  const redos = Object.keys(REDO_REASONS).map((redo) => thumbAiPrompt(lines, '16:9', redo as RedoReason));
  for (const prompt of [...redos, thumbEditPrompt(lines, '16:9', `${words}a`)])
    expect(prompt.length).toBeLessThanOrEqual(AI_PROMPT_MAX);
});

test('the latest set is shown with what came after it, and then everything else that was paid for', () => {
  const kept = 'set:a one edit set:b set:b edit fix:b edit one edit'.split(' ').map((text, seq) => {
    const [mode, bundle] = text.split(':') as [ThumbMode, string?];
    return { ticket: '', url: '', lines: [], second: 0, mode, bundle, seq };
  });
  expect(arrangeAiShots(kept.reverse())).toMatchObject({
    shots: [3, 4, 6, 8].map((seq) => ({ seq })),
    edit: { now: { seq: 9 }, prev: { seq: 7 } },
    earlier: [5, 2, 1, 0].map((seq) => ({ seq })),
  });
});

test('a remembered look that is no more gives the first', () =>
  expect(readBoardLook({ presetId: 'gone', color: '#fff' })).toEqual({ presetId: 'plain', color: null }));

test('a slow answer never replaces a newer picture, also at the video’s very end', async () => {
  const { bridge, store, aiPress, previewPress } = setUp();
  let answer = (_: unknown) => {};
  bridge.thumbAi.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  store.set({ line2: ' 제목 ', second: 12.346, color: '#AABBCC' });
  const slow = aiPress('set');
  await previewPress();
  answer({ ok: true, items: [{ ticket: 'late' }] });
  await slow;
  expect(store.get()).toMatchObject({ shown: { ticket: 'preview' }, busy: null });
  const request = bridge.thumb.mock.calls[0]![0];
  expect(request).toMatchObject({
    second: 12.35,
    payload: {
      candidate: { segments: [{ sourceStartSeconds: 12, sourceEndSeconds: 12.5 }] },
      title: { line2Color: '#aabbcc' },
    },
  });
  // With a room, a long title would stay in one row of smaller letters.
  expect(request).not.toHaveProperty('payload.title.room');
});

test('a line that the core would drop stops an AI press; what was sent before needs nothing of the board', async () => {
  const held = { mode: 'edit', prompt: 'sent', words: '밝게', lines: ['가'], second: 3, from: 'earlier' };
  const { bridge, store, aiPress, editPress, readAiState } = setUp([held]);
  store.set({ line1: '가'.repeat(15) });
  await aiPress('set');
  expect(store.get().status?.text).toContain('14자');
  await readAiState();
  await editPress();
  expect(bridge.thumbAi.mock.calls).toMatchObject([[{ ...held, resume: true }]]);
});
