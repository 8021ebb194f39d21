import { afterEach, expect, test, vi } from 'vitest';
import type { RecommendAnswer, RecommendBody } from '#ai/recommend/requests.ts';
import { sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { paidRequest } from '../../../../../test/fixtures/paid-answers.ts';
import { askOf } from './ask-choices.ts';
import { cancelRecommend, runRecommend } from './recommend-run.ts';

afterEach(() => {
  editor.close();
  vi.unstubAllGlobals();
});

const BOTH = ['30s', '60s'];
const stop = () => cancelRecommend(sampleProject.id, false);

test.each([
  ['is lost', () => {}, BOTH, ['60s']],
  ['is no longer waited for', stop, BOTH, ['60s']],
  ['is given up', stop, ['30s'], []],
])('when one of two lengths %s, the other one isn’t ordered again', async (_, happen, next, missing) => {
  const recommend = vi.fn(async ({ targetLength }: RecommendBody): Promise<RecommendAnswer> => {
    const isLost = targetLength === '60s' && recommend.mock.calls.length === 2;
    if (isLost) happen();
    const texts = { id: targetLength, title: '바다', hook: '', reason: '', emphasisKeywords: [] };
    return isLost ? { ok: false } : { ok: true, candidates: [{ ...texts, startSeconds: 0, endSeconds: 4 }] };
  });
  const { ask, orders } = paidRequest('/api/recommend', recommend);
  const recommendCancel = async () => ({ ok: true });
  vi.stubGlobal('qxDesktop', { shorts: { recommend: ask, recommendCancel }, orders });
  editor.open({ ...sampleProject, transcript: transcriptOf('바다가 정말 좋아요') });
  const { project } = editor.get();
  const press = async (lengths: string[]) => {
    const before = recommend.mock.calls.length;
    await runRecommend(project, { ...askOf(project, null), lengths });
    return recommend.mock.calls.slice(before).map(([{ targetLength }]) => targetLength);
  };
  await press(BOTH);
  expect(await press(next)).toEqual(missing);
  expect(editor.get().project.recommendations?.lengths ?? ['30s']).toEqual(next);
  expect(await press(next)).toEqual(next);
});
