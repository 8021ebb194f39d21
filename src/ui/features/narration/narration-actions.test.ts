import { beforeEach, expect, test, vi } from 'vitest';
import type { Caption } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { redoLine, retryFailedLine, speakAllLines } from './narration-actions.ts';
import { manner, narrating, setText } from './narration-store.ts';
import { dubClip } from './revoice.ts';

vi.mock('./narration-audio.ts', () => ({ audioSecondsOf: async () => 1, readNarration: async () => '' }));

let refused: string[] = [];
const speak = vi.fn(async ({ text }: { text: string }) => ({ ok: !refused.includes(text), path: text }));
const voice = vi.fn(async () => ({ ok: true, path: 'dub', trimmed: 0 }));
vi.stubGlobal('qxDesktop', {
  shorts: {
    tts: { speak, stitch: async () => ({ ok: true, path: 'track' }) },
    ai: { voice },
  },
});

const clip = sampleProject.clips[0]!;
const narration = () => editor.get().clip!.design.narration;
const told = () => narrating.get().told?.outcome.text;

beforeEach(() => {
  editor.open({ ...sampleProject, clips: [{ ...clip, design: { ...clip.design, silenceTrimMode: 'off' } }] });
  speak.mockClear();
  refused = [];
});

test('sentences that failed side by side come back in their order, whichever is tried first', async () => {
  setText(clip.id, 'A. B. C. D. E.');
  refused = ['B.', 'C.', 'E.'];
  await speakAllLines();
  refused = [];
  for (const index of [1, 1, 0]) await retryFailedLine(index);
  expect(narration()?.lines?.map(({ text }) => text)).toEqual(['A.', 'B.', 'C.', 'D.', 'E.']);
});

test('a narration that is taken back while a line is spoken stays away', async () => {
  setText(clip.id, 'A. B.');
  await speakAllLines();
  const redone = redoLine(1, 1.1, 'speed');
  editor.undo();
  await redone;
  expect(narration()).toBeUndefined();
});

test('a stop frees the panel at once, and the late answer neither speaks on nor disturbs the next run', async () => {
  const answers: (() => void)[] = [];
  const hang = () =>
    new Promise<never>((done) => answers.push(() => done({ ok: true, path: 'late' } as never)));
  speak.mockImplementationOnce(hang).mockImplementationOnce(hang);
  setText(clip.id, 'A. B.');
  const stopped = speakAllLines();
  await vi.waitUntil(() => answers[0]);
  narrating.get().stopper!.stop();
  setText(clip.id, 'C. D.');
  const next = speakAllLines();
  await vi.waitUntil(() => answers[1]);
  answers[0]!();
  await stopped;
  expect([narration(), narrating.get().busy, told()]).toEqual([
    undefined,
    'all',
    expect.stringContaining('1번째'),
  ]);
  answers[1]!();
  await next;
  expect(speak.mock.calls.map(([{ text }]) => text)).toEqual(['A.', 'C.', 'D.']);
});

test('nothing is spoken of a text that could not be joined', async () => {
  setText(clip.id, 'A. '.repeat(21));
  await speakAllLines();
  expect([speak.mock.calls, told()]).toEqual([[], expect.stringContaining('20문장')]);
});

test('a dubbing tells how many lines it left out, and one whose project was left is not paid twice', async () => {
  const captions = Array.from(
    { length: 83 },
    (_, place): Caption => ({
      ...clip.segments[0]!.captions[0]!,
      captionId: `${place}`,
      fromSeconds: place,
      toSeconds: place + 1,
      translation: { language: 'en', text: 'Hello' },
    }),
  );
  const segments = [{ ...clip.segments[0]!, sourceStart: 0, sourceEnd: 90, captions }];
  const project = { ...sampleProject, clips: [{ ...editor.get().clip!, segments }] };
  editor.open(project);
  manner.set({ lang: 'en' });
  voice.mockImplementationOnce(async () => {
    editor.open({ ...project, id: 'other' });
    return { ok: true, path: 'dub', trimmed: 0 };
  });
  await dubClip('hd');
  editor.open(project);
  expect(narration()).toBeUndefined();
  await dubClip('hd');
  expect(voice).toHaveBeenCalledTimes(1);
  expect([narration()?.path, told()]).toEqual(['dub', expect.stringContaining('3줄은 읽지 않았어요')]);
});
