import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type Revision, revised, type Version } from '#shared/changes.ts';
import type { Aspect } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import { requestedOf } from '#timing/plan-length.ts';
import { createEditor } from '#ui/editor/project/editor-store.ts';
import { createStageDocuments, drawnCaptions } from './stage-document.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A fake core that responds on command. */
function createCore() {
  const asked: { payload: RenderPayload; answer: () => Promise<void> }[] = [];
  let held: Version | null = null;
  const captionsOfRevision = (revision: Revision) =>
    new Promise<StageCaptions>((done) => {
      held = revised(held, revision);
      const payload = held!.value as RenderPayload;
      const answer = async () => {
        const timeMap = { spans: [], ids: [], durationSeconds: 0, playbackSpeed: 1 };
        done({
          assText: payload.title?.line1,
          requested: requestedOf(payload),
          timeMap,
        } as unknown as StageCaptions);
        await vi.advanceTimersByTimeAsync(0);
      };
      asked.push({ payload, answer });
    });
  return { asked, stage: () => ({ captionsOfRevision }) };
}

it('asks once for edits that follow each other, and takes no answer about cuts that have changed', async () => {
  const editor = createEditor();
  editor.open(sampleProject);
  const { asked, stage } = createCore();
  const documents = createStageDocuments(editor, stage);
  const title = (line1: string) =>
    editor.dispatch({ type: 'set-title', clipId: 'clip', title: { mode: 'fixed', line1 } });
  const shown = () => documents.get().captions?.assText;

  for (const text of ['바', '바다', '바다에']) title(text);
  await vi.advanceTimersByTimeAsync(500);
  expect(asked).toHaveLength(1);
  await asked[0]!.answer();
  await vi.advanceTimersByTimeAsync(500);
  await asked[1]!.answer();
  expect([asked.length, shown()]).toEqual([2, '바다에']);

  // A response is still useful when only the title has changed since, but not after a cut was trimmed.
  title('바다에서');
  await vi.advanceTimersByTimeAsync(500);
  title('바다에서 하루');
  await asked[2]!.answer();
  expect(shown()).toBe('바다에서');
  await vi.advanceTimersByTimeAsync(500);
  editor.dispatch({ type: 'trim-segment', clipId: 'clip', segmentId: 'a', sourceStart: 0, sourceEnd: 3 });
  await asked[3]!.answer();
  expect(shown()).toBe('바다에서');
  expect(documents.get().map?.durationSeconds).toBe(8);
  documents.end();
});

it('shows the texts of a clip at once when it is opened again', async () => {
  const editor = createEditor();
  editor.open(sampleProject);
  const { asked, stage } = createCore();
  const documents = createStageDocuments(editor, stage);
  editor.dispatch({ type: 'set-title', clipId: 'clip', title: { mode: 'fixed', line1: '바다' } });
  const segments = [{ id: 'c', sourceStart: 0, sourceEnd: 4 }];
  await vi.advanceTimersByTimeAsync(500);
  await asked.at(-1)!.answer();
  await vi.advanceTimersByTimeAsync(500);
  await asked.at(-1)!.answer();
  const shownFor = (clipId: string) => {
    editor.openClip(clipId);
    return documents.get().captions?.assText;
  };
  editor.dispatch({ type: 'add-clip', clipId: 'other', title: '', segments });
  expect([shownFor('other'), shownFor('clip')]).toEqual([undefined, '바다']);
  documents.end();
});

it('draws no texts that were placed for a frame of another shape', () => {
  const captions = { playRes: { x: 1080, y: 1920 } } as StageCaptions;
  const drawn = (aspect?: Aspect) => drawnCaptions({ payload: { aspect }, captions, map: null });
  expect([drawn(), drawn('9:16'), drawn('1:1')]).toEqual([captions, captions, null]);
});
