import { expect, test, vi } from 'vitest';
import type { AiFeatures } from '#ai/create/ai-features.ts';
import { paidRequest } from '../../../../test/fixtures/paid-answers.ts';
import { aiMake, editDraft, showMadeBy } from './ai-store.ts';
import { makeFromForm, makeWithAi } from './make-runner.ts';

test('comments that came while another user was signed in are there for the one who ordered them', async () => {
  const comments = [{ nick: '갈매기', text: '바다다' }];
  const write = vi.fn(async () => {
    showMadeBy('jiyoung');
    return { ok: true, status: 'done', comments };
  });
  const { ask: create, orders } = paidRequest('/api/copy', write);
  const features = async () => ({ on: ['comments'], made: {}, pending: [] });
  vi.stubGlobal('qxDesktop', { shorts: { ai: { features, create } }, orders });
  const press = async () => {
    showMadeBy('minsu');
    await makeWithAi({ kind: 'comments', option: 'five', tone: 'empathy', prompt: '바다' }, 'clip');
    return aiMake.get().comments.clip;
  };
  expect(await press()).toBeUndefined();
  expect([await press(), write.mock.calls.length]).toMatchObject([{ comments, isUsed: false }, 1]);
  vi.unstubAllGlobals();
});

test('comments of an earlier press stay below the new ones', async () => {
  const written = [1, 2].map((press) => ({ nick: '갈매기', text: `바다 ${press}` }));
  let presses = 0;
  const create = async () => ({ ok: true, status: 'done', comments: [written[presses++]] });
  const features = async () => ({ on: ['comments'], made: {}, pending: [] });
  vi.stubGlobal('qxDesktop', { shorts: { ai: { features, create } } });
  for (const _ of written)
    await makeWithAi({ kind: 'comments', option: 'five', tone: 'empathy', prompt: '바다' }, 'other');
  expect(aiMake.get().comments.other).toMatchObject({ comments: [written[1]], earlier: [written[0]] });
  vi.unstubAllGlobals();
});

test('a refused picture and the length of a song leave the form as the user has filled it in', async () => {
  const create = vi.fn(async (_: object) => ({ ok: false, reason: 'blocked' }));
  vi.stubGlobal('qxDesktop', { shorts: { ai: { features: async () => null, create } } });
  const offer = { on: ['image', 'music'], options: { music: ['fit'] } } as unknown as AiFeatures;
  const press = (words: string, seconds: number) =>
    makeFromForm(aiMake.get().draft, offer, {
      projectId: 'p',
      clipId: words,
      seconds,
      suggestions: { image: words },
    });
  await press('새벽 바다', 20);
  await press('따뜻한 빵', 40);
  editDraft({ kind: 'music', prompt: '잔잔하게' });
  await press('새벽 바다', 20);
  await press('따뜻한 빵', 40);
  expect(create.mock.calls.map(([request]) => request)).toMatchObject([
    { prompt: '새벽 바다' },
    { prompt: '따뜻한 빵' },
    { prompt: '잔잔하게', seconds: 20 },
    { prompt: '잔잔하게', seconds: 40 },
  ]);
  vi.unstubAllGlobals();
});
