import { afterEach, expect, test, vi } from 'vitest';
import { storedSession } from '#editing/proposals/asking/ask.ts';
import { sampleSessionFromText } from '#editing/proposals/text-session.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { talkTranscript } from '#ui/editor-fixture.ts';
import { editor } from '../project/editor-store.ts';
import { followGraft, withGraft } from './dict-graft.ts';

const first = talkTranscript();
// The second transcript has other sentences, so proposals for the first one would not fit.
const grafted = { ...first, sentences: first.sentences.slice(0, -1) };
const sentenceCount = ({ transcript } = editor.get().project) => transcript!.sentences.length;

function heard() {
  const listeners: Record<string, (push: object) => void> = {};
  const on = (name: string) => (listener: (push: object) => void) => {
    listeners[name] = listener;
    return () => delete listeners[name];
  };
  vi.stubGlobal('qxDesktop', { transcribe: { onGraft: on('graft'), onDictProgress: on('progress') } });
  editor.open(
    edited(
      { ...sampleProject, clips: [] },
      { type: 'set-transcript', transcript: first },
      { type: 'set-recommendations', session: sampleSessionFromText(first, 90)! },
    ),
  );
  followGraft([]);
  const { project } = editor.get();
  const push = (name: string, fields: object) => listeners[name]?.({ projectId: project.id, ...fields });
  return { project, push };
}

afterEach(() => void vi.unstubAllGlobals());

test('a hearing that is about to end is waited for, and the proposals outlive its transcript', async () => {
  const { project, push } = heard();
  push('progress', { percent: 90, etaMs: 500 });
  const asked = withGraft(project, 60_000);
  push('graft', { projectId: 'another', transcript: first });
  push('graft', { transcript: grafted });
  expect(sentenceCount(await asked)).toBe(grafted.sentences.length);
  expect(storedSession(await asked)?.candidates).toEqual(storedSession(project)!.candidates);
});

test('a long hearing holds nobody up, and comes too late once there is a clip', async () => {
  const { project, push } = heard();
  push('progress', { percent: 5, etaMs: 600_000 });
  expect(await withGraft(project, 60_000)).toBe(project);
  editor.dispatch({ type: 'add-clip', clipId: 'clip', title: '' });
  push('graft', { transcript: grafted });
  expect(sentenceCount(await withGraft(project))).toBe(first.sentences.length);
});

test('a hearing without any marks is no single endless sentence', async () => {
  const { project, push } = heard();
  const words = first.words.map((word) => ({ ...word, text: word.text.replace(/[.?!…]/g, '') }));
  const whole = {
    ...first.sentences[0]!,
    text: words.map(({ text }) => text).join(' '),
    end: words.at(-1)!.end,
    wordEnd: words.length - 1,
  };
  push('graft', { transcript: { ...first, words, sentences: [whole] } });
  expect(sentenceCount(await withGraft(project))).toBeGreaterThan(5);
});
