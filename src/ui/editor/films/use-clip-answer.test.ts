import { afterEach, expect, test, vi } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { createEditor } from '../project/editor-store.ts';
import { type ClipAnswer, followClipAnswer } from './use-clip-answer.ts';

afterEach(() => void vi.useRealTimers());

test('the core is asked after each rest, one question at a time, and only the answer to the last edit counts', async () => {
  vi.useFakeTimers();
  const editor = createEditor();
  editor.open(sampleProject);
  const type = (line1: string) =>
    editor.dispatch({ type: 'set-title', clipId: editor.get().clip!.id, title: { mode: 'intro', line1 } });
  const asked: { line?: string; resolve(answer: string): void; reject(error: Error): void }[] = [];
  let told: ClipAnswer<string> | undefined;
  const ask = (line?: string) =>
    new Promise<string>((resolve, reject) => asked.push({ line, resolve, reject }));
  const end = followClipAnswer(
    editor,
    ({ title }) => ask(title?.line1),
    (answer) => {
      told = answer;
    },
  );
  const rest = () => vi.advanceTimersByTimeAsync(250);

  type('가');
  type('가나');
  await rest();
  type('가나다');
  await rest();
  expect(asked.map(({ line }) => line)).toEqual(['가나']);
  asked[0]!.resolve('old');
  await rest();
  expect(told).toEqual({ value: null, state: 'asking' });
  asked[1]!.resolve('new');
  await rest();
  expect([asked[1]!.line, told]).toEqual(['가나다', { value: 'new', state: 'ready' }]);

  type('라');
  await rest();
  expect(told).toEqual({ value: 'new', state: 'asking' });
  asked[2]!.reject(new Error());
  await rest();
  expect(told).toEqual({ value: null, state: 'failed' });

  type('마');
  end();
  await rest();
  expect(asked).toHaveLength(3);
});
