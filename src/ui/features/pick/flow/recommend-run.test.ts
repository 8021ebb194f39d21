import { afterEach, expect, test, vi } from 'vitest';
import type { RecommendAnswer, RecommendBody } from '#ai/recommend/requests.ts';
import { sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { askOf } from './ask-choices.ts';
import { cancelRecommend, runRecommend } from './recommend-run.ts';

afterEach(() => {
  editor.close();
  vi.unstubAllGlobals();
});

test.each([
  ['is lost', () => {}],
  ['is no longer waited for', () => cancelRecommend(sampleProject.id, false)],
])('when one of two lengths %s, only that one is ordered again', async (_, happen) => {
  const recommend = vi.fn(async ({ targetLength }: RecommendBody): Promise<RecommendAnswer> => {
    const isLost = targetLength === '60s' && recommend.mock.calls.length === 2;
    if (isLost) happen();
    const texts = { id: targetLength, title: '바다', hook: '', reason: '', emphasisKeywords: [] };
    return isLost ? { ok: false } : { ok: true, candidates: [{ ...texts, startSeconds: 0, endSeconds: 4 }] };
  });
  vi.stubGlobal('qxDesktop', { shorts: { recommend, recommendCancel: async () => ({ ok: true }) } });
  editor.open({ ...sampleProject, transcript: transcriptOf('바다가 정말 좋아요') });
  const { project } = editor.get();
  const press = async () => {
    await runRecommend(project, { ...askOf(project, null), lengths: ['30s', '60s'] });
    return recommend.mock.calls.map(([{ targetLength }]) => targetLength);
  };
  await press();
  expect(await press()).toEqual(['30s', '60s', '60s']);
  expect(editor.get().project.recommendations?.lengths).toEqual(['30s', '60s']);
  expect(await press()).toEqual(['30s', '60s', '60s', '30s', '60s']);
});
