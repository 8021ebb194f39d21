import { afterEach, expect, test, vi } from 'vitest';
import type { RecommendAnswer, RecommendBody } from '#ai/recommend/requests.ts';
import { sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { paidRequest } from '../../../../../test/fixtures/paid-answers.ts';
import { askOf, firstAsk, rememberAsk } from './ask-choices.ts';
import { flowOf } from './flow-store.ts';
import { cancelRecommend, runRecommend } from './recommend-run.ts';

afterEach(() => {
  editor.close();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const BOTH = ['30s', '60s'];
const stop = () => cancelRecommend(sampleProject.id, false);

test.each([
  ['is lost', () => {}, BOTH, ['60s']],
  ['is no longer waited for', stop, BOTH, ['60s']],
  ['is given up', stop, ['30s'], []],
  ['is lost, and the other one seen and asked for alone', () => {}, ['30s'], ['30s']],
])(
  'when one of two lengths %s, only what the user doesn’t have yet is ordered',
  async (_, happen, next, missing) => {
    const recommend = vi.fn(async ({ targetLength }: RecommendBody): Promise<RecommendAnswer> => {
      const isLost = targetLength === '60s' && recommend.mock.calls.length === 2;
      if (isLost) happen();
      const texts = { id: targetLength, title: '바다', hook: '', reason: '', emphasisKeywords: [] };
      return isLost
        ? { ok: false }
        : { ok: true, candidates: [{ ...texts, startSeconds: 0, endSeconds: 4 }] };
    });
    const { ask, orders } = paidRequest('/api/recommend', recommend);
    const recommendCancel = async () => ({ ok: true });
    vi.stubGlobal('qxDesktop', { shorts: { recommend: ask, recommendCancel }, orders });
    const kept = new Map<string, string>();
    vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
    editor.open({ ...sampleProject, transcript: transcriptOf('바다가 정말 좋아요') });
    const { project } = editor.get();
    const press = async (lengths: string[], instructions = '') => {
      const before = recommend.mock.calls.length;
      await runRecommend(project, { ...askOf(project, null), lengths, instructions });
      return recommend.mock.calls.slice(before).map(([{ targetLength }]) => targetLength);
    };
    await press(BOTH);
    await press(['30s'], '파도');
    // What a page has received and used is forgotten after an hour.
    vi.setSystemTime(Date.now() + 2 * 60 * 60_000);
    expect(await press(next)).toEqual(missing);
    expect(editor.get().project.recommendations?.lengths ?? ['30s']).toEqual(next);
    expect(await press(next)).toEqual(next);
  },
);

test('after a restart, the press for two lengths orders others, though not all scenes had room in the list', async () => {
  const recommend = vi.fn(async ({ targetLength }: RecommendBody): Promise<RecommendAnswer> => {
    const texts = { title: '바다', hook: '', reason: '', emphasisKeywords: [] };
    const candidates = Array.from({ length: 8 }, (_, at) => ({
      ...texts,
      id: `${at}`,
      startSeconds: at,
      endSeconds: at + Number.parseInt(targetLength, 10),
    }));
    return { ok: true, candidates };
  });
  const { ask, reload, orders } = paidRequest('/api/recommend', recommend);
  // The server doesn't learn the session.
  const sent = ({ session: _, ...body }: RecommendBody) => ask(body);
  vi.stubGlobal('qxDesktop', { shorts: { recommend: sent }, orders });
  editor.open({ ...sampleProject, transcript: transcriptOf('바다가 정말 좋아요') });
  const press = () => {
    const { project } = editor.get();
    return runRecommend(project, { ...askOf(project, null), lengths: BOTH });
  };
  await press();
  reload();
  await press();
  expect(recommend.mock.calls.map(([{ targetLength }]) => targetLength)).toEqual([...BOTH, ...BOTH]);
});

test('until its scenes have come, the form shows what was asked for, so that the same press gets them after a restart', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  const scene = { id: 'a', title: '바다', hook: '', reason: '', emphasisKeywords: [], startSeconds: 0 };
  const recommend = async () => ({ ok: true, candidates: [{ ...scene, endSeconds: 4 }] });
  vi.stubGlobal('qxDesktop', { shorts: { recommend } });
  editor.open({ ...sampleProject, transcript: transcriptOf('바다가 정말 좋아요') });
  const { project } = editor.get();
  const usual = askOf(project, null);
  const asked = { ...usual, lengths: BOTH, instructions: '파도' };
  rememberAsk(project, asked);
  expect(firstAsk(project, null)).toEqual(asked);
  await runRecommend(project, usual);
  const { project: now } = editor.get();
  expect(firstAsk(now, now.recommendations!)).toEqual(usual);
});

test('only a lost connection is told as one, and not a refusal of the server', async () => {
  editor.open({ ...sampleProject, transcript: transcriptOf('바다가 정말 좋아요') });
  const { project } = editor.get();
  const toldAfter = async (reason?: string) => {
    vi.stubGlobal('qxDesktop', { shorts: { recommend: async () => ({ ok: false, reason }) } });
    await runRecommend(project, askOf(project, null));
    return flowOf(project.id).outcome?.text;
  };
  expect(await toldAfter('network')).toContain('인터넷 연결');
  expect(await toldAfter()).not.toContain('인터넷');
});
